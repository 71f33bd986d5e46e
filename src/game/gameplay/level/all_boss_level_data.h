// The boss levels, each with its number in the main list of levels.
#pragma once
#include "game/gameplay/level/level_data.h"

namespace com::kvib::qiv::data {

struct BossLevelInfoVO {
  static void Describe(Engine::Description<BossLevelInfoVO>& d);
  Engine::Asset<QIV::Gameplay::LevelData> BossLevelFile;
  int ShowAtLevel = -1;  // counted from 1
};

class AllBossLevelData : public Engine::Resource {
 public:
  static void Describe(Engine::Description<AllBossLevelData>& d);
  std::vector<BossLevelInfoVO> BossLevelList;
};

}  // namespace com::kvib::qiv::data

namespace QIV {
using com::kvib::qiv::data::AllBossLevelData;
}
