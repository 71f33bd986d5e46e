// The interface through which the rack, the launcher, powers and screens use the running level.
#pragma once
#include <vector>

#include "game/core/listeners/event_list.h"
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

class BubbleTemplatesPool;
class Charger;
class IGameObjectiveTrackerReadOnly;
class IGameplayUI;
class ILauncher;
class IRackEvents;
class IScore;
class ITutorialsInLevel;

struct PowerUpRequest {
  ItemType type;
  bool canBePutBack = false;
  bool buttonWasTapped = false;  // the player has just tapped the power-up's button
};

/// The level that is being played. To hear of events in the level, add listeners to its EventLists.
class IGameplayService {
 public:
  enum class States { Unitialized, Playing, Won, Lost };
  virtual ~IGameplayService() = default;

  virtual States State() const = 0;
  virtual QIV::Gameplay::GameplayMode GameplayMode() const = 0;
  virtual int DailyChallengeLevelIndex() const = 0;
  virtual Vexo::Fresh<int>& CurrentTurn() = 0;
  virtual bool RackIsMoving() const = 0;
  /// Called after a turn: decides whether the level is won, out of bubbles, or goes on.
  virtual void CheckLevelEndConditions(bool afterSacrifice) = 0;

  virtual void RestartLevel() = 0;
  /// Ends the level as lost, but doesn't report this to the ILevelHost. The level stays on the screen.
  virtual void Abandon() = 0;
  /// Hides and clears the level without a return to the metagame.
  virtual void ResetVisualsAndClear(bool closeGameplayUI) = 0;
  virtual void BoostAditionalBubbles(int amount) = 0;
  /// The boosts used in this level. Code that consumes a boost must add it to this list.
  virtual std::vector<ItemType>& PreGameBoostersUses() = 0;
  /// Which of the special powers a full charge bar gives; kept in the settings.
  virtual int SpecialPowerIndex() const = 0;
  virtual void SwitchSpecialPower(int specialPowerIndex) = 0;

  // ---- cheats
  virtual void CheatDesperateBuy() = 0;  // opens the continue offer immediately
  virtual void InstantWin() = 0;
  virtual void InstantLose() = 0;

  virtual BubbleTemplatesPool& BubblePool() = 0;
  virtual ILauncher* Launcher() = 0;
  virtual IRackEvents* RackEvents() = 0;
  virtual IGameObjectiveTrackerReadOnly& ObjectiveTracker() = 0;
  virtual IScore* Score() const = 0;
  virtual IGameplayUI* UI() const = 0;
  virtual Engine::Camera* GameplayCamera() const = 0;
  virtual ITutorialsInLevel* Tutorials() const = 0;  // null without tutorials

  // ---- events, in the order in which they happen in a level
  virtual EventList<>& OnLevelStarted() = 0;  // called before the rack is built
  virtual EventList<>& OnLevelRestarted() = 0;
  virtual EventList<>& OnObjectiveUIClosed() = 0;
  virtual EventList<>& FirstBubbleShot() = 0;
  virtual EventList<>& OnLevelEndConditionFailed() = 0;  // called after a turn if play goes on
  virtual EventList<bool /*won*/>& OnLevelEnded() = 0;
  virtual EventList<bool /*won*/>& OnLevelEndAnimationStart() = 0;
  virtual EventList<bool /*won*/>& OnLevelEndCelebrationEnded() = 0;

  // ---- the special bubble of a full charge bar, and power-ups
  virtual EventList<QIV::Gameplay::Charger*>& OnSpecialBubbleIsRequired() = 0;
  virtual EventList<>& OnSpecialBubbleGotUsed() = 0;
  /// Called for every shot after the level's first special bubble has been loaded. So the shot may also be a
  /// plain bubble.
  virtual EventList<BubbleInformation>& OnSpecialBubbleGotUsedWithInfo() = 0;
  virtual EventList<>& OnSpecialBubblePutBack() = 0;
  virtual EventList<PowerUpRequest>& OnPowerUpIsRequired() = 0;
  virtual EventList<ItemType>& OnPetPowerUpIsRequired() = 0;
  virtual EventList<ItemType>& OnPowerUpGotRemoved() = 0;  // called when it is used up
  virtual EventList<ItemType>& OnPowerUpPutBack() = 0;
};

}  // namespace QIV::Gameplay
