#include "game/gameplay/rack/rack_colors.h"

#include "engine/base/random.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

namespace {
void AddOnce(std::vector<BubbleColor>& to, BubbleColor color) {
  if (BubbleColorExtension::IsColor(color) && std::find(to.begin(), to.end(), color) == to.end())
    to.push_back(color);
}

/// Picks a colour other than `exclude`, or None if there is none.
BubbleColor Draw(const std::vector<BubbleColor>& from, BubbleColor exclude) {
  const int count =
      static_cast<int>(from.size() - static_cast<std::size_t>(std::count(from.begin(), from.end(), exclude)));
  if (count == 0) return BubbleColor::None;
  int pick = Engine::Random::Rules().Int(0, count);
  for (BubbleColor color : from)
    if (color != exclude && pick-- == 0) return color;
  return BubbleColor::None;
}
}  // namespace

void RackColors::Clear() {
  converter = nullptr;
  visible.clear();
}

const std::vector<BubbleColor>& RackColors::Available() const {
  available.clear();
  if (rack.LevelMode() == GameMode::BeatTheBoss) {
    for (BubbleColor color : converter->AvailableBubbleColorsInThisLevel()) AddOnce(available, color);
    return available;
  }
  for (const RackHexField* field : rack.Fields())
    if (field->CurrentBubble() && !field->CurrentBubble()->IsProxy() &&
        BubbleTypeExtension::IsColored(field->CurrentBubbleType()))
      AddOnce(available, converter->Convert(field->CurrentBubbleType()));
  return available;
}

bool RackColors::StillAvailable(BubbleType type) const {
  if (!converter->CheckIfBubbleTypeIsAColor(type, true)) return true;
  const auto& colors = Available();
  return std::find(colors.begin(), colors.end(), converter->Convert(type)) != colors.end();
}

void RackColors::FindVisible() {
  visible.clear();
  for (int row = rack.LowestNotEmptyRow(); row >= std::max(0, rack.TopRowToShow()); --row)
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column)
      if (const RackHexField* field = rack.Item(column, row))
        AddOnce(visible, converter->Convert(field->CurrentBubbleType()));
}

BubbleColor RackColors::RandomVisible(BubbleColor exclude) const {
  const BubbleColor color = Draw(visible, exclude);
  return color != BubbleColor::None ? color : RandomAvailable(exclude);
}

BubbleColor RackColors::RandomAvailable(BubbleColor exclude) const {
  BubbleColor color = Draw(Available(), exclude);
  if (color == BubbleColor::None) color = Draw(converter->AvailableBubbleColorsInThisLevel(), exclude);
  return color != BubbleColor::None ? color : exclude;
}

}  // namespace QIV::Gameplay
