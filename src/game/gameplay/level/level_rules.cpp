// What makes a level playable.
#include "engine/assets/bundle.h"
#include "engine/scene/content_check.h"
#include "game/gameplay/bubbles/bubble_type_extension.h"
#include "game/gameplay/level/level_data.h"
#include "game/gameplay/rack/hex_math.h"

namespace QIV::Gameplay {

namespace {

/// The rack of a level, field by field, as it hangs before the first shot.
class Hanging {
 public:
  explicit Hanging(const RackData& data) : content(data.Content()) {
    while (static_cast<std::size_t>(HexMath::FlatIndex(0, rows + 1)) <= content.size()) ++rows;
  }
  int Rows() const { return rows; }
  BubbleType At(int column, int row) const {
    if (row < 0 || row >= rows || column < 0 || column >= HexMath::ColumnsOf(row)) return BubbleType::None;
    return content[static_cast<std::size_t>(HexMath::FlatIndex(column, row))].BubbleType();
  }
  /// Bubbles without a way to the top row over other bubbles.
  int Loose() const {
    std::vector<bool> held(content.size());
    std::vector<IntVector2> open;
    auto reach = [&](int column, int row) {
      if (At(column, row) == BubbleType::None) return;
      const auto index = static_cast<std::size_t>(HexMath::FlatIndex(column, row));
      if (!held[index]) held[index] = true, open.push_back({column, row});
    };
    for (int column = 0; column < HexMath::evenColumns; ++column) reach(column, 0);
    while (!open.empty()) {
      const IntVector2 at = open.back();
      open.pop_back();
      const int left = at.y % 2 ? at.x : at.x - 1;  // of the two above and below
      for (int row : {at.y - 1, at.y + 1}) reach(left, row), reach(left + 1, row);
      reach(at.x - 1, at.y), reach(at.x + 1, at.y);
    }
    int loose = 0;
    for (int row = 0; row < rows; ++row)
      for (int column = 0; column < HexMath::ColumnsOf(row); ++column)
        loose += At(column, row) != BubbleType::None &&
                 !held[static_cast<std::size_t>(HexMath::FlatIndex(column, row))];
    return loose;
  }
  template <class F>
  int Count(F&& counts) const {
    return static_cast<int>(std::count_if(content.begin(), content.end(),
                                          [&](const BubbleData& b) { return counts(b.BubbleType()); }));
  }

 private:
  const std::vector<BubbleData>& content;
  int rows = 0;
};

}  // namespace

std::vector<std::string> LevelData::Mistakes() const {
  std::vector<std::string> all;
  auto rule = [&all](bool holds, const std::string& otherwise) {
    if (!holds) all.push_back(otherwise);
  };
  const Hanging rack(rackData);
  const int colors = static_cast<int>(availableBubbleColors.size());
  rule(levelId > 0, "a level needs its number");
  rule(hopperData.HopperSize() > 0, "a level needs shots");
  rule(colors >= 4 && colors <= 6, "a level has 4 to 6 colours");
  rule(rack.Count([&](BubbleType type) {
    return BubbleTypeExtension::IsColored(type) && BubbleTypeExtension::UnitDigit(type) > colors;
  }) == 0,
       "a bubble has a colour that the level has not");
  int top = 0, lowest = -1;
  for (int row = 0; row < rack.Rows(); ++row)
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column)
      if (rack.At(column, row) != BubbleType::None) top += row == 0, lowest = row;
  rule(top > 0, "the top row holds everything, so it can't be empty");
  rule(lowest >= 2, "a rack has bubbles in three rows at least");
  if (const int loose = rack.Loose(); loose > 0)
    all.push_back(std::to_string(loose) + " bubbles hang on nothing");
  if (gameMode == GameMode::ClearTopRow)
    rule(winConditionAmount <= HexMath::evenColumns && winConditionAmount > HexMath::evenColumns - top,
         "the top row can't get so many more empty fields");
  else if (gameMode == GameMode::RescueAnimals)
    rule(rack.Count(BubbleTypeExtension::IsAnimalRescue) >= winConditionAmount, "too few animals");
  else
    rule(rack.Count(BubbleTypeExtension::IsBossBubble) == winConditionAmount,
         "there are as many bosses as have to be beaten");
  return all;
}

static bool CheckLevel(const Engine::BundleEntry& file, const Engine::ContentCheck::Tell& tell) {
  if (file.Extension() != "level") return false;
  try {
    LevelData::Read(file.Text(), std::string(file.source));
  } catch (const Engine::ContentError& error) {
    tell(error.what());
  }
  return true;
}
static const Engine::ContentCheck check(&CheckLevel);

}  // namespace QIV::Gameplay
