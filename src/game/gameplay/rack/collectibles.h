// Puts the collectible bubbles of a collection event on the rack.
#pragma once
#include <vector>

namespace QIV::Gameplay {

class CollectibleBubbleSkin;
class IBubble;
class Rack;

/// Replaces up to this many plain bubbles of a new rack, from the eleventh field on, and returns the new
/// ones. The level's seed decides where. Without a skin, the new bubbles look like empty glass.
std::vector<IBubble*> PlaceCollectibles(Rack& rack, int count, const CollectibleBubbleSkin* skin);

}  // namespace QIV::Gameplay
