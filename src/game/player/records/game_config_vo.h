/*
 * Holds one setting, a minimum level that stays 12 unless the data changes it.
 */
#pragma once
#include "engine/describe/description.h"

namespace com::kvib::qiv::vo {

struct GameConfigVO {
  static void Describe(Engine::Description<GameConfigVO>& d) { d.Fields<&GameConfigVO::WhatsNewMinLevel>(); }
  int WhatsNewMinLevel = 12;
};

}  // namespace com::kvib::qiv::vo
