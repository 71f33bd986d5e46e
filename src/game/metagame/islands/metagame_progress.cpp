/*
 * Weighs an island's pets, built upgrades and chest with the values in `barData`, and sums them to
 * progress points. The cap applies the same weights to all that the island offers, and the star
 * threshold is derived from that cap.
 */
#include "game/metagame/islands/metagame_progress.h"

#include "engine/base/state.h"
#include "game/player/islands/island_upgrade_service.h"

ENGINE_REGISTER(MetagameBarData, QIV::Metagame::UI::MetagameProgress);

void MetagameBarData::Describe(Engine::Description<MetagameBarData>& d) {
  using Self = MetagameBarData;
  d.Base<Resource>().Fields<&Self::petSlotPointMod, &Self::taskStarPointMod, &Self::islandChestUnlockBonus>();
}

namespace QIV::Metagame::UI {

namespace {
struct CurrentMetagameProgress {
  Engine::Ref<MetagameProgress> instance;
};
}  // namespace

void MetagameProgress::Describe(Engine::Description<MetagameProgress>& d) {
  d.Base<Vexo::SceneBehaviour>().Fields<&MetagameProgress::barData>();
}

MetagameProgress* MetagameProgress::Instance() {
  return Engine::State::Get<CurrentMetagameProgress>().instance.Get();
}
// The object initialized last replaces the one that Instance() returned until then.
void MetagameProgress::Initialize() { Engine::State::Get<CurrentMetagameProgress>().instance = this; }

float MetagameProgress::GetProgressPoints(const IslandData& island) const {
  const bool isChestOpen = IslandUpgradeService::Instance().WasTreasureChestGranted(&island);
  // The chest adds its bonus only once it was granted, whereas the cap includes it from the start.
  return static_cast<float>(island.AssociatedPetIDs().size()) * barData->PetSlotPointMod() +
         static_cast<float>(island.CurrentlyBuiltUpgrades()) * barData->TaskStarPointMod() +
         (isChestOpen ? barData->IslandChestUnlockBonus() : 0);
}

float MetagameProgress::GetProgressPointCap(const IslandData& island) const {
  return static_cast<float>(island.TotalSpawnPoints()) * barData->PetSlotPointMod() +
         static_cast<float>(island.IslandUpgrade().Major.size()) * barData->TaskStarPointMod() +
         barData->IslandChestUnlockBonus();
}

int MetagameProgress::GetStarThreshold(const IslandData& island) const {
  // The cast drops the fraction: a cap of 20 gives 6, so three stars take 18 points. A cap below 3
  // would give 0, which is raised to 1.
  return std::max(1, static_cast<int>(GetProgressPointCap(island) / maxStars));
}

}  // namespace QIV::Metagame::UI
