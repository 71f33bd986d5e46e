// Which levels there are, and what an experiment adds to them.
#pragma once
#include "game/gameplay/level/all_boss_level_data.h"
#include "game/gameplay/level/level_data.h"

namespace QIV::Backend {

/// Levels in the order of play: the player's CurrentLevel is an index into them.
///
///     +AllLevelData folder=Levels                    # Levels/1, Levels/2 … until a number is missing
///     +AllLevelData folder=Levels first=1001
///     +AllLevelData levels=[Levels/3 Levels/1]
class AllLevelData : public Engine::Resource {
 public:
  static void Describe(Engine::Description<AllLevelData>& d);

  int Count() const { return static_cast<int>(levels.size()); }
  const Engine::Asset<Gameplay::LevelData>& At(int index) const {
    return levels.at(static_cast<std::size_t>(index));
  }
  /// Null when no level has that id.
  Engine::Asset<Gameplay::LevelData> Find(int levelId) const;

  std::vector<Engine::Asset<Gameplay::LevelData>> levels;

 protected:
  void AfterRead() override;

 private:
  /// The folder from which AfterRead adds the levels that `levels` doesn't list.
  std::string folder;
  int first = 1;  // the number of the folder's first level
};

struct HopperExperimentLevelAdditions {
  static void Describe(Engine::Description<HopperExperimentLevelAdditions>& d);
  int levelID = 0, hopperAddition = 0;
};

/// Extra bubbles for the two groups of the hopper experiment. Negative numbers take bubbles away.
class HopperABData : public Engine::Resource {
 public:
  static void Describe(Engine::Description<HopperABData>& d);
  int experimentAHopperBonusBubbles = 5, experimentBHopperBonusBubbles = -5;
  std::vector<HopperExperimentLevelAdditions> levelExceptions;
};

}  // namespace QIV::Backend
