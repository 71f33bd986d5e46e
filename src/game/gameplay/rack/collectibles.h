// Puts the collectible bubbles of a collection event on the rack.
#pragma once
#include <vector>

namespace QIV::Gameplay {

class CollectibleBubbleSkin;
class IBubble;
class Rack;

/// Replaces up to `count` plain bubbles with collectible bubbles, and returns the new bubbles. Chooses random
/// fields, but none of the first ten. Without a skin, collectible bubbles look like empty glass.
std::vector<IBubble*> PlaceCollectibles(Rack& rack, int count, const CollectibleBubbleSkin* skin);

}  // namespace QIV::Gameplay
