/*
 * Lists the members through which the engine fills the level records from the servers' data;
 * nothing is checked or converted after reading, so the members hold the values as they were sent.
 */
#include "game/player/records/level_records.h"

namespace com::kvib::qiv::vo::tuning {

void LevelSeedsVO::Describe(Engine::Description<LevelSeedsVO>& d) {
  using T = LevelSeedsVO;
  d.Fields<&T::level, &T::seeds>();
}

void LevelSeedsListVO::Describe(Engine::Description<LevelSeedsListVO>& d) {
  d.Fields<&LevelSeedsListVO::Levels>();
}

}  // namespace com::kvib::qiv::vo::tuning

namespace QIV::Backend {

void TunedHopperData::Describe(Engine::Description<TunedHopperData>& d) {
  using T = TunedHopperData;
  d.Fields<&T::l, &T::h>();
}

void HardLevelIds::Describe(Engine::Description<HardLevelIds>& d) { d.Fields<&HardLevelIds::LevelIds>(); }

}  // namespace QIV::Backend
