/*
 * Collects the distinct colours on the rack and picks random ones from them. The colour queries go
 * through the converter, so Initialize must run first, and again after Clear. The visible colours
 * are a snapshot that stays unchanged until UpdateVisible or Clear, while Available rebuilds its
 * list on each call. RandomVisible tries the snapshot, then the colours of Available, then those
 * of the level.
 */
#include "game/gameplay/rack/rack_colors.h"

#include "engine/base/random.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

namespace {
/// Adds a colour that isn't in the list yet. Ignores None and Random.
void AddNewColor(std::vector<BubbleColor>& colors, BubbleColor color) {
  if (BubbleColorExtension::IsColor(color) && std::ranges::find(colors, color) == colors.end())
    colors.push_back(color);
}

/// Returns a random colour from the list other than `exclude`, or None if there is none.
BubbleColor PickColor(const std::vector<BubbleColor>& colors, BubbleColor exclude) {
  const auto choices = static_cast<int>(std::ssize(colors) - std::ranges::count(colors, exclude));
  if (choices == 0) return BubbleColor::None;
  // For a list A, B, C with B excluded, there are 2 choices. Skipping 1 passes A, ignores B and
  // returns C.
  int choicesToSkip = Engine::Random::Gameplay().Int(0, choices);
  for (BubbleColor color : colors) {
    if (color == exclude) continue;
    if (choicesToSkip == 0) return color;
    --choicesToSkip;
  }
  return BubbleColor::None;
}
}  // namespace

void RackColors::Clear() {
  converter = nullptr;
  visibleColors.clear();
}

const std::vector<BubbleColor>& RackColors::Available() const {
  availableColors.clear();
  if (rack.LevelMode() == GameMode::BeatTheBoss) {
    for (BubbleColor color : converter->AvailableBubbleColorsInThisLevel())
      AddNewColor(availableColors, color);
    return availableColors;
  }
  // Empty fields, proxies and uncoloured bubbles add nothing, so the list can stay empty.
  for (const RackHexField* field : rack.Fields())
    if (field->CurrentBubble() && !field->CurrentBubble()->IsProxy() &&
        BubbleTypeExtension::IsColored(field->CurrentBubbleType()))
      AddNewColor(availableColors, converter->Convert(field->CurrentBubbleType()));
  return availableColors;
}

bool RackColors::StillAvailable(BubbleType type) const {
  if (!converter->CheckIfBubbleTypeIsAColor(type, /*randomIsNotAColor=*/true)) return true;
  const auto& colors = Available();
  return std::ranges::find(colors, converter->Convert(type)) != colors.end();
}

void RackColors::UpdateVisible() {
  visibleColors.clear();
  // Goes up from the lowest occupied row, as row numbers grow downwards. The limit of 0 matters
  // when TopRowToShow is negative.
  for (int row = rack.LowestNotEmptyRow(); row >= std::max(0, rack.TopRowToShow()); --row)
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column)
      if (const RackHexField* field = rack.Item(column, row))
        AddNewColor(visibleColors, converter->Convert(field->CurrentBubbleType()));
}

BubbleColor RackColors::RandomVisible(BubbleColor exclude) const {
  const BubbleColor color = PickColor(visibleColors, exclude);
  return color != BubbleColor::None ? color : RandomAvailable(exclude);
}

BubbleColor RackColors::RandomAvailable(BubbleColor exclude) const {
  BubbleColor color = PickColor(Available(), exclude);
  // Reached when the rack has no colours, or just the excluded one.
  if (color == BubbleColor::None) color = PickColor(converter->AvailableBubbleColorsInThisLevel(), exclude);
  return color != BubbleColor::None ? color : exclude;
}

}  // namespace QIV::Gameplay
