#include "game/gameplay/rack/placement.h"

#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

using Engine::Vec2, Engine::Vec3;
using HexOrientation::Direction;

namespace {
/// Returns the neighbour of `hitField` on the side where the shot is, and prefers a free one. In a crowded
/// corner, returns an occupied field or null.
RackHexField* NeighbourTowardsShot(const RackHexField& hitField, Vec2 shotPosition, Vec2 flightDirection) {
  const Vec2 hitPosition(hitField.GetTransform().Position());
  const float length = glm::length(flightDirection);
  const Vec2 unitDirection = length > 0 ? flightDirection / length : Vec2(0);
  const Vec2 towardsShot = shotPosition - hitPosition;
  // If the shot is almost between two neighbours, it settles on the side to which it would have flown on.
  const Vec2 positionAhead = shotPosition + unitDirection * (0.5f * hitField.SideLength());
  const Direction preferredInDoubt = HexOrientation::ToDirection(positionAhead - hitPosition);
  // Despite its name, GetFreeNeighbour returns an occupied neighbour if it finds no free one.
  return hitField.GetFreeNeighbour(towardsShot, preferredInDoubt);
}

/// Returns the field whose bubble keeps the shot from settling at the left wall, or null. `hitField` is the
/// first in its row.
const RackHexField* FieldThatBlocksLeftWall(const RackHexField& hitField, bool isShotAbove) {
  const bool touchesWall = hitField.Row() % 2 == 0;  // odd rows start half a field further right
  if (touchesWall) return &hitField;
  const RackHexField* fieldAtWall = hitField.Neighbour(isShotAbove ? Direction::UpLeft : Direction::DownLeft);
  return IsFree(fieldAtWall) ? nullptr : fieldAtWall;
}

/// Returns the position `x` in the top row, measured in fields. The centre of the column 3, for example, is
/// at 3.25. So when the result is rounded, a shot between two bubbles mostly belongs to the right one.
float PositionInTopRow(float x, float fieldWidth) {
  constexpr int columns = HexMath::columnsInEvenRows;
  const float leftEdge = -columns * fieldWidth / 2, quarterField = fieldWidth / 4;
  return std::clamp(x - (leftEdge + quarterField), 0.f, columns * fieldWidth) / fieldWidth;
}

/// Searches outwards from `column`. Of two free fields at the same distance, returns the one on `nearerSide`,
/// which is -1 for the left and 1 for the right. Returns null if the row is full.
RackHexField* NearestFreeFieldInTopRow(const Rack& rack, int column, int nearerSide) {
  for (int distance = 0; distance < HexMath::columnsInEvenRows; ++distance)
    for (int candidate : {column + nearerSide * distance, column - nearerSide * distance}) {
      RackHexField* field = nullptr;  // set by the next call
      if (rack.CheckIfValidIndexForEmptyTopRowHexField(candidate, field)) return field;
    }
  return nullptr;
}
}  // namespace

RackHexField* FieldBesideHit(const RackHexField& hitField, Vec3 position, Vec2 flightDirection) {
  RackHexField* target = NeighbourTowardsShot(hitField, Vec2(position), flightDirection);
  if (IsFree(target)) return target;
  // Only the left wall has a rule of its own. Elsewhere, FieldForShot finds the nearest free field.
  const bool isAtLeftWall = hitField.Column() == 0;
  if (!isAtLeftWall) return target;
  const bool isShotAbove = position.y > hitField.GetTransform().Position().y;
  const RackHexField* blockingField = FieldThatBlocksLeftWall(hitField, isShotAbove);
  if (!blockingField) return target;
  // The shot doesn't fit between the wall and the bubble in this field, so it settles to the bubble's right.
  return blockingField->Neighbour(isShotAbove ? Direction::UpRight : Direction::DownRight);
}

RackHexField* FieldInTopRow(const Rack& rack, Vec3 position) {
  const float exactColumn = PositionInTopRow(position.x, rack.FieldWidth());
  const int roundedColumn = static_cast<int>(exactColumn + 0.5f);
  const int columnOfShot = std::clamp(roundedColumn, 0, HexMath::columnsInEvenRows - 1);
  const bool wasRoundedUp = exactColumn - std::floor(exactColumn) > 0.5f;
  // Searches first on the side of the rounded position where the shot is.
  const int nearerSide = wasRoundedUp ? -1 : 1;
  RackHexField* freeField = NearestFreeFieldInTopRow(rack, columnOfShot, nearerSide);
  return freeField ? freeField : rack.Item(columnOfShot, 0);
}

RackHexField* FieldForShot(const Rack& rack, Vec3 position, const RackHexField* hitField,
                           Vec2 flightDirection) {
  RackHexField* target =
      hitField ? FieldBesideHit(*hitField, position, flightDirection) : FieldInTopRow(rack, position);
  if (IsFree(target)) return target;
  // That field isn't free. Searches for the nearest one where the bubble would hang from something.
  RackHexField* nearest = nullptr;
  float shortestDistance = 0;
  for (RackHexField* field : rack.Fields()) {
    const bool wouldHang = field->Row() == 0 || field->HasNeighbourWithBubble();
    if (!IsFree(field) || !wouldHang) continue;
    const float distance = glm::distance(field->GetTransform().Position(), position);
    if (nearest && distance >= shortestDistance) continue;
    nearest = field;
    shortestDistance = distance;
  }
  return nearest;
}

}  // namespace QIV::Gameplay
