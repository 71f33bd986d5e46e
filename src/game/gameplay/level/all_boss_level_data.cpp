/*
 * Tells the engine the fields of the boss level list and of its entries, and registers the list as
 * a resource type.
 */
#include "game/gameplay/level/all_boss_level_data.h"

namespace com::kvib::qiv::data {

void BossLevelInfoVO::Describe(Engine::Description<BossLevelInfoVO>& d) {
  d.Fields<&BossLevelInfoVO::BossLevelFile, &BossLevelInfoVO::ShowAtLevel>();
}

void AllBossLevelData::Describe(Engine::Description<AllBossLevelData>& d) {
  d.Base<Resource>().Fields<&AllBossLevelData::BossLevelList>();
}

ENGINE_REGISTER(AllBossLevelData);

}  // namespace com::kvib::qiv::data
