#include "game/gameplay/rack/hex_circle.h"

#include <stdexcept>

#include "engine/base/state.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay {

using HexOrientation::Direction;

namespace {
RackHexField* Steps(RackHexField* from, Direction direction, int count) {
  for (; from && count > 0; --count) from = from->Neighbour(direction);
  return from;
}
}  // namespace

void HexCircle::Reset() {
  current = nullptr;
  indexOfCurrent = 0;
  radius = minRadius;
  spoke = found = 0;
  sideways = 1;
  pass = Sideways::None;
  visited.reset();
}

RackHexField& HexCircle::Current() const {
  if (!current) throw std::out_of_range("the walk around a field stands nowhere");
  return *current;
}

void HexCircle::StepOut() {
  ++radius;
  spoke = found = 0;
  sideways = 1;
  pass = Sideways::None;
}

// A ring is walked clockwise from every spoke. What the edge of the rack hides from one side is then looked
// for from the other.
void HexCircle::NextDirection() {
  if (++spoke == 6) {
    if (pass == Sideways::Right && found < 6 * (radius - 1)) {
      pass = Sideways::Left;
      spoke = 0;
    } else {
      return StepOut();
    }
  }
  sideways = pass == Sideways::Left ? 2 : 1;
}

bool HexCircle::MoveToNextField() {
  while (radius >= 1 && radius <= maxRadius) {
    if (radius == 1) {
      StepOut();
      current = &center;
      indexOfCurrent = centerID;
      return true;
    }
    RackHexField* field =
        Steps(&center, HexOrientation::AllDirections[static_cast<std::size_t>(spoke)], radius - 1);
    if (!field || sideways > radius) {
      NextDirection();
      continue;
    }
    if (sideways > 1) {
      if (pass == Sideways::None) pass = Sideways::Right;
      const int turn = pass == Sideways::Right ? 2 : -2;
      field = Steps(field, HexOrientation::WrapDirection(spoke + turn), sideways - 1);
    }
    if (!field) {
      NextDirection();
      continue;
    }
    int index = GetMaxIDForCircle(radius - 1) + 1 + (radius - 1) * spoke;
    if (pass == Sideways::Right) index += sideways - 1;
    if (pass == Sideways::Left) index += 1 - sideways + (spoke == 0 ? 6 * (radius - 1) : 0);
    if (visited.test(static_cast<std::size_t>(index))) {
      NextDirection();
      continue;
    }
    visited.set(static_cast<std::size_t>(index));
    ++found;
    ++sideways;
    indexOfCurrent = index;
    current = field;
    return true;
  }
  current = nullptr;
  indexOfCurrent = -1;
  return false;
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
