// Runs a level from its start to its result.
#pragma once
#include "engine/render/camera.h"
#include "game/core/i_game_service.h"
#include "game/gameplay/bubbles/bubble_manager.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/bubbles/components/global_bubble_component_settings.h"
#include "game/gameplay/launcher/hopper.h"
#include "game/gameplay/launcher/launcher.h"
#include "game/gameplay/level/camera_shaker.h"
#include "game/gameplay/level/end_level_celebration.h"
#include "game/gameplay/level/game_objective_tracker.h"
#include "game/gameplay/level/gameplay_environment.h"
#include "game/gameplay/level/i_level_progress.h"
#include "game/gameplay/level/level_events.h"
#include "game/gameplay/level/level_sounds.h"
#include "game/gameplay/level/score.h"
#include "game/gameplay/powers/special_power.h"
#include "game/gameplay/ui/gameplay_ui.h"

namespace QIV::Gameplay {

/// One for the whole process. What a level start registers, its end removes.
///
/// After each turn the level is won, goes on, or has run out of bubbles; then the player may buy more. A
/// level that is over first freezes, celebrates when it is won, and hands over to the screens that follow.
class GameplayService : public Vexo::SceneBehaviour,
                        public LevelEvents,
                        public IGameplayServiceForBubbles,
                        public IDesperateBuyCallback,
                        public IHopperInformationCallback,
                        public ITriggerPreGameBoostAction {
 public:
  static void Describe(Engine::Description<GameplayService>& d);

  /// Joins the parts of the level; once. From then on it follows the game root into levels and out of them.
  void Initialize(IGameService& game, ILevelProgress& progress);
  void StartLevel(Engine::Asset<LevelData> level, QIV::Gameplay::GameplayMode mode);
  void Clear();

  const Engine::Asset<LevelData>& Level() const { return levelData; }  // none between levels
  QIV::Gameplay::Rack& Rack() const { return *rack; }
  QIV::Gameplay::Hopper& Hopper() const { return *hopper; }
  QIV::Gameplay::Launcher& LauncherOfLevel() const { return *launcher; }

  /// Which of the special powers a full charge bar gives; the player keeps it.
  int SpecialPowerIndex() const;
  void SwitchSpecialPower(int specialPowerIndex);

  // ---- IGameplayService
  States State() const override { return state; }
  bool RackIsMoving() const override { return rack->RackIsMoving(); }
  void RestartLevel() override;
  BubbleTemplatesPool& BubblePool() override { return *bubblePool; }
  Vexo::Fresh<int>& CurrentTurn() override { return currentTurn; }
  IScore* Score() const override { return score.Get(); }
  IGameplayUI* UI() const override { return ui.Get(); }
  QIV::Gameplay::GameplayMode GameplayMode() const override { return gameplayMode; }
  IGameObjectiveTrackerReadOnly& ObjectiveTracker() override { return objectiveTracker; }
  ILauncher* Launcher() override { return launcher.Get(); }
  IRackEvents* RackEvents() override { return rack.Get(); }
  void CheckLevelEndConditions(bool afterSacrifice) override;
  Engine::Camera* GameplayCamera() const override { return gameplayCamera.Get(); }
  ITutorialsInLevel* Tutorials() const override { return nullptr; }

  // ---- IGameplayServiceForBubbles
  BubbleColorTypeConverter& ColorTypeConverter() override { return colorTypeConverter; }
  QIV::Gameplay::BubbleManager& BubbleManager() override { return *bubbleManager; }
  float MinHeightForDroppingBubbles() const override { return droppingBubbleDeathZone->Bounds().bottom; }
  void DrainCharger(float percent) override { ui->Charger()->Decharge(percent); }

  // ---- what players may buy for a level
  EventList<int, Engine::Listener<>, std::optional<ItemType>, bool>& OnSuccessfulDesperateBuy() override {
    return onSuccessfulDesperateBuy;
  }
  EventList<>& OnCanceledDesperateBuy() override { return onCanceledDesperateBuy; }
  EventList<bool>& OnHopperIsEmpty() override { return onHopperIsEmpty; }
  EventList<ItemType, int>& OnPurchasedPreGameBoost() override { return onPurchasedPreGameBoost; }
  int GrantedInGamePlus(ItemType) const override { return 0; }

 private:
  // a level begins
  void GameplayStarted(QIV::Gameplay::GameplayMode mode);
  void MetagameStarted();
  void ActivateGameplayEnvironment();
  void BeginLevel();
  void FillRack();
  HopperBubbleProbabilities& ProbabilitiesOfLevel() const;
  void RackFinishedScrolling();
  void ObjectiveUICloses(Vexo::UIContainer* banner);
  void FirstLaunch();
  void PowerUpRequired(ItemType, bool) { hopper->SetCountVisibility(false); }
  void PowerUpGone(ItemType) { hopper->SetCountVisibility(true); }
  void StopCountingProgress();
  SpecialPower& SelectedSpecialPower() const;

  // after a turn
  void TurnChanged(int turn);
  void CheckAfterCharging();
  void HopperIsEmpty(bool afterSacrifice);
  void DelayDesperateBuy();
  Engine::Routine WaitForEverythingToFinishBeforeOpenTheDesperateBuy();
  void DesperateBuy();
  void DesperateBuyCanceled();
  void MatchShake(const std::vector<BubbleInformation>& matched, int bounces, int combo, bool postponed);
  void SpecialBubbleShake(BubbleType destroyed);

  // a level ends
  void LevelEnded(bool won);
  Engine::Routine WaitForLevelEndcelebrationStart();
  void HideUIOnCelebrations();
  void CelebrationFinished() { LevelEndCelebrationEnded(true); }
  void LevelEndCelebrationEnded(bool won);
  void GrantWonLevel();
  void GamePaused(bool paused);
  void ShowPostGame(Vexo::UIContainer* banner);
  void PostGameOpened(Vexo::UIContainer* screen);
  void PostGameClosed(Vexo::UIContainer* screen);

  // ---- set up by content
  Engine::Ref<QIV::Gameplay::BubbleManager> bubbleManager;
  Engine::Ref<QIV::Gameplay::Rack> rack;
  Engine::Ref<QIV::Gameplay::Hopper> hopper;
  Engine::Ref<QIV::Gameplay::Launcher> launcher;
  Engine::Ref<QIV::Gameplay::Score> score;
  Engine::Ref<Engine::Camera> gameplayCamera;
  Engine::Ref<CameraShaker> shaker;
  Engine::Asset<CameraShakeSettings> cameraShakeSettings;
  Engine::Ref<BubbleTemplatesPool> bubblePool;
  Engine::Asset<GlobalBubbleComponentSettings> bubbleComponentSettings;  // loaded with the level
  Engine::Ref<Engine::Collider> droppingBubbleDeathZone;
  std::vector<Engine::Asset<HopperBubbleProbabilities>> hopperBubbleProbabilities;  // for 4, 5, 6 colours
  Engine::Asset<AllSpecialPowers> specialPowers;
  Engine::Ref<EndLevelCelebration> endLevelCelebration;
  std::vector<Engine::Ref<GameplayEnvironment>> gameplayEnvironments;
  float delayDesperateBuy = 0.5f;  // seconds, from when everything is at rest

  Engine::Ref<IGameService> game;
  Engine::Ref<ILevelProgress> progress;
  Engine::Ref<UI::GameplayUI> ui;
  LevelSounds sounds;
  bool initialized = false;

  States state = States::Unitialized;
  QIV::Gameplay::GameplayMode gameplayMode = QIV::Gameplay::GameplayMode::Standard;
  Engine::Asset<LevelData> levelData;
  GameObjectiveTracker objectiveTracker;
  BubbleColorTypeConverter colorTypeConverter;
  Engine::Ref<GameplayEnvironment> activeGameplayEnvironment;
  Vexo::Fresh<int> currentTurn{0}, comboChainLength{0};
  bool desperateBuyIsPending = false;
  bool wonLevelIsGranted = false;
  int finalScore = 0;

  EventList<bool> onHopperIsEmpty{1};
  EventList<> onCanceledDesperateBuy{2};
  EventList<int, Engine::Listener<>, std::optional<ItemType>, bool> onSuccessfulDesperateBuy{2};
  EventList<ItemType, int> onPurchasedPreGameBoost{2};
};

}  // namespace QIV::Gameplay
