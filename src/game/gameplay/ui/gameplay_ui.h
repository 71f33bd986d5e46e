// The HUD above and below the rack: score, objective, charge bar, and the buttons.
#pragma once
#include "engine/ui/control.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/i_game_service.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/contracts/i_gameplay_ui.h"
#include "game/gameplay/contracts/level_seed_info.h"
#include "game/gameplay/powers/charger.h"
#include "game/gameplay/ui/game_mode_configuration.h"
#include "game/ui/ui_container.h"
#include "game/util/string_builder.h"

namespace QIV::Gameplay::UI {

/// When the player gets closer to the objective, an effect flies from the rack to the counter, which changes
/// when the effect arrives. All levels share one GameplayUI.
class GameplayUI : public QIV::UI::UIContainer, public IGameplayUI {
 public:
  enum class GameplayUIState {
    Uninitialized,
    InitializedAndWaitingForRack,  // the counter shows all changes immediately
    RackInitialized,
    LevelEnded,
    Closed
  };
  enum class CheatMenu { Level, Progress };
  static void Describe(Engine::Description<GameplayUI>& d);

  // Requests for screens that a level doesn't know: its host opens them.
  EventList<> OnSettingsWanted{1};
  EventList<> OnQuitWanted{1};
  EventList<CheatMenu> OnCheatsWanted{1};

  using UIContainer::Show;
  void Show(IGameService& game, IRackEvents& rackEvents);
  /// Lets the counter show this level's objective. To be called after Show or Restart.
  void ShowObjectiveOf(const RackData& rack);
  /// Resets the HUD for a restarted level, without closing it.
  void Restart();
  /// Called when the objective banner closes at the start of a level: shows the charge bar and the swap
  /// button.
  void RackFinishedScrolling();
  /// Shows or hides the HUD. It is hidden during a celebration and after a lost level.
  void SetGameplayUIActive(bool active);
  void FadeOutTopBar(bool fadeOut);
  /// Called by the settings button. The settings let the player quit the level.
  void QuitGameplay();
  void OpenCheatMenu() { RequestCheatMenu(CheatMenu::Level); }
  void OpenProgressCheatMenu() { RequestCheatMenu(CheatMenu::Progress); }
  /// Stores the information that the cheat menu shows.
  void Inject(const QIV::Gameplay::LevelSeedInfo& info) { levelSeedInfo = info; }
  const QIV::Gameplay::LevelSeedInfo& LevelSeedInfo() const { return levelSeedInfo; }

  // ---- IGameplayUI
  QIV::Gameplay::Charger* Charger() const override { return charger.Get(); }
  bool IsLerpingTheObjective() const override {
    return lerpersInTransition + lerpersWaitingForTransition > 0;
  }
  bool InputPositionMatchesSwappingButton(Engine::Vec2 screenPoint) const override;
  bool InputInWorldSpacePositionMatchesSwappingButton(Engine::Vec3 worldPoint) const override;
  EventList<>& OnSwappingButtonClicked() override { return onSwappingButtonClicked; }

  void BackButtonPressed() override;
  bool IsHomeScreen() const override { return true; }

 protected:
  void Closed() override;

 private:
  void InitializeOnce();
  void AddListeners(IGameplayService& level);
  /// The rack's event for progress towards this level's objective.
  EventList<Engine::SceneObject*>& ObjectiveEvent() const;
  /// Lets ObjectiveItemTaken be called when the player gets closer to the level's objective.
  void ListenToProgress();
  void StopListeningToProgress();
  void CurrentObjectiveValueChanged(int value);
  void TargetValueChanged(int) { DrawObjective(); }
  void DrawObjective();
  void DrawScore(int score);
  void RackIsInitialized() { currentGameplayUIState = GameplayUIState::RackInitialized; }
  void LevelEnded(bool won);
  void AimStarted(Engine::Vec2) { FadeOutTopBar(true); }
  void AimCancelled(Engine::Vec2) { FadeOutTopBar(false); }
  void Launched() { FadeOutTopBar(false); }

  void ObjectiveItemTaken(Engine::SceneObject* takenObject);
  Engine::Routine FlyToCounter(Engine::Vec3 from, GameMode mode, BubbleType type);
  void StartFlight(Vexo::PoolSystem::ScenePoolItem& effect);
  void FlightArrived(Engine::SceneObject* effect, Engine::Tracked* pooledEffect,
                     Engine::Tracked* pooledMovement);
  void EndFlights();
  /// To be called when no effect flies to the counter.
  void ResetFlightCounts() { lerpersInTransition = lerpersWaitingForTransition = 0; }
  void RequestCheatMenu(CheatMenu menu);

  // ---- set up by content
  Engine::Ref<QIV::Gameplay::Charger> charger;
  Engine::Ref<Engine::Text> score, winConditionCounter;
  Engine::Ref<Engine::Image> scoreImage;
  Engine::Asset<GameModeConfiguration> gameModeConfiguration;
  Engine::Ref<Engine::Animator> winConditionCounterAnimator, animator, topBarAnimator;
  Engine::Ref<Engine::Button> swappingButton;
  Vexo::SwarmLerperAnimationSettings objectiveLerperSettings;
  Engine::Ref<SwarmLerperAnimationPool> objectiveLerperPool;
  Vexo::GCFree::Dictionary<GameMode, Engine::Ref<ParticlePool>> objectiveLerperParticlePools;
  float delayForNonAnimalObjectivesToBeInvisibleBeforeLerping = 0.5f;  // seconds
  float delayForAnimalObjectivesToBeInvisibleBeforeLerping = 1;
  float delayForAnimalsToBeVisibleBeforeLerping = 1;
  Engine::Ref<Engine::SceneObject> topBar, bottomBar;

  Engine::Ref<IGameService> gameService;
  Engine::Ref<IRackEvents> rackEvents;
  Engine::Ref<EventList<Engine::SceneObject*>> objectiveEvent;  // the rack's event for this level's objective
  GameplayUIState currentGameplayUIState = GameplayUIState::Uninitialized;
  QIV::Gameplay::LevelSeedInfo levelSeedInfo;
  EventList<> onSwappingButtonClicked{1};
  Vexo::GCFree::Strings::StringBuilder scoreBuilder{16};
  int currentObjectiveValueToBeDisplayed = 0;  // each effect adds its progress when it arrives
  int lerpersInTransition = 0, lerpersWaitingForTransition = 0;  // flights to the counter, and those to come
};

}  // namespace QIV::Gameplay::UI
