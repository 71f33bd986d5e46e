// The islands, in the order in which players reach them.
#pragma once
#include <vector>

#include "game/player/islands/island_data.h"

namespace QIV::Backend {

class AllIslandData : public Engine::Resource {
 public:
  static void Describe(Engine::Description<AllIslandData>& d);
  /// Saved progress refers to indices in this list, so new islands must be added at its end.
  std::vector<Engine::Asset<Metagame::IslandData>> islands;
};

}  // namespace QIV::Backend
