#include "game/ui/rendering/line_2d.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/base/memory.h"

namespace Vexo::Line2D {
namespace {

using Engine::Vec2, Engine::Vec3;

Line2DMeshBuffer Build(std::vector<Line2DPoint>& points) {
  Line2DMeshBuffer line;
  line.UpdateLine(points, /*look=*/{}, /*localSpace=*/nullptr, /*channels=*/{});
  return line;
}

TEST(Line2D, JoinsItsPiecesAtAnAngleWithoutAGap) {
  /// The corners of a piece, as seen in the direction of the line.
  struct Piece {
    Vec3 leftStart, rightStart, leftEnd, rightEnd;
  };
  const Vec3 start(0), end(1, 0, 0);  // of the first piece
  const struct {
    const char* name;
    std::vector<Line2DPoint> points;
    std::vector<Piece> pieces;
  } cases[] = {
      {"straight, and 1 wide", {start, end}, {{{0, 0.5f, 0}, {0, -0.5f, 0}, {1, 0.5f, 0}, {1, -0.5f, 0}}}},
      {"a turn to the left, where the inner edge is shorter than the outer one",
       {start, end, Vec3(1, 1, 0)},
       {{{0, 0.5f, 0}, {0, -0.5f, 0}, {0.5f, 0.5f, 0}, {1.5f, -0.5f, 0}},
        {{0.5f, 0.5f, 0}, {1.5f, -0.5f, 0}, {0.5f, 1, 0}, {1.5f, 1, 0}}}},
      {"there and back: both pieces taper to a point where the line turns",
       {start, end, start},
       {{{0, 0.5f, 0}, {0, -0.5f, 0}, end, end}, {end, end, {0, -0.5f, 0}, {0, 0.5f, 0}}}},
      {"a second piece that is too short to join it is left out",
       {start, end, Vec3(1, 0.2f, 0)},
       {{{0, 0.5f, 0}, {0, -0.5f, 0}, {1, 0.5f, 0}, {1, -0.5f, 0}}}},
      {"a line without length has no width", {start, start}, {{start, start, start, start}}},
      {"a single point", {start}, {}}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    auto points = c.points;
    const auto line = Build(points);
    ASSERT_EQ(line.Vertices().size(), 4 * c.pieces.size());
    for (std::size_t i = 0; i < c.pieces.size(); ++i) {
      const Piece& piece = c.pieces[i];
      const Vec3* vertices = &line.Vertices()[4 * i];
      EXPECT_NEAR(glm::distance(vertices[0], piece.leftStart), 0, 0.001f);
      EXPECT_NEAR(glm::distance(vertices[1], piece.rightStart), 0, 0.001f);
      EXPECT_NEAR(glm::distance(vertices[2], piece.leftEnd), 0, 0.001f);
      EXPECT_NEAR(glm::distance(vertices[3], piece.rightEnd), 0, 0.001f);
    }
    for (const auto* uvs : {&line.Uvs(), &line.Uvs2()})
      for (const Vec2 uv : *uvs) EXPECT_TRUE(std::isfinite(uv.y));
  }
}

// The texture repeats once along the first piece. Where the line bends, the outer edge of this piece gets
// longer, and its inner edge shorter. The second piece then repeats the texture outerEdge / innerEdge times.
TEST(Line2D, TheTextureRepeatsMoreOftenAfterABend) {
  const Vec3 start(0), end(1, 0, 0);  // of the first piece
  const auto repeatsAlongSecondPiece = [&](Vec3 endOfSecondPiece) {
    std::vector<Line2DPoint> points{start, end, endOfSecondPiece};
    return Build(points).Uvs().back().y;
  };
  constexpr float length = 1, halfWidth = 0.5f;
  constexpr float outerEdge = length + halfWidth, innerEdge = length - halfWidth;  // at a right angle
  EXPECT_NEAR(repeatsAlongSecondPiece({1, 1, 0}), outerEdge / innerEdge, 0.001f);
  EXPECT_NEAR(repeatsAlongSecondPiece(start), 1, 0.001f) << "if the line turns back, both edges are equal";
}

// The line goes 1 to the right and then 1 up. Its colours go from black at its start to white after 20 units.
// Its second UVs go from 0 to 1 over the whole line.
TEST(Line2D, ColoursAndSecondUvsGrowWithTheDistanceFromTheStart) {
  std::vector<Line2DPoint> points{Vec3(0), Vec3(1, 0, 0), Vec3(1, 1, 0)};
  const auto line = Build(points);
  // Each piece has four vertices, of which the last two are at its end.
  constexpr int endOfInnerEdge = 2, endOfOuterEdge = 3, startOfSecondPiece = 4, endOfSecondPiece = 7;
  // The line is 1 wide. So the bend makes the inner edge half a unit shorter, and the outer edge half a unit
  // longer.
  constexpr float innerEdge = 1 - 0.5f, outerEdge = 1 + 0.5f, whiteAfter = 20;
  EXPECT_NEAR(line.Colors()[endOfInnerEdge].r, innerEdge / whiteAfter, 0.001f);
  EXPECT_NEAR(line.Colors()[endOfOuterEdge].r, outerEdge / whiteAfter, 0.001f);
  EXPECT_EQ(line.Uvs2()[startOfSecondPiece], Vec2(0, 0.5f)) << "it is halfway along the line";
  EXPECT_EQ(line.Uvs2()[endOfSecondPiece], Vec2(1, 1));
}

// This line is 4 long in the world. Its object is scaled by 2, so its vertices are only 2 apart.
TEST(Line2D, ColoursMeasureTheDistanceInTheSpaceOfTheVertices) {
  Engine::TestWorld world;
  auto& large = *world.Place("Line scale=2,2 +Line2DRenderer useWorldSpace=yes").Get<Line2DRenderer>();
  large.points = {Vec3(0), Vec3(4, 0, 0)};
  large.UpdateCompleteLine();
  constexpr int end = 2;            // the first vertex at the end of the line
  constexpr float whiteAfter = 20;  // the colours go from black at the start to white at this distance
  EXPECT_NEAR(large.lineMeshBuffer.Vertices()[end].x, 2, 0.001f);
  EXPECT_NEAR(large.lineMeshBuffer.Colors()[end].r, 2 / whiteAfter, 0.001f);
}

TEST(Line2D, MovingItsPointsAllocatesNothing) {
  Engine::TestWorld world;
  auto& line = *world.Place("Line +Line2DRenderer widthMultiplier=2").Get<Line2DRenderer>();
  const auto movePointsAndDraw = [&](float x) {
    line.points.resize(3);
    for (int i = 0; i < 3; ++i) line.points[std::size_t(i)] = Vec3(i % 2 ? x : 0, i, 0);
    world.Step();
  };
  movePointsAndDraw(1), movePointsAndDraw(2);
  const auto before = Engine::Memory::Allocations();
  for (int i = 0; i < 100; ++i) movePointsAndDraw(float(i));
  EXPECT_EQ(Engine::Memory::Allocations(), before);
}

// The last argument of UpdateLine says which data is computed anew. `false` keeps the old data.
TEST(Line2D, AnUpdateKeepsTheDataThatItIsToldToKeep) {
  std::vector<Line2DPoint> points = {Vec3(0, 0, 0), Vec3(0, 1, 0)};
  Line2DMeshBuffer line = Build(points);
  const std::vector<Vec3> before = line.Vertices();
  points.emplace_back(Vec3(0, 5, 0));
  line.UpdateLine(points, {.tilingV = 3}, /*localSpace=*/nullptr, {.verts = false});
  EXPECT_EQ(line.Vertices(), before) << "the new point must not have made a second piece yet";
  EXPECT_EQ(line.Uvs().back(), Vec2(1, 3)) << "the texture must repeat three times, as tilingV says";

  // This update computes the vertices anew, so the line gets its second piece. Each piece has four vertices.
  constexpr int endOfFirstPiece = 3, endOfSecondPiece = 7;
  line.UpdateLine(points, /*look=*/{}, /*localSpace=*/nullptr, {.uvs = false});
  ASSERT_EQ(line.Uvs().size(), 8u) << "each vertex must have a UV";
  EXPECT_EQ(line.Uvs()[endOfFirstPiece], Vec2(1, 3)) << "the first piece must keep its UVs";

  line.UpdateUV2(/*piece=*/1, /*startValueY=*/0.2f, /*endValueY=*/0.4f, /*startValueX=*/0,
                 /*endValueX=*/0.5f);
  line.UpdateLine(points, /*look=*/{}, /*localSpace=*/nullptr, {.uv2 = false});
  EXPECT_EQ(line.Uvs2()[endOfSecondPiece], Vec2(0.5f, 0.4f)) << "the values of UpdateUV2 must stay";
}

TEST(Line2D, ACopyOfALineHasPointsOfItsOwn) {
  Engine::TestWorld world;
  auto& rope = world.Place(
      "Rope\n  +Line2DRenderer isStatic=yes\n    points\n"
      "      - pos=0,0,0 width=2\n      - pos=3,0,0 width=2\n");
  auto& copy = *Engine::Instantiate(rope).Get<Line2DRenderer>();
  copy.points.emplace_back(Vec3(3, 3, 0));
  world.Step();
  EXPECT_EQ(rope.Get<Line2DRenderer>()->lineMeshBuffer.Vertices()[2], Vec3(3, 1, 0))
      << "the rope is 2 wide, so its upper edge must still end 1 above its last point";
  EXPECT_EQ(rope.Get<Line2DRenderer>()->points.size(), 2u);
  EXPECT_EQ(copy.lineMeshBuffer.Vertices().size(), 8u) << "two pieces must have 4 vertices each";
}

}  // namespace
}  // namespace Vexo::Line2D
