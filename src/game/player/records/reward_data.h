// The game's fixed rewards.
#pragma once
#include "engine/assets/asset.h"
#include "game/core/ids/reward.h"

namespace QIV {

class RewardData : public Engine::Resource {
 public:
  static void Describe(Engine::Description<RewardData>& d);

  const std::vector<Reward>& FacebookLinkReward() const { return facebookLinkReward; }
  /// For a won level that has no rewards of its own.
  const std::vector<Reward>& DefaultLevelReward() const { return defaultLevelReward; }
  /// The catalog item that the tutorial grants.
  const std::string& FTUERewardItemId() const { return ftueRewardItemId; }
  /// A win pays BonusCoinsPerPointStep coins for every BonusCoinsPointStep points of the level's score.
  int BonusCoinsPerPointStep() const { return bonusCoinsPerPointStep; }
  int BonusCoinsPointStep() const { return bonusCoinsPointStep; }

 private:
  std::vector<Reward> facebookLinkReward, defaultLevelReward;
  std::string ftueRewardItemId;
  int bonusCoinsPerPointStep = 5, bonusCoinsPointStep = 2000;
};

}  // namespace QIV
