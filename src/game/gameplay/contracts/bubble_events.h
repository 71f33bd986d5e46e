// The event lists of a bubble, roughly in the order of its life.
#pragma once
#include "engine/base/math.h"
#include "game/core/listeners/proxy_event_list.h"
#include "game/gameplay/contracts/bubble_data.h"

namespace QIV::Gameplay {

class IBubble;
class IGameplayServiceForBubbles;
class IRackForBubbles;
class RackHexField;

struct RackCollision {
  RackHexField* field;
  Engine::Vec2 flightDirection, relativeVelocity;
};

/// How a bubble moves aside when a shot lands near it.
struct ImpactPush {
  float delay;  // seconds
  RackHexField* field;
  Engine::Vec2 direction;  // the longer it is, the further the bubble moves
};

struct PendingMatch {
  IBubble* bubble = nullptr;
  int clusterID = -1, resolutionStepNumber = -1;
  float delay = 0;  // seconds until it pops
};

/// The event lists of a bubble or a proxy. FollowEventsOf connects a proxy to its bubble.
class BubbleEvents {
 public:
  EventList<>& OnNeedToBeRevealed() { return onNeedToBeRevealed; }
  EventList<>& OnClear() { return onClear; }
  EventList<const BubbleComponentDataList&, IGameplayServiceForBubbles*, IRackForBubbles*>& OnInitialized() {
    return onInitialized;
  }
  EventList<>& OnPlacedOnLauncher() { return onPlacedOnLauncher; }
  EventList<Engine::Vec2 /*direction*/, float /*power*/>& OnLaunched() { return onLaunched; }
  EventList<const RackCollision&>& OnCollisionWithRack() { return onCollisionWithRack; }
  EventList<>& OnBubbleWasPlacedInRackAfterCollision() { return onBubbleWasPlacedInRackAfterCollision; }
  EventList<IBubble*>& OnLerpedToParentHexField() { return onLerpedToParentHexField; }
  EventList<RackHexField*>& OnNotificationAfterBubbleWasPlaced() { return onAfterBubbleWasPlaced; }
  EventList<RackHexField* /*parent*/, RackHexField* /*neighbour*/>&
  OnNotificationAfterBubbleLerpedIntoPlaceInNeighbourHood() {
    return onAfterBubbleLerpedIntoPlaceInNeighbourHood;
  }
  EventList<RackHexField* /*parent*/, RackHexField* /*neighbour*/>&
  OnNotificationAfterBubbleWasPlacedInNeighbourHood() {
    return onAfterBubbleWasPlacedInNeighbourHood;
  }
  EventList<const ImpactPush&>& OnBubbleNeedsImpactAnimation() { return onBubbleNeedsImpactAnimation; }
  EventList<>& OnBubbleNeedsToAbortImpactAnimation() { return onBubbleNeedsToAbortImpactAnimation; }
  OrderedEventList<RackHexField*>& OnResolveBubbleComponents() { return onResolveBubbleComponents; }
  OrderedEventList<const PendingMatch&>& OnPreparingForMatching() { return onPreparingForMatching; }
  OrderedEventList<IBubble*>& OnAboutToBeMatched() { return onAboutToBeMatched; }
  OrderedEventList<IBubble*>& OnMatched() { return onMatched; }
  OrderedEventList<RackHexField*>& OnAboutToBeDestroyed() { return onAboutToBeDestroyed; }
  OrderedEventList<IBubble*>& OnAboutToBeDestroyedWithReference() {
    return onAboutToBeDestroyedWithReference;
  }
  OrderedEventList<>& OnDropped() { return onDropped; }
  EventList<>& OnDroppedOutOfScreen() { return onDroppedOutOfScreen; }
  EventList<IBubble*>& OnDroppedOutOfScreenWithReference() { return onDroppedOutOfScreenWithReference; }
  OrderedEventList<IBubble*>& OnDespawnedWithReference() { return onDespawnedWithReference; }

 protected:
  /// A proxy stands for a big bubble in one of the fields that the bubble covers. Connects the event lists of
  /// this proxy with those of its bubble `actual`. Then each event reaches the listeners of both.
  /// OnNeedToBeRevealed and OnClear stay separate. Pass null to disconnect the lists.
  void FollowEventsOf(BubbleEvents* actual);

  EventList<> onNeedToBeRevealed{1};
  EventList<> onClear{4};
  ProxyEventList<const BubbleComponentDataList&, IGameplayServiceForBubbles*, IRackForBubbles*> onInitialized{
      2};
  ProxyEventList<> onPlacedOnLauncher{4};
  ProxyEventList<Engine::Vec2, float> onLaunched{2};
  ProxyEventList<const RackCollision&> onCollisionWithRack{2};
  ProxyEventList<> onBubbleWasPlacedInRackAfterCollision{4};
  ProxyEventList<IBubble*> onLerpedToParentHexField{2};
  ProxyEventList<RackHexField*> onAfterBubbleWasPlaced{2};
  ProxyEventList<RackHexField*, RackHexField*> onAfterBubbleLerpedIntoPlaceInNeighbourHood{2};
  ProxyEventList<RackHexField*, RackHexField*> onAfterBubbleWasPlacedInNeighbourHood{2};
  ProxyEventList<const ImpactPush&> onBubbleNeedsImpactAnimation{2};
  ProxyEventList<> onBubbleNeedsToAbortImpactAnimation{2};
  OrderedProxyEventList<RackHexField*> onResolveBubbleComponents{1};
  OrderedProxyEventList<const PendingMatch&> onPreparingForMatching{2};
  OrderedProxyEventList<IBubble*> onAboutToBeMatched{2};
  OrderedProxyEventList<IBubble*> onMatched{3};
  OrderedProxyEventList<RackHexField*> onAboutToBeDestroyed{2};
  OrderedProxyEventList<IBubble*> onAboutToBeDestroyedWithReference{3};
  OrderedProxyEventList<> onDropped{4};
  ProxyEventList<> onDroppedOutOfScreen{4};
  ProxyEventList<IBubble*> onDroppedOutOfScreenWithReference{3};
  OrderedProxyEventList<IBubble*> onDespawnedWithReference{2};
};

}  // namespace QIV::Gameplay
