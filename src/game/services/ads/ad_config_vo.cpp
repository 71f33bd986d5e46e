/*
 * Registers the members of the ad settings and of their nested entries with the engine's
 * description.
 */
#include "game/services/ads/ad_config_vo.h"

namespace com::kvib::lib::ads {

void AdConfigEntryVO::Describe(Engine::Description<AdConfigEntryVO>& d) {
  using E = AdConfigEntryVO;
  // A member added to the struct stays unknown to the description until it is listed here.
  d.Fields<&E::id, &E::dailyLimit, &E::rewardItemType, &E::rewardAmount, &E::notifyAfterSeconds,
           &E::priority>();
}

void AdConfigVO::Describe(Engine::Description<AdConfigVO>& d) {
  using C = AdConfigVO;
  d.Fields<&C::disabled, &C::minAdViewDuration, &C::dataResetTime, &C::configEntries>();
}

}  // namespace com::kvib::lib::ads
