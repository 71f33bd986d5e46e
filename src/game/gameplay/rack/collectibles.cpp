/*
 * Turns randomly drawn bubbles of the rack into collectible ones. It lists the fields that
 * qualify, draws different ones from that list, and only then changes the rack, so no replacement
 * can influence the draw.
 */
#include "game/gameplay/rack/collectibles.h"

#include <algorithm>

#include "engine/base/random.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/bubbles/components/collectible_bubble.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

namespace {
constexpr std::size_t firstCollectibleField = 10;  // index into Rack::Fields()

/// Returns the fields whose bubble may be replaced with a collectible one.
std::vector<RackHexField*> FindAllValidHexfields(const Rack& rack) {
  std::vector<RackHexField*> validFields;
  for (std::size_t index = firstCollectibleField; index < rack.Fields().size(); ++index)
    if (RackHexField* field = rack.Fields()[index];
        field->CurrentBubble() && BubbleTypeExtension::IsBasicColoredOrRandomType(field->CurrentBubbleType()))
      validFields.push_back(field);
  return validFields;
}

/// Chooses up to `count` different fields at random.
std::vector<RackHexField*> DistributeCollectibleBubbles(const std::vector<RackHexField*>& validFields,
                                                        int count) {
  const int validCount = static_cast<int>(validFields.size());
  std::vector<RackHexField*> chosenFields;
  // The smaller number is the limit, because with 3 valid fields and a `count` of 5, a fourth
  // different field would never turn up.
  while (std::ssize(chosenFields) < std::min(count, validCount)) {
    const int randomIndex = Engine::Random::Gameplay().Int(0, validCount);
    RackHexField* field = validFields[static_cast<std::size_t>(randomIndex)];
    // A field drawn twice is skipped, and the loop draws again.
    if (std::ranges::count(chosenFields, field) == 0) chosenFields.push_back(field);
  }
  return chosenFields;
}
}  // namespace

std::vector<IBubble*> PlaceCollectibles(Rack& rack, int count, const CollectibleBubbleSkin* skin) {
  std::vector<IBubble*> collectibles;
  for (RackHexField* field : DistributeCollectibleBubbles(FindAllValidHexfields(rack), count)) {
    IBubble* bubble = rack.BubblePool().GetBubble(BubbleType::CollectibleBubble, {0, 0, 0}, field).bubble;
    if (skin) bubble->GetBubbleComponent<BubbleComponents::BubbleComponentCollectibleBubble>()->Init(*skin);
    // Must come first: AssignNewBubble returns without effect if the field isn't free.
    field->RemoveCurrentBubble();
    // `Spawned` makes the bubble appear in place, while `Placed` would let it glide and count as a
    // shot.
    rack.AssignNewBubble(field, bubble, SpawningState::Spawned);
    collectibles.push_back(bubble);
  }
  return collectibles;
}

}  // namespace QIV::Gameplay
