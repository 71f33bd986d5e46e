// A level as its file describes it.
#pragma once
#include "engine/assets/asset.h"
#include "engine/render/sprite.h"
#include "game/core/ids/reward.h"
#include "game/gameplay/contracts/game_mode.h"
#include "game/gameplay/contracts/hopper_data.h"
#include "game/gameplay/contracts/level_seed_info.h"
#include "game/gameplay/contracts/rack_data.h"

namespace Engine {
class Bundle;
}

namespace QIV::Gameplay {

/// content/README.md explains the format of the file. If the file gives 0 as the level's number, the number
/// comes from the file's name, such as Level_12.level. Some lines are only for tools: "preview levels/12"
/// names a picture of the level, and "testseed 2" sets the index of the seed that ./dev bot plays.
class LevelData : public Engine::Resource {
 public:
  static std::unique_ptr<Resource> FromBundle(Engine::Bundle& bundle, std::string_view path);
  /// Throws ContentError with the line that it can't read.
  static std::unique_ptr<LevelData> Read(std::string_view text, const std::string& file);

  QIV::Gameplay::GameMode GameMode() const { return gameMode; }
  int LevelId() const { return levelId; }
  /// The level's goal: how many animals to free, bosses to defeat, or fields to clear in the top row.
  int WinConditionAmount() const { return winConditionAmount; }
  const std::vector<BubbleColor>& AvailableBubbleColors() const { return availableBubbleColors; }
  QIV::Gameplay::RackData& RackData() { return rackData; }
  const QIV::Gameplay::RackData& RackData() const { return rackData; }
  QIV::Gameplay::HopperData& HopperData() { return hopperData; }
  const std::vector<int>& Seeds() const { return seeds; }
  int IndexOfTestSeed() const { return indexOfTestSeed; }
  const std::vector<Reward>& Rewards() const { return rewards; }
  void SetRewards(std::vector<Reward> value) { rewards = std::move(value); }
  void SetLevelId(int id) { levelId = id; }
  /// Returns null if the level names no picture.
  Engine::Asset<Engine::Sprite> PreviewTexture() const;

  int GetSeed();
  void SetSeeds(int id, std::vector<int> values) {
    levelId = id;
    seeds = std::move(values);
  }
  bool SetSeeds(int id, const std::vector<std::string>& texts);
  void SetActiveSeed(int seed) { activeSeed = seed; }
  QIV::Gameplay::LevelSeedInfo LevelSeedInfo() const { return {levelId, activeSeedIndex, activeSeed}; }

  /// Returns a message for each rule that the level breaks.
  std::vector<std::string> Mistakes() const;

 private:
  friend class LevelReader;
  QIV::Gameplay::GameMode gameMode = QIV::Gameplay::GameMode::ClearTopRow;
  int levelId = 0, winConditionAmount = 0;
  QIV::Gameplay::RackData rackData;
  QIV::Gameplay::HopperData hopperData;
  std::vector<BubbleColor> availableBubbleColors;
  std::vector<int> seeds;
  std::vector<Reward> rewards;
  std::string previewTexture;  // its path
  int indexOfTestSeed = -1;    // none
  int activeSeed = 0, activeSeedIndex = -1;
};

}  // namespace QIV::Gameplay
