// Runs a level from its start to its result.
#pragma once
#include "engine/render/camera.h"
#include "game/core/audio_action_names.h"
#include "game/gameplay/bubbles/bubble_manager.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/bubbles/components/global_bubble_component_settings.h"
#include "game/gameplay/launcher/hopper.h"
#include "game/gameplay/launcher/launcher.h"
#include "game/gameplay/level/game_objective_tracker.h"
#include "game/gameplay/level/level_data.h"
#include "game/gameplay/level/level_events.h"

namespace QIV::Gameplay {

/// One for the whole process. What a level start registers, its end removes.
class GameplayService : public Vexo::SceneBehaviour,
                        public LevelEvents,
                        public IGameplayServiceForBubbles,
                        public IDesperateBuyCallback,
                        public IHopperInformationCallback,
                        public ITriggerPreGameBoostAction {
 public:
  static void Describe(Engine::Description<GameplayService>& d);

  /// Joins the parts of the level; once.
  void Initialize(Vexo::Input::IEventInput& input, IGameplayUI* ui = nullptr);
  void StartLevel(Engine::Asset<LevelData> level, QIV::Gameplay::GameplayMode mode);
  void Clear();

  const Engine::Asset<LevelData>& Level() const { return levelData; }
  QIV::Gameplay::Rack& Rack() const { return *rack; }
  QIV::Gameplay::Hopper& Hopper() const { return *hopper; }
  QIV::Gameplay::Launcher& LauncherOfLevel() const { return *launcher; }

  // ---- IGameplayService
  States State() const override { return state; }
  bool RackIsMoving() const override { return rack->RackIsMoving(); }
  void RestartLevel() override;
  BubbleTemplatesPool& BubblePool() override { return *bubblePool; }
  Vexo::Fresh<int>& CurrentTurn() override { return currentTurn; }
  IScore* Score() const override { return nullptr; }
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
  void DrainCharger(float) override {}

  // ---- what players may buy for a level
  EventList<int, Engine::Listener<>, std::optional<ItemType>, bool>& OnSuccessfulDesperateBuy() override {
    return onSuccessfulDesperateBuy;
  }
  EventList<>& OnCanceledDesperateBuy() override { return onCanceledDesperateBuy; }
  EventList<bool>& OnHopperIsEmpty() override { return onHopperIsEmpty; }
  EventList<ItemType, int>& OnPurchasedPreGameBoost() override { return onPurchasedPreGameBoost; }
  int GrantedInGamePlus(ItemType) const override { return 0; }

 private:
  HopperBubbleProbabilities& ProbabilitiesOfLevel() const;
  void FillRack();
  void IntroFinished();
  void TurnChanged(int turn);
  void HopperIsEmpty(bool afterSacrifice);
  void EndLevel(bool won);
  void FirstLaunch();
  void RegisterSounds();
  void Play(const Audio::AudioActionNames::Play* name);
  void BubbleLaunched(BubbleInformation bubble);
  void BubbleHitRack(BubbleInformation bubble);
  void PlayPoppingSound(int count);
  void PlayPostponedPoppingSound(const std::vector<BubbleInformation>& matched, int bounces, int combo,
                                 bool soundWasPostponed);

  // ---- set up by content
  Engine::Ref<QIV::Gameplay::BubbleManager> bubbleManager;
  Engine::Ref<QIV::Gameplay::Rack> rack;
  Engine::Ref<QIV::Gameplay::Hopper> hopper;
  Engine::Ref<QIV::Gameplay::Launcher> launcher;
  Engine::Ref<Engine::Camera> gameplayCamera;
  Engine::Ref<BubbleTemplatesPool> bubblePool;
  Engine::Asset<GlobalBubbleComponentSettings> bubbleComponentSettings;  // loaded with the level
  Engine::Ref<Engine::Collider> droppingBubbleDeathZone;
  std::vector<Engine::Asset<HopperBubbleProbabilities>> hopperBubbleProbabilities;  // for 4, 5, 6 colours

  Engine::Ref<IGameplayUI> ui;
  States state = States::Unitialized;
  QIV::Gameplay::GameplayMode gameplayMode = QIV::Gameplay::GameplayMode::Standard;
  Engine::Asset<LevelData> levelData;
  GameObjectiveTracker objectiveTracker;
  BubbleColorTypeConverter colorTypeConverter;
  Vexo::Fresh<int> currentTurn{0}, comboChainLength{0};
  bool initialized = false;

  EventList<bool> onHopperIsEmpty{1};
  EventList<> onCanceledDesperateBuy{2};
  EventList<int, Engine::Listener<>, std::optional<ItemType>, bool> onSuccessfulDesperateBuy{2};
  EventList<ItemType, int> onPurchasedPreGameBoost{2};
};

}  // namespace QIV::Gameplay
