#include "game/gameplay/rack/hex_circle.h"

#include <stdexcept>

#include "engine/base/state.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay {

void HexCircle::Reset() {
  current = nullptr;
  indexOfCurrent = 0;
  radius = minRadius - 1;
  fieldsOnRing = next = 0;
}

RackHexField& HexCircle::Current() const {
  if (!current) throw std::out_of_range("the walk around a field stands nowhere");
  return *current;
}

/// Places count clockwise from the left corner.
RackHexField* HexCircle::FieldOnRing(int place) const {
  static constexpr IntVector3 steps[] = {{-1, 1, 0}, {0, 1, -1}, {1, 0, -1},
                                         {1, -1, 0}, {0, -1, 1}, {-1, 0, 1}};  // as in AllDirections
  const int side = radius - 1, corner = place / side;
  const IntVector3 cube = HexMath::OffsetToCube({center.Column(), center.Row()}) + steps[corner] * side +
                          steps[(corner + 2) % 6] * (place % side);
  const IntVector2 position = HexMath::CubeToOffset(cube);
  return center.Rack()->Item(position.x, position.y);
}

void HexCircle::EnterRing() {
  ++radius;
  fieldsOnRing = next = 0;
  if (radius == 1) ring[static_cast<std::size_t>(fieldsOnRing++)] = {&center, centerID};
  if (radius <= 1) return;
  if (radius > largestRadius) throw std::out_of_range("a walk around a field goes too far");

  const int side = radius - 1, places = 6 * side;
  std::bitset<6 * (largestRadius - 1)> visited;
  const auto visit = [&](int place) {
    RackHexField* field = FieldOnRing(place);
    if (!field || visited.test(static_cast<std::size_t>(place))) return false;
    visited.set(static_cast<std::size_t>(place));
    ring[static_cast<std::size_t>(fieldsOnRing++)] = {field, GetMinIDForCircle(radius) + place};
    return true;
  };
  // Clockwise from each corner, as far as there is something new, then back from each corner. What the rack's
  // edge hides from all corners comes last.
  for (int corner = 0; corner < places; corner += side)
    for (int step = 0; step <= side && visit((corner + step) % places);) ++step;
  for (int corner = 0; corner < places; corner += side)
    if (FieldOnRing(corner))
      for (int step = 1; step <= side && visit((corner - step + places) % places);) ++step;
  for (int place = 0; place < places; ++place) visit(place);
}

bool HexCircle::MoveToNextField() {
  while (next == fieldsOnRing && radius < maxRadius && minRadius >= 1) EnterRing();
  const bool more = next < fieldsOnRing;
  const Place place = more ? ring[static_cast<std::size_t>(next++)] : Place{nullptr, -1};
  current = place.field;
  indexOfCurrent = place.index;
  return more;
}

int HexCircle::SelectRandomFieldsInRange(int amountOfFields, bool occupiedField, bool onlyVisibleFields) {
  return SelectRandomFieldsInRange(
      amountOfFields,
      [occupiedField](const RackHexField& f) {
        return (f.CurrentBubbleType() != BubbleType::None) == occupiedField;
      },
      onlyVisibleFields);
}

int HexCircle::SelectRandomFieldsInRange(int amountOfFields,
                                         const std::function<bool(const RackHexField&)>& selector,
                                         bool onlyVisibleFields) {
  auto& generator = Engine::State::Part<Vexo::RandomIndexRangeGenerator>();
  generator.Clear();
  Reset();
  while (MoveToNextField())
    if (selector(*current) && (!onlyVisibleFields || current->IsVisibleOnScreen()))
      generator.AddIndex(indexOfCurrent);
  generator.GenerateRandomIndices(amountOfFields);
  selected.reset();
  for (int index : generator) selected.set(static_cast<std::size_t>(index));
  Reset();
  return generator.Count();
}

bool HexCircle::MoveToNextSelectedRandomField() {
  while (MoveToNextField())
    if (selected.test(static_cast<std::size_t>(indexOfCurrent))) return true;
  return false;
}

}  // namespace QIV::Gameplay
