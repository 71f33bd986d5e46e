/*
 * Connects a proxy's event lists to those of its bubble, one by one, or disconnects them all when
 * given null. One generic lambda handles plain and ordered lists alike.
 */
#include "game/gameplay/contracts/bubble_events.h"

namespace QIV::Gameplay {

void BubbleEvents::FollowEventsOf(BubbleEvents* actual) {
  // The same member pointer selects the list in `this` and in `actual`, so two different events
  // can't be joined by mistake.
  const auto follow = [this, actual](auto list) {
    (this->*list).AssignActualEventList(actual ? &(actual->*list) : nullptr);
  };
  // A proxy list that is added to the class needs a line here too, or it stays unconnected.
  follow(&BubbleEvents::onInitialized);
  follow(&BubbleEvents::onPlacedOnLauncher);
  follow(&BubbleEvents::onLaunched);
  follow(&BubbleEvents::onCollisionWithRack);
  follow(&BubbleEvents::onBubbleWasPlacedInRackAfterCollision);
  follow(&BubbleEvents::onLerpedToParentHexField);
  follow(&BubbleEvents::onAfterBubbleWasPlaced);
  follow(&BubbleEvents::onAfterBubbleLerpedIntoPlaceInNeighbourHood);
  follow(&BubbleEvents::onAfterBubbleWasPlacedInNeighbourHood);
  follow(&BubbleEvents::onBubbleNeedsImpactAnimation);
  follow(&BubbleEvents::onBubbleNeedsToAbortImpactAnimation);
  follow(&BubbleEvents::onResolveBubbleComponents);
  follow(&BubbleEvents::onPreparingForMatching);
  follow(&BubbleEvents::onAboutToBeMatched);
  follow(&BubbleEvents::onMatched);
  follow(&BubbleEvents::onAboutToBeDestroyed);
  follow(&BubbleEvents::onAboutToBeDestroyedWithReference);
  follow(&BubbleEvents::onDropped);
  follow(&BubbleEvents::onDroppedOutOfScreen);
  follow(&BubbleEvents::onDroppedOutOfScreenWithReference);
  follow(&BubbleEvents::onDespawnedWithReference);
}

}  // namespace QIV::Gameplay
