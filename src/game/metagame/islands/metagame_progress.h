// An island's progress in points, which its bar and its three stars show.
#pragma once
#include "game/core/scene_behaviour.h"
#include "game/player/islands/island_data.h"

/// The points for each pet, each upgrade and the chest: content/game/Configurations/MetagameBarData.tree.
class MetagameBarData : public Engine::Resource {
 public:
  static void Describe(Engine::Description<MetagameBarData>& d);
  float PetSlotPointMod() const { return petSlotPointMod; }
  float TaskStarPointMod() const { return taskStarPointMod; }
  float IslandChestUnlockBonus() const { return islandChestUnlockBonus; }

 private:
  float petSlotPointMod = 0, taskStarPointMod = 0, islandChestUnlockBonus = 0;
};

namespace QIV::Metagame::UI {

/// Belongs on the island screen's progress bar.
class MetagameProgress : public Vexo::SceneBehaviour {
 public:
  static constexpr int maxStars = 3;
  static void Describe(Engine::Description<MetagameProgress>& d);
  /// Null before the first Initialize.
  static MetagameProgress* Instance();
  void Initialize();

  /// Includes minor upgrades. GetProgressPointCap doesn't, so the points can exceed it.
  float GetProgressPoints(const IslandData& island) const;
  float GetProgressPointCap(const IslandData& island) const;
  /// The points needed for each star; at least 1.
  int GetStarThreshold(const IslandData& island) const;

 private:
  Engine::Asset<MetagameBarData> barData;
};

}  // namespace QIV::Metagame::UI
