// The islands, in the order in which players reach them.
#pragma once
#include <vector>

#include "game/player/islands/island_data.h"

namespace QIV::Backend {

class AllIslandData : public Engine::Resource {
 public:
  static void Describe(Engine::Description<AllIslandData>& d);
  /// Saved progress goes by the place in this list: new islands go to its end.
  std::vector<Engine::Asset<Metagame::IslandData>> islands;
};

}  // namespace QIV::Backend
