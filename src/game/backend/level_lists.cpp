/*
 * Describes the fields of the level lists to the engine, and completes a list from its folder once
 * it has been read.
 */
#include "game/backend/level_lists.h"

namespace QIV::Backend {

ENGINE_REGISTER(AllLevelData, HopperABData);

void AllLevelData::Describe(Engine::Description<AllLevelData>& d) {
  d.Base<Resource>().Fields<&AllLevelData::levels, &AllLevelData::folder, &AllLevelData::first>();
}

Engine::Asset<Gameplay::LevelData> AllLevelData::Find(int levelId) const {
  // Skips empty entries. If two levels share an id, the earlier one wins.
  for (const auto& level : levels)
    if (level && level->LevelId() == levelId) return level;
  return {};
}

/// Adds the folder's levels, until a number is missing.
void AllLevelData::AfterRead() {
  if (folder.empty()) return;
  // Listed levels take the place of the folder's first ones: with first=1001 and two listed
  // levels, loading starts at 1003.
  for (int number = first + Count();; ++number) {
    auto level = Engine::Load<Gameplay::LevelData>(folder + '/' + std::to_string(number));
    if (!level) return;
    levels.push_back(std::move(level));
  }
}

void HopperExperimentLevelAdditions::Describe(Engine::Description<HopperExperimentLevelAdditions>& d) {
  d.Fields<&HopperExperimentLevelAdditions::levelID, &HopperExperimentLevelAdditions::hopperAddition>();
}

void HopperABData::Describe(Engine::Description<HopperABData>& d) {
  using H = HopperABData;
  d.Base<Resource>()
      .Fields<&H::experimentAHopperBonusBubbles, &H::experimentBHopperBonusBubbles, &H::levelExceptions>();
}

}  // namespace QIV::Backend
