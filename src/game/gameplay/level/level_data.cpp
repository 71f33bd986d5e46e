#include "game/gameplay/level/level_data.h"

#include <charconv>

#include "engine/assets/bundle.h"
#include "game/util/random_extension.h"

namespace QIV::Gameplay {

std::unique_ptr<Engine::Resource> LevelData::FromBundle(Engine::Bundle& bundle, std::string_view path) {
  const Engine::BundleEntry* entry = bundle.Text(path, "level");
  return entry ? Read(entry->Text(), std::string(entry->source)) : nullptr;
}

Engine::Asset<Engine::Sprite> LevelData::PreviewTexture() const {
  return previewTexture.empty() ? nullptr : Engine::Load<Engine::Sprite>(previewTexture);
}

/// Reads the seeds from decimal texts. If one isn't a number, returns false and changes nothing.
bool LevelData::SetSeeds(int id, const std::vector<std::string>& texts) {
  std::vector<int> values;
  for (const std::string& text : texts) {
    const char* end = text.data() + text.size();
    int& value = values.emplace_back();
    const auto [endOfNumber, error] = std::from_chars(text.data(), end, value);
    if (error != std::errc() || endOfNumber != end) return false;
  }
  SetSeeds(id, std::move(values));
  return true;
}

/// Picks one of the level's seeds at random, or makes one from the clock if there are none. Remembers the
/// index of the picked seed for LevelSeedInfo.
int LevelData::GetSeed() {
  activeSeedIndex = -1;
  if (seeds.empty()) return Vexo::Seed::GetRandomSeed();
  activeSeedIndex = Engine::Random::Gameplay().Int(0, static_cast<int>(seeds.size()));
  return seeds[static_cast<std::size_t>(activeSeedIndex)];
}

}  // namespace QIV::Gameplay
