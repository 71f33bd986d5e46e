#include "game/gameplay/rack/placement.h"

#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

using Engine::Vec2, Engine::Vec3;
using HexOrientation::Direction;

RackHexField* FieldBesideHit(const RackHexField& hit, Vec3 position, Vec2 flight) {
  const Vec2 p(position), h(hit.GetTransform().Position());
  const float speed = glm::length(flight);
  const Vec2 ahead = p + (speed > 0 ? flight / speed : Vec2(0)) * (0.5f * hit.SideLength());
  RackHexField* target = hit.GetFreeNeighbour(p - h, HexOrientation::ToDirection(ahead - h));
  if ((target && !target->CurrentBubbleIsNotReplaceable()) || hit.Column() != 0) return target;
  // `hit` is at the left wall, and `target` is null or occupied. Tries a field further from the wall.
  const bool above = p.y > h.y;
  const Direction inwards = above ? Direction::UpRight : Direction::DownRight;
  if (hit.Row() % 2 == 0) return hit.Neighbour(inwards);
  RackHexField* atWall = hit.Neighbour(above ? Direction::UpLeft : Direction::DownLeft);
  return atWall && atWall->CurrentBubbleIsNotReplaceable() ? atWall->Neighbour(inwards) : target;
}

RackHexField* FieldInTopRow(const Rack& rack, Vec3 position) {
  constexpr int columns = HexMath::evenColumns;
  const float width = rack.FieldWidth(), left = -columns * width / 2 + width / 4;
  const float t = std::clamp(position.x - left, 0.f, columns * width) / width;
  const int nearest = std::clamp(static_cast<int>(t + 0.5f), 0, columns - 1);
  RackHexField* field = nullptr;
  const int side = t - std::floor(t) > 0.5f ? -1 : 1;  // -1 if the bubble is left of the nearest column
  for (int i = 0; i < columns; ++i)
    for (int column : {nearest + side * i, nearest - side * i})
      if (rack.CheckIfValidIndexForEmptyTopRowHexField(column, field)) return field;
  return rack.Item(nearest, 0);
}

RackHexField* FieldForShot(const Rack& rack, Vec3 position, const RackHexField* hit, Vec2 flight) {
  RackHexField* target = hit ? FieldBesideHit(*hit, position, flight) : FieldInTopRow(rack, position);
  if (target && !target->CurrentBubbleIsNotReplaceable()) return target;
  target = nullptr;
  float least = 0;
  for (RackHexField* field : rack.Fields()) {
    if (field->CurrentBubbleIsNotReplaceable() || (field->Row() > 0 && !field->HasNeighbourWithBubble()))
      continue;
    const float distance = glm::distance(field->GetTransform().Position(), position);
    if (target && distance >= least) continue;
    target = field;
    least = distance;
  }
  return target;
}

}  // namespace QIV::Gameplay
