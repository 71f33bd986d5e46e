#include "game/gameplay/rack/hex_circle.h"

#include <algorithm>
#include <stdexcept>

#include "engine/base/state.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay {

HexCircle::HexCircle(RackHexField& center, int minRadius, int maxRadius)
    : center(center), minRadius(minRadius), maxRadius(maxRadius) {
  auto& unusedLists = Engine::State::Get<UnusedLists>().all;
  if (unusedLists.empty()) unusedLists.push_back(std::make_unique<Lists>());
  lists = std::move(unusedLists.back());
  unusedLists.pop_back();
  lists->selectedIndices.clear();
  Reset();
}

HexCircle::~HexCircle() { Engine::State::Get<UnusedLists>().all.push_back(std::move(lists)); }

void HexCircle::Reset() {
  current = nullptr;
  indexOfCurrent = radius = 0;
  lists->ring.clear();
  nextInRing = 0;
}

RackHexField& HexCircle::Current() const {
  if (!current) throw std::out_of_range("HexCircle has no current field: call MoveToNextField first");
  return *current;
}

/// Positions count clockwise from the left corner of the current ring. Returns null outside the rack.
RackHexField* HexCircle::FieldOnRing(int positionOnRing) const {
  // A step in each direction, in the order of AllDirections.
  static constexpr IntVector3 steps[] = {{-1, 1, 0}, {0, 1, -1}, {1, 0, -1},
                                         {1, -1, 0}, {0, -1, 1}, {-1, 0, 1}};
  const int sideLength = radius - 1;
  const int side = positionOnRing / sideLength, stepsFromCorner = positionOnRing % sideLength;
  const IntVector3 corner = HexMath::OffsetToCube({center.Column(), center.Row()}) + steps[side] * sideLength;
  // From the left corner the ring goes to the upper right, and after each corner one direction further
  // clockwise.
  const IntVector3 stepAlongSide = steps[(side + 2) % 6];
  const IntVector2 field = HexMath::CubeToOffset(corner + stepAlongSide * stepsFromCorner);
  return center.Rack()->Item(field.x, field.y);
}

/// Lists the fields of the next ring: first clockwise from its corners, then anticlockwise, then the rest.
/// Don't change this order, because it decides how wheels turn, and which fields are chosen at random.
void HexCircle::EnterNextRing() {
  auto& ring = lists->ring;
  ++radius;
  nextInRing = 0;
  ring.clear();
  if (radius == 1) return ring.push_back({&center, centerID});  // the first ring is only the centre

  const int sideLength = radius - 1, ringLength = 6 * sideLength;
  auto& isInRing = lists->isInRing;
  isInRing.assign(static_cast<std::size_t>(ringLength), false);
  const auto addField = [&](int positionOnRing) {
    const auto index = static_cast<std::size_t>(positionOnRing);
    RackHexField* field = FieldOnRing(positionOnRing);
    if (!field || isInRing[index]) return false;
    isInRing[index] = true;
    ring.push_back({field, GetMinIDForCircle(radius) + positionOnRing});
    return true;
  };
  // Goes clockwise from each corner until a field is missing or already in the list. In a complete ring, this
  // adds every second side, because the corner at its end is the beginning of the next side.
  for (int corner = 0; corner < ringLength; corner += sideLength) {
    int step = 0;
    while (step <= sideLength && addField((corner + step) % ringLength)) ++step;
  }
  // Does the same anticlockwise, which adds the other sides.
  for (int corner = 0; corner < ringLength; corner += sideLength) {
    if (!FieldOnRing(corner)) continue;
    int step = 1;
    while (step <= sideLength && addField((corner - step + ringLength) % ringLength)) ++step;
  }
  // Adds the fields that are left.
  for (int position = 0; position < ringLength; ++position) addField(position);
}

bool HexCircle::MoveToNextField() {
  const auto& ring = lists->ring;
  const auto hasNextRing = [&] {
    // If a ring is fully outside the rack, all wider rings are outside, too.
    const bool isOutsideRack = radius > 0 && ring.empty();
    // If minRadius is below 1, the circle has no fields.
    return minRadius >= 1 && radius < maxRadius && !isOutsideRack;
  };
  while (nextInRing == ring.size() && hasNextRing()) {
    EnterNextRing();
    if (radius < minRadius) nextInRing = ring.size();  // skips this ring
  }
  const bool found = nextInRing < ring.size();
  current = found ? ring[nextInRing].field : nullptr;
  indexOfCurrent = found ? ring[nextInRing].index : -1;
  if (found) ++nextInRing;
  return found;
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
  auto& generator = Engine::State::Get<Vexo::RandomIndexRangeGenerator>();
  generator.Clear();
  Reset();
  while (MoveToNextField())
    if (selector(*current) && (!onlyVisibleFields || current->IsVisibleOnScreen()))
      generator.AddIndex(indexOfCurrent);
  generator.GenerateRandomIndices(amountOfFields);
  lists->selectedIndices.clear();
  for (int index : generator) lists->selectedIndices.push_back(index);
  Reset();
  return generator.Count();
}

bool HexCircle::MoveToNextSelectedRandomField() {
  while (MoveToNextField())
    if (std::ranges::binary_search(lists->selectedIndices, indexOfCurrent)) return true;
  return false;
}

}  // namespace QIV::Gameplay
