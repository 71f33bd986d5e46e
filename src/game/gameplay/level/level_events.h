// Implements the event lists of IGameplayService, for every class that runs a level.
#pragma once
#include "game/gameplay/contracts/i_gameplay_service.h"

namespace QIV::Gameplay {

// Keeps the event lists of a level and hands them out by reference, so that other classes can
// listen without knowing which class runs the level. It calls none of the lists itself. The
// deriving class does that through the protected members, as GameplayService does when a level
// ends. The references point into this object, so they are valid only while it lives.
class LevelEvents : public IGameplayService {
 public:
  EventList<>& OnLevelStarted() override { return onLevelStarted; }
  EventList<>& OnLevelRestarted() override { return onLevelRestarted; }
  EventList<>& OnObjectiveUIClosed() override { return onObjectiveUIClosed; }
  EventList<>& FirstBubbleShot() override { return firstBubbleShot; }
  EventList<>& OnLevelEndConditionFailed() override { return onLevelEndConditionFailed; }
  EventList<bool>& OnLevelEnded() override { return onLevelEnded; }
  EventList<bool>& OnLevelEndAnimationStart() override { return onLevelEndAnimationStart; }
  EventList<bool>& OnLevelEndCelebrationEnded() override { return onLevelEndCelebrationEnded; }
  EventList<QIV::Gameplay::Charger*>& OnSpecialBubbleIsRequired() override {
    return onSpecialBubbleIsRequired;
  }
  EventList<>& OnSpecialBubbleGotUsed() override { return onSpecialBubbleGotUsed; }
  EventList<BubbleInformation>& OnSpecialBubbleGotUsedWithInfo() override {
    return onSpecialBubbleGotUsedWithInfo;
  }
  EventList<>& OnSpecialBubblePutBack() override { return onSpecialBubblePutBack; }
  EventList<PowerUpRequest>& OnPowerUpIsRequired() override { return onPowerUpIsRequired; }
  EventList<ItemType>& OnPetPowerUpIsRequired() override { return onPetPowerUpIsRequired; }
  EventList<ItemType>& OnPowerUpGotRemoved() override { return onPowerUpGotRemoved; }
  EventList<ItemType>& OnPowerUpPutBack() override { return onPowerUpPutBack; }

 protected:
  // Despite its name, onLevelEndConditionFailed doesn't report a loss. GameplayService calls it
  // when the goal isn't reached yet but play can go on.
  EventList<> onLevelStarted{1}, onLevelRestarted{5}, onObjectiveUIClosed{2}, firstBubbleShot{3},
      onLevelEndConditionFailed{1}, onSpecialBubbleGotUsed{5}, onSpecialBubblePutBack{5};
  // The bool is true for a win. GameplayService calls these three in the order in which they stand
  // here, for a lost level too, but Abandon calls none of them.
  EventList<bool> onLevelEnded{5}, onLevelEndAnimationStart{5}, onLevelEndCelebrationEnded{5};
  EventList<QIV::Gameplay::Charger*> onSpecialBubbleIsRequired{5};
  EventList<BubbleInformation> onSpecialBubbleGotUsedWithInfo{2};
  EventList<PowerUpRequest> onPowerUpIsRequired{5};
  EventList<ItemType> onPetPowerUpIsRequired{5}, onPowerUpGotRemoved{5}, onPowerUpPutBack{5};
};

}  // namespace QIV::Gameplay
