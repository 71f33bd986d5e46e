// The level session as rack, bubbles, launcher and hopper see it.
#pragma once
#include <optional>

#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"
#include "game/gameplay/contracts/bubble_information.h"
#include "game/gameplay/contracts/game_mode.h"
#include "game/util/fresh.h"

namespace Engine {
class Camera;
}

namespace QIV {
enum class ItemType : std::int32_t;
}

namespace QIV::Gameplay {

class BubbleColorTypeConverter;
class BubbleManager;
class BubbleTemplatesPool;
class Charger;
class ILauncher;
class IRackEvents;

class IGameObjectiveTrackerReadOnly {
 public:
  virtual ~IGameObjectiveTrackerReadOnly() = default;
  virtual std::string_view Progress() = 0;  // "2 / 3"
  /// While progress still flies to the counter, it shows less.
  virtual std::string_view Progress(int shownValue) = 0;
  virtual Vexo::ReadOnlyFresh<QIV::Gameplay::GameMode>& GameMode() const = 0;
  virtual Vexo::ReadOnlyFresh<int>& TargetValue() const = 0;
  virtual Vexo::ReadOnlyFresh<int>& CurrentValue() const = 0;
  virtual bool ObjectiveComplete() const = 0;
};

class IGameObjectiveTracker : public IGameObjectiveTrackerReadOnly {
 public:
  virtual void TopRowClearedValueChanged(int count) = 0;
};

/// The charge bar, as far as a turn has to wait for it.
class ICharger {
 public:
  virtual ~ICharger() = default;
  virtual bool Charged() const = 0;
  virtual bool IsFinishedCharging() const = 0;     // nothing flies to it, and it shows what it holds
  virtual bool WillBeChargedThisTurn() const = 0;  // light is on its way to it
  virtual bool SacrificeWasMade() const = 0;       // and nothing of it has arrived yet
  virtual EventList<>& OnBubbleGotSacrificed() = 0;
  /// Where its light comes from, in the plane of the rack.
  virtual Engine::Vec3 WorldPosition() const = 0;
};

/// Tutorials as play sees them.
class ITutorialsInLevel {
 public:
  virtual ~ITutorialsInLevel() = default;
  virtual bool IsAnimatedStepInProgress() const = 0;  // it shows how to play: no touch counts meanwhile
  virtual bool ContextualStepsAreQueued() const = 0;
  virtual bool ChargeBarIsKnown() const = 0;    // before that, levels have none
  virtual void ExplainFullChargeBar() = 0;      // once: later calls do nothing
  virtual bool SwappingIsHeldBack() const = 0;  // meanwhile
  /// By its number; one that has started before stays as it is.
  virtual void TriggerStep(int step) = 0;
};

/// The in-level screen, as far as a turn and the launcher need it.
class IGameplayUIForLauncher {
 public:
  virtual ~IGameplayUIForLauncher() = default;
  virtual bool InputPositionMatchesSwappingButton(Engine::Vec2 screenPoint) const = 0;
  virtual bool InputInWorldSpacePositionMatchesSwappingButton(Engine::Vec3 worldPoint) const = 0;
  virtual EventList<>& OnSwappingButtonClicked() = 0;
};
class IGameplayUI : public virtual IGameplayUIForLauncher {
 public:
  virtual ICharger* Charger() const = 0;
  virtual bool IsLerpingTheObjective() const = 0;  // something still flies to the goal's counter
};

class IGameplayServiceForBubbles {
 public:
  virtual ~IGameplayServiceForBubbles() = default;
  virtual BubbleColorTypeConverter& ColorTypeConverter() = 0;  // of the running level
  virtual BubbleTemplatesPool& BubblePool() = 0;
  virtual QIV::Gameplay::BubbleManager& BubbleManager() = 0;
  virtual Vexo::Fresh<int>& CurrentTurn() = 0;  // 0 at level start, advanced by the rack
  virtual ILauncher* Launcher() = 0;
  virtual float MinHeightForDroppingBubbles() const = 0;
  virtual void DrainCharger(float percent) = 0;
  virtual ITutorialsInLevel* Tutorials() const = 0;
};

class IScore {
 public:
  virtual ~IScore() = default;
  virtual EventList<int>& OnScoreUpdated() = 0;
  virtual int CurrentScore() const = 0;
};

/// A level in play, and the lists by which its parts tell each other what happens.
class IGameplayService {
 public:
  enum class States { Unitialized, Playing, Won, Lost };
  virtual ~IGameplayService() = default;

  virtual States State() const = 0;
  virtual QIV::Gameplay::GameplayMode GameplayMode() const = 0;
  virtual Vexo::Fresh<int>& CurrentTurn() = 0;
  virtual bool RackIsMoving() const = 0;
  virtual void RestartLevel() = 0;
  /// After a turn: won, lost, or play goes on.
  virtual void CheckLevelEndConditions(bool afterSacrifice) = 0;

  virtual BubbleTemplatesPool& BubblePool() = 0;
  virtual ILauncher* Launcher() = 0;
  virtual IRackEvents* RackEvents() = 0;
  virtual IGameObjectiveTrackerReadOnly& ObjectiveTracker() = 0;
  virtual IScore* Score() const = 0;
  virtual IGameplayUI* UI() const = 0;
  virtual Engine::Camera* GameplayCamera() const = 0;
  virtual ITutorialsInLevel* Tutorials() const = 0;

  // ---- in the order of a level
  virtual EventList<>& OnLevelStarted() = 0;  // before its rack is built
  virtual EventList<>& OnLevelRestarted() = 0;
  virtual EventList<>& OnObjectiveUIClosed() = 0;  // the banner with the goal, at level start
  virtual EventList<>& FirstBubbleShot() = 0;
  virtual EventList<>& OnLevelEndConditionFailed() = 0;       // a turn is over, and play goes on
  virtual EventList<bool>& OnLevelEnded() = 0;                // won
  virtual EventList<bool>& OnLevelEndAnimationStart() = 0;    // won
  virtual EventList<bool>& OnLevelEndCelebrationEnded() = 0;  // won

  // ---- the special bubble of a full charge bar, and power-ups
  virtual EventList<QIV::Gameplay::Charger*>& OnSpecialBubbleIsRequired() = 0;
  virtual EventList<>& OnSpecialBubbleGotUsed() = 0;
  virtual EventList<BubbleInformation>& OnSpecialBubbleGotUsedWithInfo() = 0;  // every shot meanwhile
  virtual EventList<>& OnSpecialBubblePutBack() = 0;
  virtual EventList<ItemType, bool>& OnPowerUpIsRequired() = 0;  // and whether it may be put back
  virtual EventList<ItemType>& OnPetPowerUpIsRequired() = 0;
  virtual EventList<ItemType>& OnPowerUpGotRemoved() = 0;  // used up
  virtual EventList<ItemType>& OnPowerUpPutBack() = 0;
};

/// Bubbles bought when the supply has run out: how many, what then, a power-up on top, and whether at once.
class IDesperateBuyCallback {
 public:
  virtual ~IDesperateBuyCallback() = default;
  virtual EventList<int, Engine::Listener<>, std::optional<ItemType>, bool>& OnSuccessfulDesperateBuy() = 0;
  virtual EventList<>& OnCanceledDesperateBuy() = 0;
};

class ITriggerPreGameBoostAction {
 public:
  virtual ~ITriggerPreGameBoostAction() = default;
  virtual EventList<ItemType, int>& OnPurchasedPreGameBoost() = 0;
  virtual int GrantedInGamePlus(ItemType boost) const = 0;  // what it adds; 0 when nobody offers it
};

class IHopperInformationCallback {
 public:
  virtual ~IHopperInformationCallback() = default;
  virtual EventList<bool>& OnHopperIsEmpty() = 0;
};

}  // namespace QIV::Gameplay
