/*
 * Lists the fields of the update data, in which Android and iOS each have their own version, flag
 * and link.
 */
#include "game/player/records/force_update_data.h"

namespace QIV::Backend {

void OSUpdateData::Describe(Engine::Description<OSUpdateData>& d) {
  using T = OSUpdateData;
  d.Fields<&T::version, &T::force, &T::link>();
}

void ForceUpdateData::Describe(Engine::Description<ForceUpdateData>& d) {
  using T = ForceUpdateData;
  d.Fields<&T::androidData, &T::iosData>();
}

}  // namespace QIV::Backend
