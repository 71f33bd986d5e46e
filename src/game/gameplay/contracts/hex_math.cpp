/*
 * Converts between offset, axial, cube and pixel positions, and finds the fields along a line.
 * Cube coordinates are the common ground: rounding, distances and lines are computed there, and
 * the results are converted back. The line functions share one list, so a call to either
 * overwrites the result of the other.
 */
#include "game/gameplay/contracts/hex_math.h"

#include <algorithm>
#include <cmath>

#include "engine/base/state.h"
#include "engine/render/camera.h"

namespace QIV::Gameplay::HexMath {

using Engine::Vec2, Engine::Vec3;

// Shifts always round down, unlike divisions. That matters for rows above the top, which are negative.
IntVector3 OffsetToCube(IntVector2 offset) {
  // Column 3 in row -1 gives x = 3 - (-1) = 4, z = -1 and y = -3. CubeToOffset returns to column 4
  // - 1 = 3.
  const int x = offset.x - (offset.y >> 1), z = offset.y;
  return {x, -x - z, z};
}
IntVector2 CubeToOffset(IntVector3 cube) { return {cube.x + (cube.z >> 1), cube.z}; }
IntVector2 OffsetToAxialHex(IntVector2 offset) { return {offset.x - (offset.y >> 1), offset.y}; }
IntVector2 AxialHexToOffset(IntVector2 axial) { return {axial.x + (axial.y >> 1), axial.y}; }

Vec2 OffsetToPixel(IntVector2 offset, float outerRadiusInPixels) {
  // `& 1` gives 1 for negative odd rows too, where `% 2` would give -1. With radius 10, field (2,
  // 1) lies at x = 17.32 * 2.5 = 43.3, y = 15.
  const float shift = 0.5f * static_cast<float>(offset.y & 1);
  return {outerRadiusInPixels * squareRootOf3 * (static_cast<float>(offset.x) + shift),
          static_cast<float>(offset.y) * outerRadiusInPixels * 3 * 0.5f};
}

IntVector2 PixelToAxialHex(float x, float y, float hexSizeInPixels) {
  // The inverse of OffsetToPixel, up to rounding: (43.3, 15) with size 10 gives q = (25 - 5) / 10
  // = 2 and r = 10 / 10 = 1.
  return RoundAxialHex((x * squareRootOf3 / 3 - y / 3) / hexSizeInPixels, (y + y) / 3 / hexSizeInPixels);
}
IntVector2 PixelToOffset(float x, float y, float hexSizeInPixels) {
  return AxialHexToOffset(PixelToAxialHex(x, y, hexSizeInPixels));
}

float GetSizeInPixels(const Engine::Camera& camera, Vec3 position, float size) {
  return std::abs(camera.WorldToScreen(position + Vec3(0, size, 0)).y - camera.WorldToScreen(position).y);
}

IntVector2 RoundAxialHex(float q, float r) {
  return CubeToAxialHex(CubeRoundFloat(AxialHexToCube(Vec2(q, r))));
}

IntVector3 CubeRoundFloat(Vec3 cube) {
  IntVector3 rounded = MathExtensions::Round(cube);
  // Rounding each coordinate alone can break the sum: (0.45, 0.35, -0.8) becomes (0, 0, -1). x has
  // the largest error, so it becomes 1.
  const Vec3 error = glm::abs(Vec3(rounded) - cube);
  // The sum must stay 0, so the coordinate that was rounded most is computed from the others.
  if (error.x > error.y && error.x > error.z)
    rounded.x = -rounded.y - rounded.z;
  else if (error.y > error.z)
    rounded.y = -rounded.x - rounded.z;
  else
    rounded.z = -rounded.x - rounded.y;
  return rounded;
}

float CubeDistance(Vec3 a, Vec3 b) {
  const Vec3 steps = glm::abs(a - b);
  // A step to a neighbour changes two coordinates by 1, hence the half: (0, 0, 0) to (2, -1, -1)
  // is 4 / 2 = 2 steps.
  return (steps.x + steps.y + steps.z) * 0.5f;
}

const std::vector<IntVector2>& OffsetLineDrawByPixelPosition(IntVector2 from, IntVector2 to,
                                                             float pixelSize) {
  // Snaps each end to its field, so the line runs between field centres, not between the exact
  // pixels.
  auto toCube = [pixelSize](IntVector2 pixel) {
    return Vec3(
        OffsetToCube(PixelToOffset(static_cast<float>(pixel.x), static_cast<float>(pixel.y), pixelSize)));
  };
  return OffsetLineDrawByCube(toCube(from), toCube(to));
}

const std::vector<IntVector2>& OffsetLineDrawByCube(Vec3 from, Vec3 to) {
  struct Line {
    std::vector<IntVector2> fields;
  };
  auto& fields = Engine::State::Get<Line>().fields;  // kept between calls, to avoid allocations
  fields.clear();
  const float distance = CubeDistance(from, to);
  // With distance 0, the fraction below would be NaN.
  if (distance == 0) {
    fields.push_back(CubeToOffset(CubeRoundFloat(from)));
    return fields;
  }
  // In steps of one field. Between the centres of two fields, `distance` is a whole number, so the last step
  // reaches `to`.
  for (int i = 0; static_cast<float>(i) <= distance; ++i) {
    // If the ends aren't centres, the line can stop short of `to`: a distance of 2.5 ends at
    // fraction 0.8.
    const float fraction = std::min(1 / distance * static_cast<float>(i), 1.f);
    const IntVector2 field = CubeToOffset(CubeRoundFloat(Engine::Lerp(from, to, fraction)));
    if (std::find(fields.begin(), fields.end(), field) == fields.end()) fields.push_back(field);
  }
  return fields;
}

}  // namespace QIV::Gameplay::HexMath
