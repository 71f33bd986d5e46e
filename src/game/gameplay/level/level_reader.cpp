/*
 * Turns the text of a level file into a LevelData, in one pass from top to bottom. Each line is
 * split into words. Above the rack, the first word selects what the line sets, and after the line
 * "rack", each line that isn't empty is a row of bubbles. Since nothing is looked up ahead, a
 * letter must be defined before the shots or the rack use it. At the end, the finished level is
 * checked against the rules of LevelData::Mistakes. Every error found here goes through Fail,
 * which throws, so the caller gets a whole level or none.
 */
#include <charconv>
#include <limits>
#include <map>

#include "engine/describe/tree.h"
#include "engine/describe/values.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/level/level_data.h"

namespace QIV::Gameplay {

// Good for one text and one call of Read, which gives the level away. The words and the keys of
// the definitions are views into the text, so the text must outlive the reader.
class LevelReader {
 public:
  LevelReader(std::string_view text, const std::string& file) : text(text), file(file) {}

  // Nothing sets inRack back to false, so the rack has to be the last part of the file.
  std::unique_ptr<LevelData> Read() {
    while (NextLine())
      if (inRack)
        ReadRow();
      else if (!words.empty())
        ReadStatement();
    // Catches both a file without the line "rack" and one in which no row follows it.
    if (rows.empty()) Fail("the rack is missing");
    FinishRack();
    FailIfUnplayable();
    // The move must be explicit, because `level` is a member and not a local variable.
    return std::move(level);
  }

 private:
  // Names the line that NextLine has read last, so call it while that line is still being handled.
  [[noreturn]] void Fail(const std::string& message) const {
    throw Engine::ContentError(file + ':' + std::to_string(line) + ": " + message);
  }

  /// Splits the next line into words. A word that begins with "#" starts a comment.
  bool NextLine() {
    // A line break at the very end of the text doesn't begin another line. Empty lines return true
    // with no words, so that they are counted too.
    if (text.empty()) return false;
    ++line;
    std::string_view rest = text.substr(0, text.find('\n'));
    // The last line may lack its line break. Then rest.size() + 1 is one more than what is left,
    // and min prevents removing too much.
    text.remove_prefix(std::min(text.size(), rest.size() + 1));
    words.clear();
    while (true) {
      // If only blanks are left, the search returns npos, and min makes `rest` empty. "\r" counts
      // as a blank, so that Windows line ends don't stick to the last word.
      rest.remove_prefix(std::min(rest.find_first_not_of(" \t\r"), rest.size()));
      if (rest.empty() || rest.front() == '#') return true;
      words.push_back(rest.substr(0, rest.find_first_of(" \t\r")));
      rest.remove_prefix(words.back().size());
    }
  }
  /// Returns the word at this index of the line, or an empty one after the last.
  std::string_view WordAt(std::size_t index) const {
    // Thanks to the empty word, a missing number or name fails with a message that says what was
    // expected, instead of reading past the end of `words`.
    return index < words.size() ? words[index] : std::string_view();
  }
  struct Range {
    int min, max;
  };
  int ReadNumber(std::size_t wordIndex, Range allowed) const {
    return ReadNumber(WordAt(wordIndex), allowed);
  }
  int ReadNumber(std::string_view word, Range allowed) const {
    int number = 0;
    const char* endOfWord = word.data() + word.size();
    // from_chars stops at the first character that doesn't belong to the number. For "12a" it
    // reads 12 and stops at the "a", so only the comparison with endOfWord rejects the word.
    const auto [endOfNumber, error] = std::from_chars(word.data(), endOfWord, number);
    const bool isNumber = !word.empty() && error == std::errc() && endOfNumber == endOfWord;
    if (!isNumber || number < allowed.min || number > allowed.max)
      Fail("expected a number from " + std::to_string(allowed.min) + " to " + std::to_string(allowed.max) +
           ", got \"" + std::string(word) + '"');
    return number;
  }

  /// Returns the value of an enumeration that a word names, if `isAllowed` accepts it.
  template <Engine::Named E>
  E ReadName(std::size_t wordIndex, bool (*isAllowed)(E)) const {
    const std::string_view name = WordAt(wordIndex);
    if (const auto value = Engine::NamesOf<E>::Value(name); value && isAllowed(*value)) return *value;
    std::string allowedNames;
    for (E value : Engine::NamesOf<E>::Values())
      if (isAllowed(value))
        allowedNames += (allowedNames.empty() ? "" : ", ") + std::string(Engine::NamesOf<E>::Name(value));
    Fail("expected one of " + allowedNames + ", got \"" + std::string(name) + '"');
  }

  /// Reads a line above the rack. Its first word says what it sets.
  void ReadStatement() {
    const std::string_view keyword = words[0];
    // The order of the lines matters for testseed: it must follow the seeds, as their count limits
    // it. After "seeds 5 7 9" it may be 0 to 2, and without seeds no number is accepted. Further
    // lines with seeds, colors or reward add to the earlier ones, while a second line with shots
    // replaces the first.
    if (keyword == "level")
      ReadGoal();
    else if (keyword == "colors")
      ReadColors();
    else if (keyword == "shots")
      ReadShots();
    else if (keyword == "seeds")
      for (std::size_t i = 1; i < words.size(); ++i)
        level->seeds.push_back(ReadNumber(i, {0, std::numeric_limits<int>::max()}));
    else if (keyword == "testseed")
      level->indexOfTestSeed = ReadNumber(1, {0, static_cast<int>(level->seeds.size()) - 1});
    else if (keyword == "chainProbabilities")
      level->rackData.SetChainProbabilities(ReadChains());
    else if (keyword == "maxChainCounts")
      level->rackData.SetMaxChainCounts(ReadChains());
    else if (keyword == "preview" && words.size() == 2)
      level->previewTexture = words[1];
    else if (keyword == "reward")
      ReadReward();
    else if (keyword == "def")
      ReadDefinition();
    else if (keyword == "rack" && words.size() == 1)
      inRack = true;
    else
      Fail("unknown or malformed entry \"" + std::string(keyword) + '"');
  }

  // In Level_12.level, "level 0" becomes 12, "level 12" is fine, and "level 7" fails. If the
  // file's name has no number, the line's own number stands, and a 0 is then reported by Mistakes.
  void ReadGoal() {
    level->levelId = ReadNumber(1, {0, 1000000});
    const int numberInFileName = NumberInFileName();
    if (level->levelId == 0) level->levelId = numberInFileName;
    if (numberInFileName > 0 && level->levelId != numberInFileName)
      Fail("expected level " + std::to_string(numberInFileName) + ", as in the file's name, got level " +
           std::to_string(level->levelId));
    const std::string_view goal = WordAt(2);
    if (goal != "clear" && goal != "rescue" && goal != "boss")
      Fail("expected clear, rescue or boss, got \"" + std::string(goal) + '"');
    level->gameMode = goal == "clear"    ? GameMode::ClearTopRow
                      : goal == "rescue" ? GameMode::RescueAnimals
                                         : GameMode::BeatTheBoss;
    // This is only a rough limit. Whether the rack allows the goal is checked by Mistakes, when
    // the rack is known.
    level->winConditionAmount = ReadNumber(3, {1, 100});
  }
  /// Returns 12 for "Levels/12.level" and "Levels/Level_12.level", and 0 if there is no number.
  int NumberInFileName() const {
    // Without a slash, rfind returns npos, and adding 1 wraps around to 0, the start of the name.
    // For "Levels/Level_12.level", nameStart is 7, the underscore is at 12, and the number begins
    // at 13.
    const std::size_t nameStart = file.rfind('/') + 1, underscore = file.find('_', nameStart);
    const std::size_t numberStart = underscore == file.npos ? nameStart : underscore + 1;
    int number = 0;
    // Stops at the "." of the extension. If there is no digit, `number` keeps its 0.
    std::from_chars(file.data() + numberStart, file.data() + file.size(), number);
    return number;
  }
  void ReadReward() {
    const auto type = ReadName<ItemType>(1, [](ItemType item) { return item != ItemType::Undefined; });
    // The third word is optional, and is stored as an empty string if it is missing.
    level->rewards.push_back({type, ReadNumber(2, {1, 1000000}), std::string(WordAt(3))});
  }
  void ReadColors() {
    for (std::size_t i = 1; i < words.size(); ++i)
      level->availableBubbleColors.push_back(ReadName<BubbleColor>(i, &BubbleColorExtension::IsColor));
  }
  /// Reads "3=80 4=50": a number for each length of a chain.
  RackData::IntByInt ReadChains() const {
    RackData::IntByInt numbers;
    for (std::size_t i = 1; i < words.size(); ++i) {
      // If there is no "=", min points at the word's last character, which leaves an empty number
      // behind it, so the word is rejected. Otherwise, npos + 1 would wrap around to 0, and "35"
      // would pass as 35=35.
      const std::size_t equalsSign = std::min(words[i].find('='), words[i].size() - 1);
      const int length = ReadNumber(words[i].substr(0, equalsSign), {1, 1000});
      if (!numbers.TryAdd(length, ReadNumber(words[i].substr(equalsSign + 1), {0, 1000000})))
        Fail("duplicate length " + std::to_string(length));
    }
    return numbers;
  }
  /// Reads a line such as "shots 20 next ? ? 2": the number of shots, and the first bubbles.
  void ReadShots() {
    const int size = ReadNumber(1, {1, 100});
    std::vector<BubbleData> bubbles;
    if (words.size() > 2 && words[2] != "next")
      Fail("expected \"next\", got \"" + std::string(words[2]) + '"');
    // The bubbles begin after "next". If fewer than three are given, random colours fill them up
    // to three, so "shots 20" alone begins with three random ones.
    for (std::size_t i = 3; i < words.size(); ++i) bubbles.push_back(ToBubble(words[i]));
    while (bubbles.size() < 3) bubbles.emplace_back(BubbleType::RandomColor);
    level->hopperData = HopperData(size, std::move(bubbles));
  }
  /// Reads a line such as "def W Wheel Wheel r=1". Here, the letter W stands for a bubble of the kind Wheel,
  /// whose component Wheel has r=1.
  void ReadDefinition() {
    if (words.size() < 3 || words[1].size() != 1) Fail("expected a letter and a kind of bubble after def");
    // The kind may be given by its number or by its name. A number is cast without a check, so the
    // test for an empty name below rejects numbers that belong to no kind.
    const bool isNumber = words[2].find_first_not_of("0123456789") == words[2].npos;
    const auto type = isNumber ? std::optional(static_cast<BubbleType>(ReadNumber(2, {0, 1000})))
                               : Engine::NamesOf<BubbleType>::Value(words[2]);
    if (!type || Engine::NamesOf<BubbleType>::Name(*type).empty())
      Fail("unknown kind of bubble \"" + std::string(words[2]) +
           "\"; src/game/gameplay/contracts/bubble_type.h lists all kinds");
    BubbleComponentDataList components;
    // Splits the rest of the line into components, each a name and the values up to the next name.
    // In "def W Wheel Wheel r=1", the name is word 3, and nextName ends at 5, after the last word.
    for (std::size_t nameIndex = 3; nameIndex < words.size();) {
      std::size_t nextName = nameIndex + 1;
      while (nextName < words.size() && !IsComponentName(words[nextName])) ++nextName;
      // Both ends lie in the same line of the text, so this view covers the values together with
      // the blanks between them. It starts with the blank after the name, which separates the
      // class name from the values in ReadComponent.
      const std::string_view values(words[nameIndex].end(), words[nextName - 1].end());
      components.push_back(ReadComponent(words[nameIndex], values));
      nameIndex = nextName;
    }
    if (!definedBubbles.emplace(words[1], BubbleData(*type, std::move(components))).second)
      Fail("duplicate definition of \"" + std::string(words[1]) + '"');
  }
  // The "=" tells a value such as "Color=3" from a name. A value without "=" that begins with a
  // capital letter would start a new component.
  static bool IsComponentName(std::string_view word) {
    return word[0] >= 'A' && word[0] <= 'Z' && word.find('=') == word.npos;
  }
  /// Reads for example "r=1" as the data of the component Wheel, with the reader of the engine's content
  /// files.
  Engine::Asset<BubbleComponentData> ReadComponent(std::string_view name, std::string_view values) const {
    const std::string className = "BubbleComponent" + std::string(name) + "Data";
    const Engine::ClassInfo* info = Engine::FindClass(className);
    if (!info || !info->Is(Engine::ClassOf<BubbleComponentData>()))
      Fail("unknown component \"" + std::string(name) + "\": the class " + className +
           " is missing, or lacks ENGINE_REGISTER");
    // Adds empty lines in front, so that error messages contain the right line number.
    const std::string emptyLines(static_cast<std::size_t>(line - 1), '\n');
    const Engine::Tree tree(file, emptyLines + '+' + className + std::string(values));
    // A copy, so that its values can be changed below.
    Engine::Tree::Line component = tree.Lines()[0];
    // Levels write 1 and 0 for what other content files call yes and no.
    for (auto& [key, value] : component.pairs) {
      // Only fields of the type bool are translated, so a 1 for a number stays a 1. Keys without a
      // field are left as they are.
      const Engine::Field* field = info->FindField(key);
      const bool isBool = field && field->type->kind == Engine::ValueType::Kind::Bool;
      if (isBool && value == "1") value = "yes";
      if (isBool && value == "0") value = "no";
    }
    // The cast is valid because the class was checked above to be a BubbleComponentData.
    return static_cast<BubbleComponentData*>(Engine::Resource::FromLine(component, tree).release());
  }

  /// A bubble is "." for none, "?" for a random colour, the number of a colour, or a letter that "def" has
  /// defined.
  BubbleData ToBubble(std::string_view word) const {
    if (word == ".") return BubbleData();
    if (word == "?") return BubbleData(BubbleType::RandomColor);
    // The digits are the values of the coloured types in BubbleType. They, "." and "?" are tested
    // before the definitions, so "def" can't give them another meaning.
    if (word.size() == 1 && word[0] >= '1' && word[0] <= '6')
      return BubbleData(static_cast<BubbleType>(word[0] - '0'));
    const auto definition = definedBubbles.find(word);
    if (definition == definedBubbles.end()) Fail("unknown bubble \"" + std::string(word) + "\" in the rack");
    return definition->second;
  }
  // Empty lines don't count as rows. The number of fields depends on the row's index, which is the
  // number of rows read before it, so gaps must be written as ".".
  void ReadRow() {
    if (words.empty()) return;
    const int row = static_cast<int>(rows.size());
    const auto fields = static_cast<std::size_t>(HexMath::ColumnsOf(row));
    if (words.size() != fields)
      Fail("expected " + std::to_string(fields) + " fields in row " + std::to_string(row) + ", got " +
           std::to_string(words.size()));
    auto& bubbles = rows.emplace_back();
    for (std::string_view word : words) bubbles.push_back(ToBubble(word));
  }

  void FinishRack() {
    std::vector<BubbleData> content;
    for (auto& row : rows) content.insert(content.end(), row.begin(), row.end());
    content.resize(std::max<std::size_t>(rows.size(), RackData::MinRows) * RackData::MaxColumns);
    level->rackData.SetContent(std::move(content));
  }
  // Must run after FinishRack, since the rules look at the rack's content. All mistakes go into
  // one message, so that they can be corrected together.
  void FailIfUnplayable() {
    const std::vector<std::string> mistakes = level->Mistakes();
    if (mistakes.empty()) return;
    std::string message;
    for (const std::string& mistake : mistakes) message += (message.empty() ? "" : "; ") + mistake;
    line = 1;  // the mistakes belong to no single line
    Fail(message);
  }

  std::string_view text;
  // A reference, so the string must outlive the reader.
  const std::string& file;
  int line = 0;
  std::vector<std::string_view> words;
  std::unique_ptr<LevelData> level = std::make_unique<LevelData>();
  std::map<std::string_view, BubbleData> definedBubbles;
  std::vector<std::vector<BubbleData>> rows;
  bool inRack = false;
};

std::unique_ptr<LevelData> LevelData::Read(std::string_view text, const std::string& file) {
  return LevelReader(text, file).Read();
}

}  // namespace QIV::Gameplay
