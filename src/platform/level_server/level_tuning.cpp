/*
 * Fills the table of seeds and hopper sizes in two passes. The first collects seeds from the level
 * files of all open bundles, and the second lets the lines of one tuning file change these entries
 * or add new ones. The tuning file must come last, because a line without seeds relies on those
 * already in the table. The content check runs the same reading and drops the result, so it
 * reports the mistakes that a real load would.
 */
#include "platform/level_server/level_tuning.h"

#include <algorithm>
#include <sstream>

#include "engine/assets/bundle.h"
#include "engine/scene/content_check.h"
#include "platform/content_line.h"

namespace Platform {

namespace {

constexpr std::string_view tuningPath = "backend/tuning";
constexpr int maxHopperSize = 100;
constexpr std::size_t versionLength = 14;

/// Returns the numbers in the line that begins with `word`.
std::vector<int> NumbersAfter(std::string_view word, std::string_view levelFile) {
  auto wordStart = levelFile.find(word);
  // A match counts only at the start of the text or right after a line break, so "level " inside
  // "next level 5" is skipped.
  const auto isInsideLine = [&] {
    return wordStart != levelFile.npos && wordStart > 0 && levelFile[wordStart - 1] != '\n';
  };
  while (isInsideLine()) wordStart = levelFile.find(word, wordStart + 1);
  if (wordStart == levelFile.npos) return {};
  levelFile.remove_prefix(wordStart + word.size());
  std::istringstream line(std::string(levelFile.substr(0, levelFile.find('\n'))));
  std::vector<int> numbers;
  // Stops at the first word that isn't a number: "seeds 4 7 x 9" gives 4 and 7.
  for (int number = 0; line >> number;) numbers.push_back(number);
  return numbers;
}

void AddSeedsOfLevel(std::string_view levelFile, LevelTuning& tuning) {
  const std::vector<int> levelId = NumbersAfter("level ", levelFile);
  if (levelId.empty()) return;
  // Keeps an entry that already exists, so for a level found in two bundles the earlier bundle
  // wins, as it does for the tuning file.
  tuning.levels.try_emplace(
      levelId[0], LevelTuning::Level{.seeds = NumbersAfter("seeds ", levelFile), .expertSeeds = {}});
}

std::vector<int> ReadSeeds(const ContentLine& line, std::string_view key) {
  std::vector<int> seeds;
  for (const std::string& word : line.Words(key)) {
    const auto seed = WholeNumber(word);
    if (!seed) line.Fail("expected a whole number as seed, got \"" + word + '"');
    seeds.push_back(*seed);
  }
  return seeds;
}

void ReadTuningLine(const ContentLine& line, LevelTuning& tuning) {
  if (line.Head() == "version") {
    tuning.version = line.Name();
    if (tuning.version.size() != versionLength ||
        tuning.version.find_first_not_of("0123456789") != std::string::npos)
      line.Fail("expected a version of 14 digits, got \"" + tuning.version + '"');
    return;
  }
  line.AllowOnlyKeys({"hopper", "seeds", "expertSeeds"});
  // Both a wrong first word and an id that isn't a whole number end up as nullopt, so one message
  // covers them.
  const auto levelId = line.Head() == "level" ? WholeNumber(line.Name()) : std::nullopt;
  if (!levelId) line.Fail("expected \"version\", or \"level\" and its id");
  // Creates the entry if no level file has this id; such a level has only the seeds given here.
  LevelTuning::Level& level = tuning.levels[*levelId];
  level.hopperSize = line.Number("hopper");  // how many bubbles the player may shoot
  if (level.hopperSize > maxHopperSize) line.Fail("hopper must be at most " + std::to_string(maxHopperSize));
  if (line.Find("seeds")) level.seeds = ReadSeeds(line, "seeds");  // else those of the level file stay
  level.expertSeeds = ReadSeeds(line, "expertSeeds");              // level files have none
}

/// Returns whether `file` is the tuning file. If so, throws at its first mistake.
bool CheckTuning(const Engine::BundleEntry& file, const Engine::ContentCheck::Report&) {
  const bool isTuningFile = file.path == tuningPath;
  if (isTuningFile) LevelTuning::FromContent();  // reads it only to find mistakes
  return isTuningFile;
}
const Engine::ContentCheck tuningCheck(&CheckTuning);

}  // namespace

LevelTuning LevelTuning::FromContent() {
  LevelTuning tuning;
  const Engine::BundleEntry* tuningFile = nullptr;
  for (const auto& bundle : Engine::Assets::Bundles()) {
    if (!tuningFile) tuningFile = bundle->Text(tuningPath);  // the first bundle that has the file wins
    for (const Engine::BundleEntry& entry : bundle->File().Entries())
      if (entry.kind == Engine::AssetKind::Text && entry.Extension() == "level")
        AddSeedsOfLevel(entry.Text(), tuning);
  }
  if (tuningFile) {  // overrides the seeds of the level files
    const Engine::Tree tree(std::string(tuningFile->source), std::string(tuningFile->Text()));
    for (const ContentLine& line : ContentLine::AllOf(tree)) ReadTuningLine(line, tuning);
  }
  return tuning;
}

}  // namespace Platform
