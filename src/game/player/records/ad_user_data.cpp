/*
 * Lists the stored fields of the ad counters; the reset time is kept as ISO 8601 text, not as a
 * DateTime.
 */
#include "game/player/records/ad_user_data.h"

namespace com::kvib::lib::ads {

void AdUserDataEntryVO::Describe(Engine::Description<AdUserDataEntryVO>& d) {
  using T = AdUserDataEntryVO;
  d.Fields<&T::id, &T::views>();
}

void AdUserDataVO::Describe(Engine::Description<AdUserDataVO>& d) {
  using T = AdUserDataVO;
  d.Fields<&T::nextDataReset, &T::dataEntries>();
}

}  // namespace com::kvib::lib::ads
