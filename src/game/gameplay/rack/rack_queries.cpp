/*
 * Answers questions about the rack's grid of fields: which field lies at a column and row, which
 * rows hold bubbles or are shown, where the rack lies on the screen, and which field or colour
 * comes next. Most lookups go through Item, which turns a column and row into an index into the
 * flat list of fields. The row to show and the boss search rely on the stored lowestNotEmptyRow,
 * so UpdateLowestNotEmptyRow must run after bubbles change and before them. Settling and colour
 * questions are passed on to the placement functions and the colours object.
 */
#include "engine/render/camera.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/contracts/i_game_objective_tracker.h"
#include "game/gameplay/rack/placement.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

using Engine::Vec2, Engine::Vec3;

// ---- fields

RackHexField* Rack::Item(int column, int row) const {
  // The row is tested first, so ColumnsOf never gets a negative one.
  if (row < 0 || column < 0 || column >= HexMath::ColumnsOf(row)) return nullptr;
  const auto index = static_cast<std::size_t>(HexMath::FlatIndex(column, row));
  // Rows are added during play, so a valid position may lie in a row that is not built yet. It
  // gives null too.
  return index < hexFields.size() ? hexFields[index] : nullptr;
}

bool Rack::DestroyBubbleAtPositionIfPossible(int column, int row) {
  RackHexField* field = Item(column, row);
  if (!field || !field->CurrentBubble()) return false;
  field->DestroyBubble(/*triggerMatchedParticles=*/false);
  return true;
}

// ---- rows

void Rack::UpdateLowestNotEmptyRow() {
  lowestNotEmptyRow = FindLowestNotEmptyRow();
  const bool isBuilt = turn.state != State::Initializing;
  if (isBuilt) KeepEmptyRowBelowBubbles();
}

/// Returns -1 if the rack is empty.
int Rack::FindLowestNotEmptyRow() const {
  // The fields are stored row by row from the top, so the first bubble found from the end is in
  // the lowest row. The test comes before the decrement, so the unsigned index cannot wrap.
  for (std::size_t i = hexFields.size(); i-- > 0;)
    if (hexFields[i]->CurrentBubble()) return hexFields[i]->Row();
  return -1;
}

/// The next shot may settle below the lowest bubbles.
void Rack::KeepEmptyRowBelowBubbles() {
  const int lastRow = randomizer.CurrentRow();  // the randomizer also builds the rack's rows
  // If the lowest bubbles are in row 9 and row 9 is the last one built, this builds row 10.
  if (lowestNotEmptyRow == lastRow) randomizer.AddEmptyRow();
}

// With the lowest bubbles in row 20 and 12 rows to show, the result is 20 - 12 + 1 = 9. A short
// rack gives a negative row, so callers must limit it themselves.
int Rack::TopRowToShow() const {
  int topRow = lowestNotEmptyRow - maxRowsToShow + 1;
  // The rows above a barrier are hidden.
  for (const IBubble* barrier : barrierBubbles)
    if (const RackHexField* field = barrier->ParentHexField()) topRow = std::max(topRow, field->Row());
  return topRow;
}

bool Rack::IsVisibleOnScreen(const RackHexField& field) const {
  const int topRow = TopRowToShow();
  return field.Row() > topRow && field.Row() <= topRow + maxRowsToShow;
}

void Rack::RegisterBarrierBubble(IBubble* bubble) { barrierBubbles.push_back(bubble); }
// Removes every entry of this bubble. TopRowToShow dereferences the entries, so a bubble must be
// deregistered before it is destroyed.
void Rack::DeregisterBarrierBubble(IBubble* bubble) { std::erase(barrierBubbles, bubble); }

void Rack::UpdateTopRowClearCount() {
  topRowClearCount = 0;
  // Row 0 must be complete here, as Item's result is used without a null check.
  for (int column = 0; column < HexMath::columnsInEvenRows; ++column)
    topRowClearCount += !Item(column, 0)->CurrentBubble();
  objectiveTracker->TopRowClearedValueChanged(topRowClearCount);
}

/// Looks only for bosses that spawn bubbles, and only in the rows on the screen.
IBubble* Rack::GetLowestBossBubble() const {
  // Goes upwards, so the first match is the lowest boss. In an empty rack the row starts at -1 and
  // the loop does not run.
  for (int row = lowestNotEmptyRow; row >= std::max(0, TopRowToShow()); --row)
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column) {
      const RackHexField* field = Item(column, row);
      const BubbleType type = field ? field->CurrentBubbleType() : BubbleType::None;
      if (type == BubbleType::BossSpawnerBubbleR1 || type == BubbleType::BossSpawnerBubbleR2 ||
          type == BubbleType::BossSpawnerBubbleR3)
        return field->CurrentBubble();
    }
  return nullptr;
}

// ---- on the screen

Vec2 Rack::TopLeftHexfieldPixelCenterPoint() const {
  return Vec2(GameplayCamera()->WorldToScreen(Item(0, 0)->GetTransform().Position()));
}
Vec2 Rack::BottomRightHexfieldPixelCenterPoint() const {
  const RackHexField& lastField = *hexFields.back();
  const RackHexField& topRightField = *Item(HexMath::columnsInEvenRows - 1, 0);
  Vec2 point(GameplayCamera()->WorldToScreen(lastField.GetTransform().Position()));
  // An odd row does not reach the right edge.
  if (lastField.Row() % 2)
    point.x = GameplayCamera()->WorldToScreen(topRightField.GetTransform().Position()).x;
  return point;
}
Vec2 Rack::RackPixelDimensionInPixel() const {
  // The result is signed: with the left centre at x = 100 and the right one at x = 900, its x is
  // -800. It spans centres, so the outer halves of the border bubbles are not included.
  return TopLeftHexfieldPixelCenterPoint() - BottomRightHexfieldPixelCenterPoint();
}

// ---- where a shot settles

RackHexField* Rack::FindTargetHexfieldAfterBubbleCollision(Vec3 position, RackHexField& hit,
                                                           Vec2 flight) const {
  return FieldBesideHit(hit, position, flight);
}
RackHexField* Rack::FindHexFieldAfterTopCollision(Vec3 position) const {
  return FieldInTopRow(*this, position);
}
/// Also sets `field` to the column's field in the top row, or to null if there is no such column.
bool Rack::CheckIfValidIndexForEmptyTopRowHexField(int column, RackHexField*& field) const {
  // The field is set before the check, so a non-null field does not mean that the result is true.
  field = Item(column, 0);
  return IsFree(field);
}

// ---- colours

const std::vector<BubbleColor>& Rack::GetAvailableBubbleColors() const { return colors.Available(); }
bool Rack::BubbleColorStillAvailable(BubbleType type) const { return colors.StillAvailable(type); }
BubbleColor Rack::GetRandomVisibleBubbleColor(BubbleColor exclude) { return colors.RandomVisible(exclude); }
BubbleColor Rack::GetRandomAvailableBubbleColor(BubbleColor exclude) {
  return colors.RandomAvailable(exclude);
}
BubbleType Rack::GetRandomVisibleBubbleType(BubbleColor exclude) {
  return colors.Converter().Convert(colors.RandomVisible(exclude));
}
BubbleType Rack::GetRandomAvailableBubbleType(BubbleColor exclude) {
  return colors.Converter().Convert(colors.RandomAvailable(exclude));
}

}  // namespace QIV::Gameplay
