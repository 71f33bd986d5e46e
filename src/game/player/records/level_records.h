// Data about levels. The servers send it to the game.
#pragma once
#include "engine/describe/description.h"

namespace com::kvib::qiv::vo::tuning {

struct LevelSeedsVO {
  static void Describe(Engine::Description<LevelSeedsVO>& d);
  int level = 0;  // the level's id
  std::vector<int> seeds{};
};

struct LevelSeedsListVO {
  static void Describe(Engine::Description<LevelSeedsListVO>& d);
  std::vector<LevelSeedsVO> Levels;
};

}  // namespace com::kvib::qiv::vo::tuning

namespace QIV::Backend {

struct TunedHopperData {
  static void Describe(Engine::Description<TunedHopperData>& d);
  int LevelId() const { return l; }
  /// The number of bubbles in the hopper. If this is 0, the level keeps its usual number.
  int Hopper() const { return h; }
  int l = 0, h = 0;
};

struct HardLevelIds {
  static void Describe(Engine::Description<HardLevelIds>& d);
  std::vector<int> LevelIds;
};

}  // namespace QIV::Backend

namespace QIV {
using com::kvib::qiv::vo::tuning::LevelSeedsListVO;
using com::kvib::qiv::vo::tuning::LevelSeedsVO;
}  // namespace QIV
