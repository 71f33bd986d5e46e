/*
 * Registers RewardData with the engine and adds its private members to the description of its
 * base, Resource.
 */
#include "game/player/records/reward_data.h"

namespace QIV {

ENGINE_REGISTER(RewardData);

void RewardData::Describe(Engine::Description<RewardData>& d) {
  using T = RewardData;
  d.Base<Resource>()
      .Fields<&T::facebookLinkReward, &T::defaultLevelReward, &T::ftueRewardItemId,
              &T::bonusCoinsPerPointStep, &T::bonusCoinsPointStep>();
}

}  // namespace QIV
