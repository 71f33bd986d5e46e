#include <gtest/gtest.h>

#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/hex_orientation.h"

namespace QIV::Gameplay {
namespace {

using namespace HexMath;
using namespace HexOrientation;
using enum HexOrientation::Direction;
using Engine::Vec2, Engine::Vec3;

// Degrees count clockwise from straight up. Each direction covers 60 of them, and UpRight begins at 0. The
// preferred direction also gets vectors just beside its range, and the avoided one none.
TEST(HexOrientation, FindsTheDirectionOfAVectorAndRespectsPreferences) {
  struct {
    float degrees;
    Direction preferred, avoid, expected;
  } cases[] = {{0, Undefined, Undefined, UpRight}, {90, Undefined, Undefined, Right},
               {270, Undefined, Undefined, Left},  {359, Undefined, Undefined, UpLeft},
               {355, UpRight, Undefined, UpRight}, {345, UpRight, Undefined, UpLeft},
               {65, UpRight, Undefined, UpRight},  {75, UpRight, Undefined, Right},
               {355, UpRight, UpRight, UpLeft},    {30, Undefined, UpRight, UpLeft},
               {270, Undefined, Left, DownLeft}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.degrees);
    const float radians = glm::radians(c.degrees);
    EXPECT_EQ(ToDirection({std::sin(radians), std::cos(radians)}, {0, 1}, c.preferred, c.avoid), c.expected);
  }
  EXPECT_EQ(WrapDirection(-7), DownLeft);
  EXPECT_EQ(Invert(UpLeft), DownRight);
  for (Direction d : AllDirections) EXPECT_EQ(ToDirection(ToVector2(d)), d);
}

TEST(HexMath, ConvertsFieldsBetweenAllCoordinateSystemsAndBack) {
  // The three cube coordinates of a field add up to 0, also after rounding. The last one is its row.
  EXPECT_EQ(OffsetToCube({3, 5}), IntVector3(1, -6, 5));
  EXPECT_EQ(OffsetToCube({0, -1}), IntVector3(1, 0, -1));
  EXPECT_EQ(CubeRoundFloat({0.4f, 0.3f, -0.7f}), IntVector3(1, 0, -1));
  EXPECT_EQ(CubeRoundFloat({0.1f, 0.4f, -0.5f}), IntVector3(0, 0, 0));
  const AxialBasicVectors steps(GetWidth(2 * 47));
  EXPECT_FLOAT_EQ(AxialHex(steps.q.x, 94, 1, 2).SideLength(), 47)
      << "a side must be as long as the distance from the centre to a corner";
  int index = 0;
  for (int row = 0; row < 20; ++row)
    for (int column = 0; column < ColumnsOf(row); ++column, ++index) {
      const IntVector2 field(column, row);
      EXPECT_EQ(CubeToOffset(OffsetToCube(field)), field);
      EXPECT_EQ(AxialHexToOffset(OffsetToAxialHex(field)), field);
      const Vec2 pixel = OffsetToPixel(field, 47), axial(OffsetToAxialHex(field));
      EXPECT_LT(glm::distance(axial.x * steps.q + axial.y * steps.r, pixel), 0.01f);
      // Another pixel of the same field
      EXPECT_EQ(PixelToOffset(pixel.x + 30, pixel.y - 20, 47), field);
      EXPECT_EQ(FlatIndex(column, row), index);
    }
}

TEST(HexMath, ALineContainsEachFieldOnce) {
  const float size = 50;
  auto pixel = [&](int column, int row) { return IntVector2(OffsetToPixel({column, row}, size)); };
  // Both ends are in the same field.
  EXPECT_EQ(OffsetLineDrawByPixelPosition(pixel(2, 2), pixel(2, 2) + IntVector2(5, 5), size).size(), 1u);
  const auto line = OffsetLineDrawByPixelPosition(pixel(0, 0), pixel(3, 6), size);
  EXPECT_EQ(line.size(), 7u) << "the line must have one field in each of the rows 0 to 6";
  EXPECT_EQ(line.front(), IntVector2(0, 0));
  EXPECT_EQ(line.back(), IntVector2(3, 6));
}

}  // namespace
}  // namespace QIV::Gameplay
