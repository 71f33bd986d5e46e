// Where things are on a grid of hexagons. Offset coordinates are (column, row): row 0 is the top. Even rows
// have 11 fields; odd rows have 10, and start half a field further right. Axial coordinates are (q, r), cube
// coordinates (x, y, z) with sum 0.
#pragma once
#include <vector>

#include "game/util/math_extensions.h"

namespace Engine {
class Camera;
}

namespace QIV::Gameplay::HexMath {

inline constexpr int columnsInEvenRows = 11, columnsInOddRows = 10;
constexpr int ColumnsOf(int row) { return row % 2 == 1 ? columnsInOddRows : columnsInEvenRows; }
/// Index of a field in a list that holds row after row.
constexpr int FlatIndex(int column, int row) { return column + columnsInEvenRows * row - (row >> 1); }

// A hexagon's height is measured from tip to tip, and its width from side to side. The width is also the
// distance between neighbouring fields of a row.
inline constexpr float squareRootOf3 = 1.7320508f;
constexpr float GetWidth(float height) { return height * 0.5f * squareRootOf3; }
constexpr float GetHeight(float width) { return (width + width) / squareRootOf3; }
constexpr float GetOuterRadius(float height) { return height * 0.5f; }
constexpr float GetInnerRadius(float height) { return GetWidth(height) * 0.5f; }
constexpr float GetRowDistance(float height) { return height * 3 * 0.25f; }

/// A hexagon's coordinates and size, for use without a rack.
struct AxialHex {
  AxialHex(float width, float pixelWidth, int q, int r)
      : Q(q), R(r), SizeInPixels(pixelWidth * 0.5f), Width(width) {}
  float Height() const { return GetHeight(Width); }
  float InnerRadius() const { return GetInnerRadius(Height()); }
  float OuterRadius() const { return GetOuterRadius(Height()); }
  float Size() const { return OuterRadius(); }
  float SideLength() const { return Width / squareRootOf3; }

  int Q, R;
  float SizeInPixels, Width;
};
/// The vectors from a hexagon to the next one along q and along r. Positive y points down.
struct AxialBasicVectors {
  explicit AxialBasicVectors(float width) : q(width, 0), r(width * 0.5f, GetRowDistance(GetHeight(width))) {}
  Engine::Vec2 q, r;
};

IntVector3 OffsetToCube(IntVector2 offset);
IntVector2 CubeToOffset(IntVector3 cube);
IntVector2 OffsetToAxialHex(IntVector2 offset);
IntVector2 AxialHexToOffset(IntVector2 axial);
inline IntVector3 AxialHexToCube(IntVector2 axial) { return {axial.x, -axial.x - axial.y, axial.y}; }
inline Engine::Vec3 AxialHexToCube(Engine::Vec2 axial) { return {axial.x, -axial.x - axial.y, axial.y}; }
inline IntVector2 CubeToAxialHex(IntVector3 cube) { return {cube.x, cube.z}; }
inline Engine::Vec2 CubeToAxialHex(Engine::Vec3 cube) { return {cube.x, cube.z}; }

// Pixel positions are relative to the centre of field (0, 0). x grows to the right, y downwards. The size of
// a hexagon in pixels (hexSizeInPixels, pixelSize) is its outer radius.
Engine::Vec2 OffsetToPixel(IntVector2 offset, float outerRadiusInPixels);
IntVector2 PixelToAxialHex(float x, float y, float hexSizeInPixels);
IntVector2 PixelToOffset(float x, float y, float hexSizeInPixels);
/// Converts a height in the world to pixels on the screen.
float GetSizeInPixels(const Engine::Camera& camera, Engine::Vec3 positionInWorldSpace, float size);

/// Returns the hexagon that contains a fractional position.
IntVector3 CubeRoundFloat(Engine::Vec3 cube);
IntVector2 RoundAxialHex(float q, float r);
/// Only cuts off the fractions of x and y.
inline IntVector2 RoundCubeToOffset(Engine::Vec3 position) { return IntVector2(Engine::Vec2(position)); }
float CubeDistance(Engine::Vec3 a, Engine::Vec3 b);

/// Returns the fields that a line crosses, each once, as (column, row). The list is valid until the next
/// call.
const std::vector<IntVector2>& OffsetLineDrawByPixelPosition(IntVector2 from, IntVector2 to, float pixelSize);
/// Draws nothing, despite its name. Returns the fields on the line between two positions in cube coordinates,
/// each once, as (column, row). The list is valid until the next call.
const std::vector<IntVector2>& OffsetLineDrawByCube(Engine::Vec3 from, Engine::Vec3 to);

}  // namespace QIV::Gameplay::HexMath
