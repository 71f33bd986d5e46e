// The rules that each level must follow to be playable.
#include "engine/assets/bundle.h"
#include "engine/scene/content_check.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/level/hanging_rack.h"
#include "game/gameplay/level/level_data.h"

namespace QIV::Gameplay {

namespace {
int CountOccupiedFields(const HangingRack& rack, int row) {
  int occupied = 0;
  for (int column = 0; column < HexMath::ColumnsOf(row); ++column)
    if (rack.IsOccupied({column, row})) ++occupied;
  return occupied;
}

int FindLowestRow(const HangingRack& rack) {
  int row = rack.Rows() - 1;
  while (row >= 0 && CountOccupiedFields(rack, row) == 0) --row;
  return row;
}

/// Returns the name of the first bubble in a colour that the level lacks, or an empty string.
std::string FindForeignColor(const HangingRack& rack, int numberOfColors) {
  for (int row = 0; row < rack.Rows(); ++row)
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column) {
      const BubbleType type = rack.BubbleAt({column, row});
      // The last digit of a coloured type is the number of its colour.
      if (BubbleTypeExtension::IsColored(type) && BubbleTypeExtension::UnitDigit(type) > numberOfColors)
        return rack.NameOf({column, row});
    }
  return {};
}

/// Returns why the player can't reach the goal, or an empty string.
std::string FindMistakeInGoal(const LevelData& level, const HangingRack& rack) {
  const int goal = level.WinConditionAmount();
  if (level.GameMode() == GameMode::ClearTopRow) {  // the goal: how many fields of the top row must be empty
    const int emptyFields = HexMath::columnsInEvenRows - CountOccupiedFields(rack, /*row=*/0);
    if (goal <= HexMath::columnsInEvenRows && goal > emptyFields) return {};
    return "the goal is \"clear " + std::to_string(goal) + "\", but the top row has " +
           std::to_string(HexMath::columnsInEvenRows) + " fields, and " + std::to_string(emptyFields) +
           " are already empty";
  }
  const bool isBossLevel = level.GameMode() == GameMode::BeatTheBoss;
  const auto isTarget = isBossLevel ? BubbleTypeExtension::IsBossBubble : BubbleTypeExtension::IsAnimalRescue;
  const auto targets = std::ranges::count_if(
      level.RackData().Content(), [&](const BubbleData& bubble) { return isTarget(bubble.BubbleType()); });
  // Animals may be left over, but all bosses must be defeated.
  if (isBossLevel ? targets == goal : targets >= goal) return {};
  return (isBossLevel ? "the goal is \"boss " : "the goal is \"rescue ") + std::to_string(goal) +
         "\", but the rack has " + std::to_string(targets);
}
}  // namespace

std::vector<std::string> LevelData::Mistakes() const {
  std::vector<std::string> mistakes;
  auto require = [&mistakes](bool condition, const std::string& mistake) {
    if (!condition) mistakes.push_back(mistake);
  };
  const HangingRack rack(rackData);
  const int numberOfColors = static_cast<int>(availableBubbleColors.size());
  require(levelId > 0, "the level has no number");
  require(hopperData.HopperSize() > 0, "the level has no shots");
  require(numberOfColors >= 4 && numberOfColors <= 6,
          "expected 4 to 6 colours, got " + std::to_string(numberOfColors));
  const auto isShotOfThree = [](const BubbleData& b) { return b.BubbleType() == BubbleType::ThreeFireBalls; };
  require(std::ranges::none_of(rackData.Content(), isShotOfThree) &&
              std::ranges::none_of(hopperData.Bubbles(), isShotOfThree),
          "a level can't contain ThreeFireBalls");
  const std::string foreignColor = FindForeignColor(rack, numberOfColors);
  require(foreignColor.empty(),
          foreignColor + ": the level has only " + std::to_string(numberOfColors) + " colours");
  require(FindLowestRow(rack) >= 2, "expected bubbles in at least three rows");
  const int looseBubbles = rack.CountLooseBubbles();
  require(looseBubbles == 0,
          "bubbles that aren't connected to the top row or an anchor: " + std::to_string(looseBubbles));
  for (std::string& mistake : rack.MisplacedBubbles()) mistakes.push_back(std::move(mistake));
  const std::string mistakeInGoal = FindMistakeInGoal(*this, rack);
  require(mistakeInGoal.empty(), mistakeInGoal);
  return mistakes;
}

namespace {
/// Reports the mistakes of a level's file. Returns false if the file isn't a level.
bool CheckLevel(const Engine::BundleEntry& file, const Engine::ContentCheck::Report& report) {
  if (file.Extension() != "level") return false;
  const std::string source(file.source);
  try {
    const auto level = LevelData::Read(file.Text(), source);
    // A bubble whose type has no template would be missing from the rack.
    for (const BubbleData& bubble : level->RackData().Content())
      if (const std::string path = TemplatePathOf(bubble.BubbleType());
          bubble.BubbleType() != BubbleType::None &&
          std::ranges::none_of(Engine::Assets::Bundles(), [&](const auto& b) { return b->Text(path); }))
        report(source + ":1: missing content/game/" + path + ".tree, the template of a bubble in this level");
  } catch (const Engine::ContentError& error) {
    report(error.what());
  }
  return true;
}
const Engine::ContentCheck levelCheck(&CheckLevel);
}  // namespace

}  // namespace QIV::Gameplay
