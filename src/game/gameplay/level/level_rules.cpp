// The rules that each level must follow to be playable.
#include "engine/assets/bundle.h"
#include "engine/scene/content_check.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/level/hanging_rack.h"
#include "game/gameplay/level/level_data.h"

namespace QIV::Gameplay {

std::vector<std::string> LevelData::Mistakes() const {
  std::vector<std::string> all;
  auto rule = [&all](bool holds, const std::string& otherwise) {
    if (!holds) all.push_back(otherwise);
  };
  const HangingRack rack(rackData);
  auto count = [this](auto&& counts) {
    const auto& content = rackData.Content();
    return static_cast<int>(std::count_if(content.begin(), content.end(),
                                          [&](const BubbleData& b) { return counts(b.BubbleType()); }));
  };
  const int colors = static_cast<int>(availableBubbleColors.size());
  rule(levelId > 0, "the level has no number");
  rule(hopperData.HopperSize() > 0, "the level has no shots");
  rule(colors >= 4 && colors <= 6, "expected 4 to 6 colours, got " + std::to_string(colors));
  const auto shotOfThree = [](const BubbleData& b) { return b.BubbleType() == BubbleType::ThreeFireBalls; };
  rule(std::ranges::none_of(rackData.Content(), shotOfThree) &&
           std::ranges::none_of(hopperData.Bubbles(), shotOfThree),
       "a level can't contain ThreeFireBalls");
  int top = 0, lowest = -1;
  std::string foreignColor;  // the first bubble in a colour that the level lacks
  for (int row = 0; row < rack.Rows(); ++row)
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column) {
      const IntVector2 field{column, row};
      if (rack.Occupied(field)) top += row == 0, lowest = row;
      const BubbleType type = rack.At(field);
      if (foreignColor.empty() && BubbleTypeExtension::IsColored(type) &&
          BubbleTypeExtension::UnitDigit(type) > colors)
        foreignColor = rack.NameOf(field);
    }
  rule(foreignColor.empty(), foreignColor + ": the level has only " + std::to_string(colors) + " colours");
  rule(lowest >= 2, "expected bubbles in at least three rows");
  if (const int loose = rack.CountLoose(); loose > 0)
    all.push_back("bubbles that aren't connected to the top row or an anchor: " + std::to_string(loose));
  for (std::string& mistake : rack.MisplacedBubbles()) all.push_back(std::move(mistake));
  if (gameMode == GameMode::ClearTopRow) {
    rule(winConditionAmount <= HexMath::evenColumns && winConditionAmount > HexMath::evenColumns - top,
         "the goal is clear " + std::to_string(winConditionAmount) + ", but the top row has " +
             std::to_string(HexMath::evenColumns) + " fields, and " +
             std::to_string(HexMath::evenColumns - top) + " are already empty");
  } else {
    const bool boss = gameMode == GameMode::BeatTheBoss;
    const int held = count(boss ? BubbleTypeExtension::IsBossBubble : BubbleTypeExtension::IsAnimalRescue);
    rule(boss ? held == winConditionAmount : held >= winConditionAmount,
         (boss ? "the goal is boss " : "the goal is rescue ") + std::to_string(winConditionAmount) +
             ", but the rack has " + std::to_string(held));
  }
  return all;
}

namespace {
bool CheckLevel(const Engine::BundleEntry& file, const Engine::ContentCheck::Tell& tell) {
  if (file.Extension() != "level") return false;
  const std::string source(file.source);
  try {
    const auto level = LevelData::Read(file.Text(), source);
    // A bubble whose type has no template would be missing from the rack.
    for (const BubbleData& bubble : level->RackData().Content())
      if (const std::string path = TemplateOf(bubble.BubbleType());
          bubble.BubbleType() != BubbleType::None &&
          std::ranges::none_of(Engine::Assets::Bundles(), [&](const auto& b) { return b->Text(path); }))
        tell(source + ":1: missing content/game/" + path + ".tree, the template of a bubble in this level");
  } catch (const Engine::ContentError& error) {
    tell(error.what());
  }
  return true;
}
const Engine::ContentCheck check(&CheckLevel);
}  // namespace

}  // namespace QIV::Gameplay
