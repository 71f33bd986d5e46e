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
  const struct {
    const char* name;
    std::vector<Line2DPoint> points;
    std::vector<Vec3> vertices;  // of a line of width 1: for each piece, two at its start and two at its end
    // How often the texture repeats along the second piece: once, times the ratio of the first piece's edges.
    // Round a corner, these are 1.5 and 0.5 long. 0: there is no second piece.
    float secondV;
  } cases[] = {
      {"straight", {Vec3(0), Vec3(1, 0, 0)}, {{0, 0.5f, 0}, {0, -0.5f, 0}, {1, 0.5f, 0}, {1, -0.5f, 0}}, 0},
      {"round a corner",
       {Vec3(0), Vec3(1, 0, 0), Vec3(1, 1, 0)},
       {{0, 0.5f, 0},
        {0, -0.5f, 0},
        {0.5f, 0.5f, 0},
        {1.5f, -0.5f, 0},
        {0.5f, 0.5f, 0},
        {1.5f, -0.5f, 0},
        {0.5f, 1, 0},
        {1.5f, 1, 0}},
       3},
      {"there and back",
       {Vec3(0), Vec3(1, 0, 0), Vec3(0)},
       {{0, 0.5f, 0}, {0, -0.5f, 0}, {1, 0, 0}, {1, 0, 0}, {1, 0, 0}, {1, 0, 0}, {0, -0.5f, 0}, {0, 0.5f, 0}},
       1},
      {"the second piece is too short for a mitre",
       {Vec3(0), Vec3(1, 0, 0), Vec3(1, 0.2f, 0)},
       {{0, 0.5f, 0}, {0, -0.5f, 0}, {1, 0.5f, 0}, {1, -0.5f, 0}},
       0},
      {"without length", {Vec3(0), Vec3(0)}, std::vector<Vec3>(4, Vec3(0)), 0},
      {"a single point", {Vec3(0)}, {}, 0}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    auto points = c.points;
    const auto line = Build(points);
    ASSERT_EQ(line.Vertices().size(), c.vertices.size());
    for (std::size_t i = 0; i < c.vertices.size(); ++i) {
      EXPECT_NEAR(glm::distance(line.Vertices()[i], c.vertices[i]), 0, 0.001f) << i;
      EXPECT_TRUE(std::isfinite(line.Uvs()[i].y) && std::isfinite(line.Uvs2()[i].y));
    }
    if (c.secondV > 0) {
      EXPECT_NEAR(line.Uvs()[6].y, c.secondV, 0.001f);
    }
  }
}

TEST(Line2D, GivesItsMaterialTheDistanceFromTheLinesStart) {
  // Colours go from black at the start to white after 20 units, and the second UVs from 0 to 1 over the line.
  // The line is 1 wide, and has two pieces with four vertices each.
  std::vector<Line2DPoint> points{Vec3(0), Vec3(1, 0, 0), Vec3(1, 1, 0)};
  const auto line = Build(points);
  // Vertices 2 and 3 are at the corner, where the inner edge is shorter than the outer one.
  EXPECT_NEAR(line.Colors()[2].r, 0.5f / 20, 0.001f);
  EXPECT_NEAR(line.Colors()[3].r, 1.5f / 20, 0.001f);
  EXPECT_EQ(line.Uvs2()[4], Vec2(0, 0.5f));
  EXPECT_EQ(line.Uvs2()[7], Vec2(1, 1));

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
