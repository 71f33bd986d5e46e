#include "game/gameplay/level/all_boss_level_data.h"

namespace com::kvib::qiv::data {

ENGINE_REGISTER(AllBossLevelData);

}  // namespace com::kvib::qiv::data
