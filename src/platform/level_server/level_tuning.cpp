#include "platform/level_server/level_tuning.h"

#include <algorithm>
#include <sstream>

#include "engine/assets/bundle.h"
#include "engine/scene/content_check.h"
#include "platform/content_line.h"

namespace Platform {

namespace {

constexpr std::string_view tuningPath = "backend/tuning";
constexpr int largestHopper = 100;
constexpr std::size_t versionLength = 14;

/// Returns the numbers in the line that begins with `word`.
std::vector<int> NumbersAfter(std::string_view word, std::string_view level) {
  auto place = level.find(word);
  while (place != level.npos && place > 0 && level[place - 1] != '\n') place = level.find(word, place + 1);
  if (place == level.npos) return {};
  level.remove_prefix(place + word.size());
  std::istringstream line(std::string(level.substr(0, level.find('\n'))));
  std::vector<int> numbers;
  for (int number = 0; line >> number;) numbers.push_back(number);
  return numbers;
}

std::vector<int> SeedsOf(const ContentLine& line, std::string_view key) {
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
  line.AllowOnly({"hopper", "seeds", "expertSeeds"});
  const auto id = line.Head() == "level" ? WholeNumber(line.Name()) : std::nullopt;
  if (!id) line.Fail("expected \"version\", or \"level\" and its id");
  LevelTuning::Level& level = tuning.levels[*id];
  level.hopper = line.Count("hopper");
  if (level.hopper > largestHopper) line.Fail("hopper must be at most " + std::to_string(largestHopper));
  if (line.Find("seeds")) level.seeds = SeedsOf(line, "seeds");
  level.expertSeeds = SeedsOf(line, "expertSeeds");
}

bool CheckTuning(const Engine::BundleEntry& file, const Engine::ContentCheck::Tell&) {
  if (file.path == tuningPath) LevelTuning::FromContent();
  return file.path == tuningPath;
}
const Engine::ContentCheck tuningCheck(&CheckTuning);

}  // namespace

LevelTuning LevelTuning::FromContent() {
  LevelTuning tuning;
  const Engine::BundleEntry* file = nullptr;
  for (const auto& bundle : Engine::Assets::Bundles()) {
    if (!file) file = bundle->Text(tuningPath);
    for (const Engine::BundleEntry& entry : bundle->File().Entries()) {
      if (entry.kind != Engine::AssetKind::Text || entry.Extension() != "level") continue;
      if (const auto id = NumbersAfter("level ", entry.Text()); !id.empty())
        tuning.levels.try_emplace(id[0],
                                  Level{.seeds = NumbersAfter("seeds ", entry.Text()), .expertSeeds = {}});
    }
  }
  if (file) {
    const Engine::Tree tree(std::string(file->source), std::string(file->Text()));
    for (const ContentLine& line : ContentLine::AllOf(tree)) ReadTuningLine(line, tuning);
  }
  return tuning;
}

}  // namespace Platform
