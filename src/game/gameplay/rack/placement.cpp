#include "game/gameplay/rack/placement.h"

#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

using Engine::Vec2, Engine::Vec3;
using HexOrientation::Direction;

RackHexField* FieldBesideHit(const RackHexField& hitField, Vec3 position, Vec2 flightDirection) {
  const Vec2 shotPosition(position), hitPosition(hitField.GetTransform().Position());
  const float length = glm::length(flightDirection);
  const Vec2 unitDirection = length > 0 ? flightDirection / length : Vec2(0);
  // Prefers the side of `hitField` that the shot would touch if it flew on for a moment.
  const Vec2 positionAhead = shotPosition + unitDirection * (0.5f * hitField.SideLength());
  const Direction preferred = HexOrientation::ToDirection(positionAhead - hitPosition);
  RackHexField* target = hitField.GetFreeNeighbour(shotPosition - hitPosition, preferred);
  const bool isFree = target && !target->CurrentBubbleIsNotReplaceable();
  const bool isAtLeftWall = hitField.Column() == 0;
  if (isFree || !isAtLeftWall) return target;

  // The hit field is at the left wall, and the field for the shot isn't free. Tries one further from the
  // wall.
  const bool isAbove = shotPosition.y > hitPosition.y;
  const Direction awayFromWall = isAbove ? Direction::UpRight : Direction::DownRight;
  const bool hitTouchesWall = hitField.Row() % 2 == 0;  // odd rows start half a field further right
  // A field that touches the wall has only one neighbour above it, and one below it.
  if (hitTouchesWall) return hitField.Neighbour(awayFromWall);
  // In an odd row, the next field at the wall may be occupied. Then the shot goes to the one beyond it.
  RackHexField* fieldAtWall = hitField.Neighbour(isAbove ? Direction::UpLeft : Direction::DownLeft);
  const bool isOccupied = fieldAtWall && fieldAtWall->CurrentBubbleIsNotReplaceable();
  return isOccupied ? fieldAtWall->Neighbour(awayFromWall) : target;
}

RackHexField* FieldInTopRow(const Rack& rack, Vec3 position) {
  constexpr int columns = HexMath::evenColumns;
  // Begins a quarter of a field to the right of the row's left end. So a shot between two fields mostly goes
  // to the right one.
  const float width = rack.FieldWidth(), startOfRow = -columns * width / 2 + width / 4;
  const float exactColumn = std::clamp(position.x - startOfRow, 0.f, columns * width) / width;
  const int nearestColumn = std::clamp(static_cast<int>(exactColumn + 0.5f), 0, columns - 1);
  const bool isLeftOfNearest = exactColumn - std::floor(exactColumn) > 0.5f;  // it was rounded up
  const int nearerSide = isLeftOfNearest ? -1 : 1;
  // Searches outwards from the nearest column, on both sides. The rack's function also sets `field`.
  for (int distance = 0; distance < columns; ++distance)
    for (int column : {nearestColumn + nearerSide * distance, nearestColumn - nearerSide * distance})
      if (RackHexField* field = nullptr; rack.CheckIfValidIndexForEmptyTopRowHexField(column, field))
        return field;
  return rack.Item(nearestColumn, 0);
}

RackHexField* FieldForShot(const Rack& rack, Vec3 position, const RackHexField* hitField,
                           Vec2 flightDirection) {
  RackHexField* target =
      hitField ? FieldBesideHit(*hitField, position, flightDirection) : FieldInTopRow(rack, position);
  if (target && !target->CurrentBubbleIsNotReplaceable()) return target;
  // That field isn't free. Searches for the nearest one where the bubble would hang from something.
  RackHexField* nearest = nullptr;
  float shortestDistance = 0;
  for (RackHexField* field : rack.Fields()) {
    const bool wouldHang = field->Row() == 0 || field->HasNeighbourWithBubble();
    if (field->CurrentBubbleIsNotReplaceable() || !wouldHang) continue;
    const float distance = glm::distance(field->GetTransform().Position(), position);
    if (nearest && distance >= shortestDistance) continue;
    nearest = field;
    shortestDistance = distance;
  }
  return nearest;
}

}  // namespace QIV::Gameplay
