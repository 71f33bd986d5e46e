#include "game/gameplay/rack/placement.h"

#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

using Engine::Vec2, Engine::Vec3;
using HexOrientation::Direction;

namespace {
/// Returns a field for a shot that has hit a bubble at the left wall, if `target`, the field beside this
/// bubble, isn't free. Prefers a field further from the wall.
RackHexField* FieldNearLeftWall(const RackHexField& hitField, bool hitFromAbove, RackHexField* target) {
  const Direction awayFromWall = hitFromAbove ? Direction::UpRight : Direction::DownRight;
  const bool hitFieldTouchesWall = hitField.Row() % 2 == 0;  // odd rows start half a field further right
  if (hitFieldTouchesWall) return hitField.Neighbour(awayFromWall);
  // The hit field is in an odd row. In the next row, there is another field between it and the wall. If that
  // one is occupied, the shot goes on to the row behind it.
  const RackHexField* fieldAtWall =
      hitField.Neighbour(hitFromAbove ? Direction::UpLeft : Direction::DownLeft);
  const bool isOccupied = fieldAtWall && !IsFree(fieldAtWall);
  return isOccupied ? fieldAtWall->Neighbour(awayFromWall) : target;
}

/// Searches outwards from `column`. Of two free fields at the same distance, returns the one on `nearerSide`,
/// which is -1 for the left and 1 for the right. Returns null if the row is full.
RackHexField* NearestFreeFieldInTopRow(const Rack& rack, int column, int nearerSide) {
  for (int distance = 0; distance < HexMath::evenColumns; ++distance)
    for (int candidate : {column + nearerSide * distance, column - nearerSide * distance}) {
      RackHexField* field = nullptr;  // set by the next call
      if (rack.CheckIfValidIndexForEmptyTopRowHexField(candidate, field)) return field;
    }
  return nullptr;
}
}  // namespace

RackHexField* FieldBesideHit(const RackHexField& hitField, Vec3 position, Vec2 flightDirection) {
  const Vec2 shotPosition(position), hitPosition(hitField.GetTransform().Position());
  const float length = glm::length(flightDirection);
  const Vec2 unitDirection = length > 0 ? flightDirection / length : Vec2(0);
  // Prefers the side of `hitField` that the shot would touch if it flew on for a moment.
  const Vec2 positionAhead = shotPosition + unitDirection * (0.5f * hitField.SideLength());
  const Direction preferred = HexOrientation::ToDirection(positionAhead - hitPosition);
  RackHexField* target = hitField.GetFreeNeighbour(shotPosition - hitPosition, preferred);
  const bool isAtLeftWall = hitField.Column() == 0;
  if (IsFree(target) || !isAtLeftWall) return target;
  return FieldNearLeftWall(hitField, /*hitFromAbove=*/shotPosition.y > hitPosition.y, target);
}

RackHexField* FieldInTopRow(const Rack& rack, Vec3 position) {
  constexpr int columns = HexMath::evenColumns;
  // A shot belongs to the column whose centre is at most 3/4 of a field to its right, or 1/4 to its left. So
  // between two bubbles, it mostly goes to the right one.
  const float width = rack.FieldWidth(), startOfRow = -columns * width / 2 + width / 4;
  const float exactColumn = std::clamp(position.x - startOfRow, 0.f, columns * width) / width;
  const int columnOfShot = std::clamp(static_cast<int>(exactColumn + 0.5f), 0, columns - 1);
  const bool wasRoundedUp = exactColumn - std::floor(exactColumn) > 0.5f;
  const int nearerSide = wasRoundedUp ? -1 : 1;  // the half of this range where the shot is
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
