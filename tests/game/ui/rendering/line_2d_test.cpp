#include "game/ui/rendering/line_2d.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/base/memory.h"

namespace Vexo::Line2D {
namespace {

using Engine::Vec2, Engine::Vec3;

Line2DMeshBuffer Build(std::vector<Line2DPoint>& points) {
  Line2DMeshBuffer line;
  line.UpdateLine(points, {}, nullptr, {});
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

// The texture repeats once along the first piece. Along the next one, it repeats as many times as the first
// piece's outer edge is longer than its inner edge.
TEST(Line2D, AfterABendTheTextureRepeatsMoreOftenIfTheOuterEdgeOfTheFirstPieceIsLonger) {
  const Vec3 start(0), end(1, 0, 0);
  const auto repeatsAlongSecondPiece = [&](Vec3 endOfSecondPiece) {
    std::vector<Line2DPoint> points{start, end, endOfSecondPiece};
    return Build(points).Uvs().back().y;
  };
  // The first piece is 1 long and 1 wide. A right angle after it moves the ends of its edges by half the
  // width.
  const float innerEdge = 1 - 0.5f, outerEdge = 1 + 0.5f;
  EXPECT_NEAR(repeatsAlongSecondPiece({1, 1, 0}), outerEdge / innerEdge, 0.001f);
  EXPECT_NEAR(repeatsAlongSecondPiece(start), 1, 0.001f) << "if the line turns back, both edges are equal";
}

TEST(Line2D, GivesItsMaterialTheDistanceFromTheLinesStart) {
  // Colours go from black at the start to white after 20 units, and the second UVs from 0 to 1 over the line.
  // The line is 1 wide, and has two pieces with four vertices each.
  std::vector<Line2DPoint> points{Vec3(0), Vec3(1, 0, 0), Vec3(1, 1, 0)};
  const auto line = Build(points);
  // Vertices 2 and 3 end the first piece, where the inner edge is shorter than the outer one. Vertex 4 begins
  // the second piece, and vertex 7 ends it.
  EXPECT_NEAR(line.Colors()[2].r, 0.5f / 20, 0.001f);
  EXPECT_NEAR(line.Colors()[3].r, 1.5f / 20, 0.001f);
  EXPECT_EQ(line.Uvs2()[4], Vec2(0, 0.5f));
  EXPECT_EQ(line.Uvs2()[7], Vec2(1, 1));

  // This line is 4 long in the world. Its object is scaled by 2, so its vertices are only 2 apart.
  Engine::TestWorld world;
  auto& large = *world.Place("Line scale=2,2 +Line2DRenderer useWorldSpace=yes").Get<Line2DRenderer>();
  large.points = {Vec3(0), Vec3(4, 0, 0)};
  large.UpdateCompleteLine();
  EXPECT_NEAR(large.lineMeshBuffer.Vertices()[2].x, 2, 0.001f);
  EXPECT_NEAR(large.lineMeshBuffer.Colors()[2].r, 2.f / 20, 0.001f)
      << "the length must be measured in the same space as the vertices";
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

TEST(Line2D, AnUpdateKeepsTheDataThatItIsToldToKeep) {
  std::vector<Line2DPoint> points = {Vec3(0, 0, 0), Vec3(0, 1, 0)};
  Line2DMeshBuffer line = Build(points);
  const std::vector<Vec3> before = line.Vertices();
  points.emplace_back(Vec3(0, 5, 0));
  line.UpdateLine(points, {.tilingV = 3}, nullptr, {.verts = false});
  EXPECT_EQ(line.Vertices(), before);
  EXPECT_EQ(line.Uvs().back(), Vec2(1, 3)) << "the texture must repeat three times, as tilingV says";
  line.UpdateLine(points, {}, nullptr, {.uvs = false});  // now the line has two pieces, with 4 vertices each
  ASSERT_EQ(line.Uvs().size(), 8u) << "each vertex must have a UV";
  EXPECT_EQ(line.Uvs()[3], Vec2(1, 3)) << "the first piece must keep its UVs";
  line.UpdateUV2(/*piece=*/1, /*startValueY=*/0.2f, /*endValueY=*/0.4f, /*startValueX=*/0,
                 /*endValueX=*/0.5f);
  line.UpdateLine(points, {}, nullptr, {.uv2 = false});
  EXPECT_EQ(line.Uvs2()[7], Vec2(0.5f, 0.4f));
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
