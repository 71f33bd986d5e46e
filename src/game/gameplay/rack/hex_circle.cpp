#include "game/gameplay/rack/hex_circle.h"

#include <algorithm>
#include <stdexcept>

#include "engine/base/state.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay {

HexCircle::HexCircle(RackHexField& center, int minRadius, int maxRadius)
    : center(center), minRadius(minRadius), maxRadius(maxRadius) {
  auto& idle = Engine::State::Part<IdleLists>().all;
  if (idle.empty()) idle.push_back(std::make_unique<Lists>());
  lists = std::move(idle.back());
  idle.pop_back();
  lists->selected.clear();
  Reset();
}

HexCircle::~HexCircle() { Engine::State::Part<IdleLists>().all.push_back(std::move(lists)); }

void HexCircle::Reset() {
  current = nullptr;
  indexOfCurrent = radius = 0;
  lists->ring.clear();
  next = 0;
}

RackHexField& HexCircle::Current() const {
  if (!current) throw std::out_of_range("HexCircle has no current field: call MoveToNextField first");
  return *current;
}

/// `place` is the field's index on the ring, clockwise from the left corner.
RackHexField* HexCircle::FieldOnRing(int place) const {
  // A step in each direction, in the order of AllDirections.
  static constexpr IntVector3 steps[] = {{-1, 1, 0}, {0, 1, -1}, {1, 0, -1},
                                         {1, -1, 0}, {0, -1, 1}, {-1, 0, 1}};
  const int side = radius - 1, corner = place / side;
  const IntVector3 cube = HexMath::OffsetToCube({center.Column(), center.Row()}) + steps[corner] * side +
                          steps[(corner + 2) % 6] * (place % side);
  const IntVector2 position = HexMath::CubeToOffset(cube);
  return center.Rack()->Item(position.x, position.y);
}

void HexCircle::EnterRing() {
  auto& ring = lists->ring;
  auto& visited = lists->visited;
  ++radius;
  next = 0;
  ring.clear();
  if (radius == 1) return ring.push_back({&center, centerID});

  const int side = radius - 1, places = 6 * side;
  visited.assign(static_cast<std::size_t>(places), false);
  const auto visit = [&](int place) {
    RackHexField* field = FieldOnRing(place);
    if (!field || visited[static_cast<std::size_t>(place)]) return false;
    visited[static_cast<std::size_t>(place)] = true;
    ring.push_back({field, GetMinIDForCircle(radius) + place});
    return true;
  };
  // The first loop goes clockwise from each corner until a field is missing or already visited. The second
  // loop does the same anticlockwise. The third one visits all fields that are left.
  for (int corner = 0; corner < places; corner += side)
    for (int step = 0; step <= side && visit((corner + step) % places);) ++step;
  for (int corner = 0; corner < places; corner += side)
    if (FieldOnRing(corner))
      for (int step = 1; step <= side && visit((corner - step + places) % places);) ++step;
  for (int place = 0; place < places; ++place) visit(place);
}

bool HexCircle::MoveToNextField() {
  const auto& ring = lists->ring;
  // Stops at a ring that is fully outside the rack, as all wider rings are outside, too.
  while (next == ring.size() && radius < maxRadius && minRadius >= 1 && (radius == 0 || !ring.empty())) {
    EnterRing();
    if (radius < minRadius) next = ring.size();
  }
  const bool more = next < ring.size();
  const Place place = more ? ring[next++] : Place{nullptr, -1};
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
  lists->selected.clear();
  for (int index : generator) lists->selected.push_back(index);
  Reset();
  return generator.Count();
}

bool HexCircle::MoveToNextSelectedRandomField() {
  while (MoveToNextField())
    if (std::ranges::binary_search(lists->selected, indexOfCurrent)) return true;
  return false;
}

}  // namespace QIV::Gameplay
