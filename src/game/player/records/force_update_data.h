// Title data that makes players of older versions update the game.
#pragma once
#include "engine/describe/description.h"

namespace QIV::Backend {

struct OSUpdateData {
  static void Describe(Engine::Description<OSUpdateData>& d);
  int version = 0;
  bool force = false;
  std::string link;  // to the store
};

struct ForceUpdateData {
  static void Describe(Engine::Description<ForceUpdateData>& d);
  OSUpdateData androidData, iosData;
};

}  // namespace QIV::Backend
