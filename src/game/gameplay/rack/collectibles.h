// Collectible bubbles of a collection event, in place of plain ones.
#pragma once
#include <vector>

namespace QIV::Gameplay {

class CollectibleBubbleSkin;
class IBubble;
class Rack;

/// For a rack that has just been built: replaces so many plain bubbles, or all if it has fewer, and gives the
/// new ones. The level's seed decides where. Without a skin they are empty glass.
std::vector<IBubble*> PlaceCollectibles(Rack& rack, int count, const CollectibleBubbleSkin* skin);

}  // namespace QIV::Gameplay
