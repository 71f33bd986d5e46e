#include <gtest/gtest.h>

#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/hex_orientation.h"

namespace QIV::Gameplay {
namespace {

using namespace HexMath;
using namespace HexOrientation;
using enum HexOrientation::Direction;
using Engine::Vec2, Engine::Vec3;

Vec2 VectorClockwiseFromUp(float degrees) {
  return {std::sin(glm::radians(degrees)), std::cos(glm::radians(degrees))};
}

// Each of the six directions covers 60 degrees. UpRight, for example, covers those from 0 to 60.
TEST(HexOrientation, FindsTheDirectionOfAVector) {
  EXPECT_EQ(ToDirection(VectorClockwiseFromUp(0)), UpRight);
  EXPECT_EQ(ToDirection(VectorClockwiseFromUp(90)), Right);
  EXPECT_EQ(ToDirection(VectorClockwiseFromUp(270)), Left);
  EXPECT_EQ(ToDirection(VectorClockwiseFromUp(359)), UpLeft);
  for (Direction d : AllDirections) EXPECT_EQ(ToDirection(ToVector2(d)), d);
}

// UpRight covers the angles from 0 to 60 degrees.
TEST(HexOrientation, APreferredDirectionAlsoGetsVectorsUpToTenDegreesBesideIt) {
  const auto preferUpRight = [](float degrees) {
    return ToDirection(VectorClockwiseFromUp(degrees), /*up=*/{0, 1}, /*preferred=*/UpRight);
  };
  EXPECT_EQ(preferUpRight(345), UpLeft);
  EXPECT_EQ(preferUpRight(355), UpRight);
  EXPECT_EQ(preferUpRight(65), UpRight);
  EXPECT_EQ(preferUpRight(75), Right);
}

// Each direction covers 60 degrees, clockwise from straight up: UpRight from 0 to 60, and Left from 240 to
// 300.
TEST(HexOrientation, AVectorInAnAvoidedDirectionGetsTheNextOneAnticlockwise) {
  const auto avoid = [](Direction avoided, float degrees, Direction preferred = Undefined) {
    return ToDirection(VectorClockwiseFromUp(degrees), /*up=*/{0, 1}, preferred, avoided);
  };
  EXPECT_EQ(avoid(UpRight, 30), UpLeft);
  EXPECT_EQ(avoid(Left, 270), DownLeft);
  // A preferred direction also gets vectors up to ten degrees beside it, but not if it is avoided, too.
  EXPECT_EQ(avoid(UpRight, 355, /*preferred=*/UpRight), UpLeft);
}

TEST(HexOrientation, NumbersItsDirectionsClockwiseFromTheLeft) {
  EXPECT_EQ(WrapDirection(0), Left);
  EXPECT_EQ(WrapDirection(-1), DownLeft);
  EXPECT_EQ(WrapDirection(-1 - 6), DownLeft) << "six steps must lead back to the same direction";
  EXPECT_EQ(Invert(UpLeft), DownRight);
}

// The cube coordinates of a field are x = column - row / 2, rounded down, and z = row. With y, the sum is 0,
// also after rounding.
TEST(HexMath, FindsTheCubeCoordinatesOfAField) {
  EXPECT_EQ(OffsetToCube(/*column and row*/ {3, 5}), IntVector3(1, -6, 5));
  EXPECT_EQ(OffsetToCube({0, -1}), IntVector3(1, 0, -1));
  // 0,0,-1 has the wrong sum. So x, which rounding has changed most, becomes 1.
  EXPECT_EQ(CubeRoundFloat({0.4f, 0.3f, -0.7f}), IntVector3(1, 0, -1));
  EXPECT_EQ(CubeRoundFloat({0.1f, 0.4f, -0.5f}), IntVector3(0, 0, 0));
}

TEST(HexMath, ConvertsFieldsBetweenAllCoordinateSystemsAndBack) {
  constexpr float outerRadius = 47;  // pixels from the centre of a field to a corner
  const float fieldWidth = GetWidth(/*height=*/2 * outerRadius);
  const AxialHex hex(fieldWidth, /*pixelWidth=*/fieldWidth, /*q=*/0, /*r=*/0);
  EXPECT_FLOAT_EQ(hex.SideLength(), outerRadius) << "a side of a hexagon must be as long as its outer radius";

  const AxialBasicVectors steps(fieldWidth);
  int index = 0;
  for (int row = 0; row < 20; ++row)
    for (int column = 0; column < ColumnsOf(row); ++column, ++index) {
      const IntVector2 field(column, row);
      EXPECT_EQ(FlatIndex(column, row), index);
      EXPECT_EQ(CubeToOffset(OffsetToCube(field)), field);
      EXPECT_EQ(AxialHexToOffset(OffsetToAxialHex(field)), field);

      const Vec2 centre = OffsetToPixel(field, outerRadius), axial(OffsetToAxialHex(field));
      EXPECT_LT(glm::distance(axial.x * steps.q + axial.y * steps.r, centre), 0.01f);
      const Vec2 pixelNearEdge = centre + Vec2(30, -20);
      EXPECT_EQ(PixelToOffset(pixelNearEdge.x, pixelNearEdge.y, outerRadius), field);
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
