#include "game/gameplay/rack/hex_circle.h"

#include <algorithm>
#include <stdexcept>

#include "engine/base/state.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay {

HexCircle::HexCircle(RackHexField& center, int minRadius, int maxRadius)
    : center(center), minRadius(minRadius), maxRadius(maxRadius) {
  // Rings count from 1. A circle that begins below that has no fields.
  if (minRadius < 1) this->maxRadius = minRadius - 1;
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
  indexOfCurrent = 0;
  radius = minRadius - 1;  // MoveToNextField goes on to the first ring
  lists->ring.clear();
  nextInRing = 0;
}

RackHexField& HexCircle::Current() const {
  if (!current) throw std::out_of_range("HexCircle has no current field: call MoveToNextField first");
  return *current;
}

/// Positions count clockwise from the left corner of the current ring. Returns null outside the rack.
RackHexField* HexCircle::FieldOnRing(int positionOnRing) const {
  // One step in each of the six directions, clockwise from the left.
  static constexpr IntVector3 steps[] = {{-1, 1, 0}, {0, 1, -1}, {1, 0, -1},
                                         {1, -1, 0}, {0, -1, 1}, {-1, 0, 1}};
  const int side = positionOnRing / SideLength(), stepsFromCorner = positionOnRing % SideLength();
  // Each side begins at a corner. Side 0 begins straight to the left of the centre, and goes to the upper
  // right, which is two directions further. The other sides are turned accordingly.
  const IntVector3 fromCenterToCorner = steps[side] * SideLength();
  const IntVector3 stepAlongSide = steps[(side + 2) % 6];
  const IntVector3 corner = HexMath::OffsetToCube({center.Column(), center.Row()}) + fromCenterToCorner;
  const IntVector2 field = HexMath::CubeToOffset(corner + stepAlongSide * stepsFromCorner);
  return center.Rack()->Item(field.x, field.y);
}

/// Returns false if the field is outside the rack, or already in the list.
bool HexCircle::AddField(int positionOnRing) {
  RackHexField* field = FieldOnRing(positionOnRing);
  const auto index = static_cast<std::size_t>(positionOnRing);
  if (!field || lists->isInRing[index]) return false;
  lists->isInRing[index] = true;
  // Fields are numbered ring by ring, from the centre.
  const int firstIndexOfRing = GetMinIDForCircle(radius);
  lists->ring.push_back({field, firstIndexOfRing + positionOnRing});
  return true;
}

/// Adds one field after the other, clockwise (`direction` is 1) or anticlockwise (-1), up to the next corner.
/// Stops earlier at a field that is outside the rack, or already in the list.
void HexCircle::AddSide(int firstPosition, int direction) {
  for (int step = 0; step <= SideLength(); ++step) {
    const int position = firstPosition + step * direction + RingLength();  // not negative
    if (!AddField(position % RingLength())) return;
  }
}

/// Moves on to the next ring, and lists its fields in the order in which to visit them.
void HexCircle::EnterNextRing() {
  ++radius;
  nextInRing = 0;
  lists->ring.clear();
  if (radius == 1)
    lists->ring.push_back({&center, centerID});
  else
    AddRingAroundCenter();
}

/// Don't change the order, because it decides how wheels turn, and which fields are chosen at random.
void HexCircle::AddRingAroundCenter() {
  lists->isInRing.assign(static_cast<std::size_t>(RingLength()), false);
  AddEverySecondSide();
  AddSidesBetween();
  // Adds what is left where the edge of the rack has cut off some corners.
  for (int position = 0; position < RingLength(); ++position) AddField(position);
}

/// Adds three sides of the hexagon, clockwise, with the corners at both of their ends.
void HexCircle::AddEverySecondSide() {
  for (int corner = 0; corner < RingLength(); corner += SideLength()) {
    // Not true if the edge of the rack has cut off the previous side. Then this side is added, too.
    const bool endsPreviousSide = lists->isInRing[static_cast<std::size_t>(corner)];
    if (!endsPreviousSide) AddSide(corner, /*direction=*/1);
  }
}

/// Adds the other three sides, anticlockwise, without their corners.
void HexCircle::AddSidesBetween() {
  for (int corner = 0; corner < RingLength(); corner += SideLength()) {
    const bool isCornerInRack = FieldOnRing(corner) != nullptr;
    if (isCornerInRack) AddSide(/*firstPosition=*/corner - 1, /*direction=*/-1);
  }
}

bool HexCircle::HasNextRing() const {
  // If a ring is fully outside the rack, all wider rings are outside, too.
  const bool isOutsideRack = radius >= minRadius && lists->ring.empty();
  return radius < maxRadius && !isOutsideRack;
}

bool HexCircle::MoveToNextField() {
  if (RingIsFinished() && HasNextRing()) EnterNextRing();
  if (RingIsFinished()) {  // there is no next ring, or all its fields are outside the rack
    current = nullptr;
    indexOfCurrent = -1;
    return false;
  }
  const IndexedField& next = lists->ring[nextInRing];
  current = next.field;
  indexOfCurrent = next.index;
  ++nextInRing;
  return true;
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
