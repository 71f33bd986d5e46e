#include "game/gameplay/level/level_data.h"

#include "engine/assets/bundle.h"
#include "game/util/random_extension.h"

namespace QIV::Gameplay {

std::unique_ptr<Engine::Resource> LevelData::FromBundle(Engine::Bundle& bundle, std::string_view path) {
  const Engine::BundleEntry* entry = bundle.Text(path, "level");
  return entry ? Read(entry->Text(), std::string(entry->source)) : nullptr;
}

int LevelData::GetSeed() {
  activeSeedIndex = -1;
  if (seeds.empty()) return Vexo::Seed::GetRandomSeed();
  activeSeedIndex = Engine::Random::Rules().Int(0, static_cast<int>(seeds.size()));
  return seeds[static_cast<std::size_t>(activeSeedIndex)];
}

}  // namespace QIV::Gameplay
