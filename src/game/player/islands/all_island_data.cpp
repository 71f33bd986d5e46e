/*
 * Describes the record's one field, the island list, for the engine.
 */
#include "game/player/islands/all_island_data.h"

namespace QIV::Backend {

void AllIslandData::Describe(Engine::Description<AllIslandData>& d) {
  d.Base<Resource>().Fields<&AllIslandData::islands>();
}

}  // namespace QIV::Backend
