#include "game/gameplay/rack/collectibles.h"

#include <algorithm>

#include "engine/base/random.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/bubbles/components/collectible_bubble.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

namespace {
constexpr std::size_t firstCollectibleField = 10;  // index into Rack::Fields()

std::vector<RackHexField*> FindAllValidHexfields(const Rack& rack) {
  std::vector<RackHexField*> valid;
  for (std::size_t index = firstCollectibleField; index < rack.Fields().size(); ++index)
    if (RackHexField* field = rack.Fields()[index];
        field->CurrentBubble() && BubbleTypeExtension::IsBasicColoredOrRandomType(field->CurrentBubbleType()))
      valid.push_back(field);
  return valid;
}

std::vector<RackHexField*> DistributeCollectibleBubbles(const std::vector<RackHexField*>& valid, int count) {
  const int fields = static_cast<int>(valid.size());
  std::vector<RackHexField*> chosen;
  while (std::ssize(chosen) < std::min(count, fields)) {
    RackHexField* drawn = valid[static_cast<std::size_t>(Engine::Random::Rules().Int(0, fields))];
    if (std::ranges::count(chosen, drawn) == 0) chosen.push_back(drawn);
  }
  return chosen;
}
}  // namespace

std::vector<IBubble*> PlaceCollectibles(Rack& rack, int count, const CollectibleBubbleSkin* skin) {
  std::vector<IBubble*> placed;
  for (RackHexField* field : DistributeCollectibleBubbles(FindAllValidHexfields(rack), count)) {
    IBubble* bubble = rack.BubblePool().GetBubble(BubbleType::CollectibleBubble, {0, 0, 0}, field).bubble;
    if (skin) bubble->GetBubbleComponent<BubbleComponents::BubbleComponentCollectibleBubble>()->Init(*skin);
    field->RemoveCurrentBubble();
    rack.AssignNewBubble(field, bubble, SpawningState::Spawned);
    placed.push_back(bubble);
  }
  return placed;
}

}  // namespace QIV::Gameplay
