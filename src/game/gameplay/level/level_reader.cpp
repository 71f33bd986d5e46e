#include <charconv>
#include <map>

#include "engine/describe/tree.h"
#include "engine/describe/values.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/level/level_data.h"

namespace QIV::Gameplay {

class LevelReader {
 public:
  LevelReader(std::string_view text, const std::string& file) : text(text), file(file) {}

  std::unique_ptr<LevelData> Read() {
    while (NextLine())
      if (inRack)
        ReadRow();
      else if (!words.empty())
        ReadStatement();
    if (rows.empty()) Fail("the rack is missing");
    Finish();
    return std::move(level);
  }

 private:
  [[noreturn]] void Fail(const std::string& what) const {
    throw Engine::ContentError(file + ':' + std::to_string(line) + ": " + what);
  }

  /// Splits the next line into words. A word that begins with "#" starts a comment.
  bool NextLine() {
    if (text.empty()) return false;
    ++line;
    std::string_view rest = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(text.size(), rest.size() + 1));
    words.clear();
    while (true) {
      rest.remove_prefix(std::min(rest.find_first_not_of(" \t\r"), rest.size()));
      if (rest.empty() || rest.front() == '#') return true;
      words.push_back(rest.substr(0, rest.find_first_of(" \t\r")));
      rest.remove_prefix(words.back().size());
    }
  }
  int Number(std::size_t word, int least, int most) const {
    return Number(word < words.size() ? words[word] : std::string_view(), least, most);
  }
  int Number(std::string_view w, int least, int most) const {
    int number = 0;
    const auto [end, error] = std::from_chars(w.data(), w.data() + w.size(), number);
    if (w.empty() || error != std::errc() || end != w.data() + w.size() || number < least || number > most)
      Fail("expected a number from " + std::to_string(least) + " to " + std::to_string(most) + ", got \"" +
           std::string(w) + '"');
    return number;
  }

  template <Engine::Named E>
  E NameOf(std::size_t word, bool (*fits)(E)) const {
    const std::string_view name = word < words.size() ? words[word] : std::string_view();
    if (const auto value = Engine::NamesOf<E>::Value(name); value && fits(*value)) return *value;
    std::string all;
    for (E value : Engine::NamesOf<E>::Values())
      if (fits(value)) all += (all.empty() ? "" : ", ") + std::string(Engine::NamesOf<E>::Name(value));
    Fail("expected one of " + all + ", got \"" + std::string(name) + '"');
  }

  void ReadStatement() {
    const std::string_view what = words[0];
    if (what == "level")
      ReadGoal();
    else if (what == "colors")
      ReadColors();
    else if (what == "shots")
      ReadShots();
    else if (what == "seeds")
      for (std::size_t i = 1; i < words.size(); ++i) level->seeds.push_back(Number(i, 0, 2147483647));
    else if (what == "testseed")
      level->indexOfTestSeed = Number(1, 0, static_cast<int>(level->seeds.size()) - 1);
    else if (what == "chainProbabilities")
      level->rackData.SetChainProbabilities(ReadChains());
    else if (what == "maxChainCounts")
      level->rackData.SetMaxChainCounts(ReadChains());
    else if (what == "preview" && words.size() == 2)
      level->previewTexture = words[1];
    else if (what == "reward")
      ReadReward();
    else if (what == "def")
      ReadDefinition();
    else if (what == "rack" && words.size() == 1)
      inRack = true;
    else
      Fail("unknown or malformed entry \"" + std::string(what) + '"');
  }

  void ReadGoal() {
    level->levelId = Number(1, 0, 1000000);
    const int named = NumberInFileName();
    if (level->levelId == 0) level->levelId = named;
    if (named > 0 && level->levelId != named)
      Fail("expected level " + std::to_string(named) + ", as in the file's name, got level " +
           std::to_string(level->levelId));
    const std::string_view goal = words.size() > 2 ? words[2] : std::string_view();
    if (goal != "clear" && goal != "rescue" && goal != "boss")
      Fail("expected clear, rescue or boss, got \"" + std::string(goal) + '"');
    level->gameMode = goal == "clear"    ? GameMode::ClearTopRow
                      : goal == "rescue" ? GameMode::RescueAnimals
                                         : GameMode::BeatTheBoss;
    level->winConditionAmount = Number(3, 1, 100);
  }
  /// Returns 12 for "Levels/12.level" and "Levels/Level_12.level", and 0 if there is no number.
  int NumberInFileName() const {
    const std::size_t name = file.rfind('/') + 1, underscore = file.find('_', name);
    int number = 0;
    std::from_chars(file.data() + (underscore == file.npos ? name : underscore + 1),
                    file.data() + file.size(), number);
    return number;
  }
  void ReadReward() {
    const auto type = NameOf<ItemType>(1, [](ItemType item) { return item != ItemType::Undefined; });
    level->rewards.push_back({type, Number(2, 1, 1000000), std::string(words.size() > 3 ? words[3] : "")});
  }
  void ReadColors() {
    for (std::size_t i = 1; i < words.size(); ++i)
      level->availableBubbleColors.push_back(NameOf<BubbleColor>(i, &BubbleColorExtension::IsColor));
  }
  /// Reads "3=80 4=50": a number for each length of a chain.
  RackData::IntByInt ReadChains() const {
    RackData::IntByInt numbers;
    for (std::size_t i = 1; i < words.size(); ++i) {
      const std::size_t sign = std::min(words[i].find('='), words[i].size() - 1);
      const int length = Number(words[i].substr(0, sign), 1, 1000);
      if (!numbers.TryAdd(length, Number(words[i].substr(sign + 1), 0, 1000000)))
        Fail("duplicate length " + std::to_string(length));
    }
    return numbers;
  }
  void ReadShots() {
    const int size = Number(1, 1, 100);
    std::vector<BubbleData> bubbles;
    if (words.size() > 2 && words[2] != "next")
      Fail("expected \"next\", got \"" + std::string(words[2]) + '"');
    for (std::size_t i = 3; i < words.size(); ++i) bubbles.push_back(BubbleOf(words[i]));
    while (bubbles.size() < 3) bubbles.emplace_back(BubbleType::RandomColor);
    level->hopperData = HopperData(size, std::move(bubbles));
  }
  /// Reads a line such as "def W Wheel Wheel r=1". Here, the letter W stands for a bubble of the kind Wheel,
  /// whose component Wheel has r=1.
  void ReadDefinition() {
    if (words.size() < 3 || words[1].size() != 1) Fail("expected a letter and a kind of bubble after def");
    const bool byNumber = words[2].find_first_not_of("0123456789") == words[2].npos;
    const auto type = byNumber ? std::optional(static_cast<BubbleType>(Number(2, 0, 1000)))
                               : Engine::NamesOf<BubbleType>::Value(words[2]);
    if (!type || Engine::NamesOf<BubbleType>::Name(*type).empty())
      Fail("unknown kind of bubble \"" + std::string(words[2]) +
           "\"; src/game/gameplay/contracts/bubble_type.h lists all kinds");
    BubbleComponentDataList records;
    for (std::size_t i = 3; i < words.size();) {
      std::size_t end = i + 1;
      while (end < words.size() && !BeginsRecord(words[end])) ++end;
      records.push_back(ReadRecord(words[i], {words[i].end(), words[end - 1].end()}));
      i = end;
    }
    if (!kinds.emplace(words[1], BubbleData(*type, std::move(records))).second)
      Fail("duplicate definition of \"" + std::string(words[1]) + '"');
  }
  static bool BeginsRecord(std::string_view word) {
    return word[0] >= 'A' && word[0] <= 'Z' && word.find('=') == word.npos;
  }
  Engine::Asset<BubbleComponentData> ReadRecord(std::string_view name, std::string_view values) const {
    const std::string className = "BubbleComponent" + std::string(name) + "Data";
    const Engine::ClassInfo* info = Engine::FindClass(className);
    if (!info || !info->Is(Engine::ClassOf<BubbleComponentData>()))
      Fail("unknown component \"" + std::string(name) + "\": the class " + className +
           " is missing, or lacks ENGINE_REGISTER");
    // Adds empty lines in front, so that error messages contain the right line number.
    const std::string before(static_cast<std::size_t>(line - 1), '\n');
    const Engine::Tree tree(file, before + '+' + className + std::string(values));
    Engine::Tree::Line record = tree.Lines()[0];
    for (auto& [key, value] : record.pairs) {
      const Engine::Field* field = info->FindField(key);
      if (field && field->type->kind == Engine::ValueType::Kind::Bool && value.size() == 1)
        value = value == "1" ? "yes" : value == "0" ? "no" : value;
    }
    return static_cast<BubbleComponentData*>(Engine::Resource::FromLine(record, tree).release());
  }

  BubbleData BubbleOf(std::string_view word) const {
    if (word == ".") return BubbleData();
    if (word == "?") return BubbleData(BubbleType::RandomColor);
    if (word.size() == 1 && word[0] >= '1' && word[0] <= '6')
      return BubbleData(static_cast<BubbleType>(word[0] - '0'));
    const auto own = kinds.find(word);
    if (own == kinds.end()) Fail("unknown bubble \"" + std::string(word) + "\" in the rack");
    return own->second;
  }
  void ReadRow() {
    if (words.empty()) return;
    const int row = static_cast<int>(rows.size());
    const auto fields = static_cast<std::size_t>(HexMath::ColumnsOf(row));
    if (words.size() != fields)
      Fail("expected " + std::to_string(fields) + " fields in row " + std::to_string(row) + ", got " +
           std::to_string(words.size()));
    auto& bubbles = rows.emplace_back();
    for (std::string_view word : words) bubbles.push_back(BubbleOf(word));
  }

  void Finish() {
    std::vector<BubbleData> content;
    for (auto& row : rows) content.insert(content.end(), row.begin(), row.end());
    const std::size_t all = std::max<std::size_t>(rows.size(), RackData::MinRows) * RackData::MaxColumns;
    content.resize(all);
    level->rackData.SetContent(std::move(content));
    if (const auto mistakes = level->Mistakes(); !mistakes.empty()) {
      line = 1;
      std::string text;
      for (const std::string& mistake : mistakes) text += (text.empty() ? "" : "; ") + mistake;
      Fail(text);
    }
  }

  std::string_view text;
  const std::string& file;
  int line = 0;
  std::vector<std::string_view> words;
  std::unique_ptr<LevelData> level = std::make_unique<LevelData>();
  std::map<std::string_view, BubbleData> kinds;
  std::vector<std::vector<BubbleData>> rows;
  bool inRack = false;
};

std::unique_ptr<LevelData> LevelData::Read(std::string_view text, const std::string& file) {
  return LevelReader(text, file).Read();
}

}  // namespace QIV::Gameplay
