#include "game/gameplay/ui/gameplay_ui.h"

#include "engine/animate/tween.h"
#include "engine/render/sprite_renderer.h"
#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/contracts/i_game_objective_tracker.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/contracts/i_rack.h"
#include "game/gameplay/contracts/i_score.h"
#include "game/gameplay/contracts/i_tutorials_in_level.h"
#include "game/ui/ui_service.h"
#include "game/ui/widgets/grouped_digits.h"

namespace QIV::Gameplay::UI {

using Engine::Listen;
ENGINE_REGISTER(GameplayUI);

namespace {
constexpr const char* AnimatorRackScrollingDoneBool = "RackScrollingDone";
constexpr const char* TriggerForWinConditionCounterHighlight = "Highlight";
constexpr float secondsToShrink = 0.5f, pixelsOfCounter = 110;

/// Shows the freed animal, and lets it leap for joy.
void ShowFreedAnimal(Engine::SceneObject& effect, const Engine::Asset<Engine::Sprite>& picture) {
  auto* renderer = effect.FindInSubtree<Engine::SpriteRenderer>();
  if (!renderer || !picture) return;
  renderer->SetSprite(picture);
  // The pool reuses the effect, so an earlier leap may not have ended.
  Engine::Tween::Stop(renderer->Object(), /*complete=*/true);
  Engine::Tween::PunchScale(renderer->Object(), /*by=*/{0.15f, 0.3f, 0}, /*seconds=*/0.4f, /*vibrato=*/6);
}
/// Returns the scale that makes the animal as wide as the picture on the counter. Effects that show no animal
/// keep their size.
float ScaleAtCounter(Engine::SceneObject& effect, const Engine::Asset<Engine::Sprite>& animal) {
  const bool showsAnimal = animal && effect.FindInSubtree<Engine::SpriteRenderer>();
  return showsAnimal ? pixelsOfCounter / animal->Size().x : 1;
}
}  // namespace

void GameplayUI::Describe(Engine::Description<GameplayUI>& d) {
  using G = GameplayUI;
  d.Base<UIContainer>()
      .Fields<&G::charger, &G::score, &G::winConditionCounter, &G::scoreImage, &G::gameModeConfiguration,
              &G::winConditionCounterAnimator, &G::animator, &G::topBarAnimator, &G::swappingButton,
              &G::objectiveLerperSettings, &G::objectiveLerperPool, &G::objectiveLerperParticlePools,
              &G::delayForNonAnimalObjectivesToBeInvisibleBeforeLerping,
              &G::delayForAnimalObjectivesToBeInvisibleBeforeLerping,
              &G::delayForAnimalsToBeVisibleBeforeLerping, &G::topBar, &G::bottomBar>()
      .Operations<&G::QuitGameplay, &G::OpenCheatMenu, &G::OpenProgressCheatMenu>();
}

// ---- start of a level

void GameplayUI::Show(IGameService& game, IRackEvents& rack) {
  gameService = &game;
  rackEvents = &rack;
  ResetFlightCounts();
  DrawScore(0);
  InitializeOnce();
  // Hides the charge bar and the swap button until RackFinishedScrolling is called.
  animator->Set(AnimatorRackScrollingDoneBool, false);
  currentObjectiveValueToBeDisplayed = 0;
  DrawObjective();
  Show();  // opens the screen, as for any UIContainer
  currentGameplayUIState = GameplayUIState::InitializedAndWaitingForRack;
}

void GameplayUI::ShowObjectiveOf(const RackData& rack) {
  ListenToProgress();
  const GameMode mode = gameService->Gameplay()->ObjectiveTracker().GameMode();
  scoreImage->SetSprite(gameModeConfiguration->PictureOf(mode, &rack));
}

/// All levels share this HUD, so only the first level initializes it.
void GameplayUI::InitializeOnce() {
  if (currentGameplayUIState != GameplayUIState::Uninitialized) return;
  AddListeners(*gameService->Gameplay());
  // When the player makes progress, an effect flies to the counter. One pool has the movements, the others
  // the effects.
  objectiveLerperPool->Initialize();
  for (const auto& [mode, effects] : objectiveLerperParticlePools) effects->Initialize();
}

void GameplayUI::AddListeners(IGameplayService& level) {
  // Subscribe calls the listener immediately, and then after each change.
  level.ObjectiveTracker().CurrentValue().Subscribe(this,
                                                    Listen<&GameplayUI::CurrentObjectiveValueChanged>(this));
  level.ObjectiveTracker().TargetValue().Subscribe(this, Listen<&GameplayUI::TargetValueChanged>(this));
  level.OnLevelEnded().RegisterListener(Listen<&GameplayUI::LevelEnded>(this));
  if (IScore* levelScore = level.Score())
    levelScore->OnScoreUpdated().RegisterListener(Listen<&GameplayUI::DrawScore>(this));
  if (ILauncher* launcher = level.Launcher()) {
    launcher->OnAimStarted().RegisterListener(Listen<&GameplayUI::AimStarted>(this));
    launcher->OnAimCancelled().RegisterListener(Listen<&GameplayUI::AimCancelled>(this));
    launcher->OnLaunched().RegisterListener(Listen<&GameplayUI::Launched>(this));
  }
  // A click calls the listeners of onSwappingButtonClicked.
  swappingButton->OnClick.Add(onSwappingButtonClicked.CachedAction_CallListeners());
  rackEvents->OnInitialized().RegisterListener(Listen<&GameplayUI::RackIsInitialized>(this));
}

void GameplayUI::Restart() {
  currentGameplayUIState = GameplayUIState::InitializedAndWaitingForRack;
  EndFlights();
  animator->Set(AnimatorRackScrollingDoneBool, false);
}

void GameplayUI::RackFinishedScrolling() { animator->Set(AnimatorRackScrollingDoneBool, true); }

void GameplayUI::SetGameplayUIActive(bool active) {
  if (!active) animator->Set(AnimatorRackScrollingDoneBool, false);
  topBar->SetActive(active);
  bottomBar->SetActive(active);
}

void GameplayUI::FadeOutTopBar(bool fadeOut) { topBarAnimator->Set("Faded", fadeOut); }

void GameplayUI::LevelEnded(bool) { currentGameplayUIState = GameplayUIState::LevelEnded; }

// ---- what it shows

void GameplayUI::DrawScore(int points) {
  QIV::UI::AppendGrouped(scoreBuilder.Overwrite(std::string_view()), points).Draw(*score);
}

/// If the player makes progress, the counter waits for the effect that flies to it. It shows all other
/// changes immediately.
void GameplayUI::CurrentObjectiveValueChanged(int value) {
  if (currentGameplayUIState == GameplayUIState::InitializedAndWaitingForRack ||
      value < currentObjectiveValueToBeDisplayed)
    currentObjectiveValueToBeDisplayed = value;
  DrawObjective();
}

void GameplayUI::DrawObjective() {
  winConditionCounter->Set(
      gameService->Gameplay()->ObjectiveTracker().Progress(std::max(0, currentObjectiveValueToBeDisplayed)));
}

// ---- flights to the counter

EventList<Engine::SceneObject*>& GameplayUI::ObjectiveEvent() const {
  switch (gameService->Gameplay()->ObjectiveTracker().GameMode()) {
    case GameMode::RescueAnimals: return rackEvents->OnAnimalCollectedWithInfo();
    case GameMode::BeatTheBoss: return rackEvents->OnBossStageClearedWithInfo();
    case GameMode::ClearTopRow: break;
  }
  return rackEvents->OnTopRowSpotCleared();
}

void GameplayUI::ListenToProgress() {
  StopListeningToProgress();  // of the previous level
  objectiveEvent = &ObjectiveEvent();
  objectiveEvent->RegisterListener(Listen<&GameplayUI::ObjectiveItemTaken>(this));
}

void GameplayUI::StopListeningToProgress() {
  if (objectiveEvent) objectiveEvent->DeregisterListener(Listen<&GameplayUI::ObjectiveItemTaken>(this));
  objectiveEvent = nullptr;
}

/// Called when the player gets closer to the level's objective. `takenObject` is the freed animal or the
/// field that was emptied.
void GameplayUI::ObjectiveItemTaken(Engine::SceneObject* takenObject) {
  if (currentGameplayUIState != GameplayUIState::RackInitialized) return;
  ++lerpersWaitingForTransition;  // counts the flights that haven't started yet
  // The position is taken now, because the bubble may be back in its pool before anything flies.
  const IBubble* bubble = takenObject->Get<IBubble>();
  StartRoutine(FlyToCounter(takenObject->GetTransform().Position(),
                            gameService->Gameplay()->ObjectiveTracker().GameMode(),
                            bubble ? bubble->Type() : BubbleType::None));
}

/// Shows an effect where the player has made progress, and lets it fly to the counter of the level's
/// objective.
Engine::Routine GameplayUI::FlyToCounter(Engine::Vec3 from, GameMode mode, BubbleType type) {
  const bool isAnimal = mode == GameMode::RescueAnimals;
  co_await Engine::Seconds(isAnimal ? delayForAnimalObjectivesToBeInvisibleBeforeLerping
                                    : delayForNonAnimalObjectivesToBeInvisibleBeforeLerping);
  auto& effect = objectiveLerperParticlePools[mode]->Spawn(from);
  // The pool reuses effects, and an earlier flight may have shrunk this one.
  Engine::Tween::Stop(effect.Object());
  effect.GetTransform().SetLocalScale(Engine::Vec3(1));
  if (isAnimal) {
    const Engine::Asset<Engine::Sprite> animal = gameModeConfiguration->FreedPictureOf(type);
    ShowFreedAnimal(effect.Object(), animal);
    co_await Engine::Seconds(delayForAnimalsToBeVisibleBeforeLerping);
    const float scale = ScaleAtCounter(effect.Object(), animal);
    Engine::Tween::Scale(effect.Object(), Engine::Vec3(scale), secondsToShrink);
  }
  StartFlight(effect);
}

/// Moves the effect to the counter.
void GameplayUI::StartFlight(Vexo::PoolSystem::ScenePoolItem& effect) {
  // A SwarmLerperAnimation can move a whole swarm of objects, but here it only moves the effect.
  Vexo::SwarmLerperAnimation& movement = objectiveLerperPool->Spawn(effect.GetTransform().Position());
  movement.SwitchSettings(objectiveLerperSettings);
  movement.OnTransformReachedTarget.RegisterListener(Listen<&GameplayUI::FlightArrived>(this));
  movement.Activate();
  // FlightArrived gets the two references, and returns both objects to their pools.
  movement.AddToSwarmAndLerp(&effect.Object(), /*reference1=*/&effect, /*reference2=*/&movement);
  // ObjectiveItemTaken has counted this flight as waiting. Now it is under way.
  --lerpersWaitingForTransition;
  ++lerpersInTransition;
}

void GameplayUI::FlightArrived(Engine::SceneObject*, Engine::Tracked* pooledEffect,
                               Engine::Tracked* pooledMovement) {
  if (auto* effect = dynamic_cast<Vexo::PoolSystem::ScenePoolItem*>(pooledEffect)) effect->Despawn();
  if (auto* movement = dynamic_cast<Vexo::SwarmLerperAnimation*>(pooledMovement)) {
    movement->OnTransformReachedTarget.DeregisterListener(Listen<&GameplayUI::FlightArrived>(this));
    movement->Despawn();
  }
  --lerpersInTransition;
  const IGameObjectiveTrackerReadOnly& goal = gameService->Gameplay()->ObjectiveTracker();
  if (currentObjectiveValueToBeDisplayed <= goal.TargetValue()) ++currentObjectiveValueToBeDisplayed;
  // Each effect adds 1 to the counter. But a big bubble can empty several fields with one effect, so the last
  // effect sets the full value.
  if (!IsLerpingTheObjective())
    currentObjectiveValueToBeDisplayed =
        std::max<int>(currentObjectiveValueToBeDisplayed, goal.CurrentValue());
  DrawObjective();
  Audio::PlaySound(Audio::AudioActionNames::PlayDooberingCoinsSound);
  if (winConditionCounterAnimator)
    winConditionCounterAnimator->SetTrigger(TriggerForWinConditionCounterHighlight);
}

/// Ends all flights to the counter immediately, as if the effects had arrived. Cancels flights that haven't
/// started.
void GameplayUI::EndFlights() {
  StopRoutines();  // of flights that haven't started
  SwarmLerperAnimationPool& movements = *objectiveLerperPool;
  constexpr bool callFlightArrived = true;
  // Begins with the last one, as each movement leaves this list when FlightArrived is called.
  for (int i = movements.ActiveItemCount() - 1; i >= 0; --i)
    movements.GetActiveItemByIndex(i).Deactivate(callFlightArrived);
  movements.DespawnAll();
  for (const auto& [mode, effects] : objectiveLerperParticlePools) effects->DespawnAll();
  ResetFlightCounts();
}

void GameplayUI::Closed() {
  EndFlights();
  StopListeningToProgress();
  currentGameplayUIState = GameplayUIState::Closed;
  UIContainer::Closed();
}

// ---- buttons

bool GameplayUI::InputPositionMatchesSwappingButton(Engine::Vec2 screenPoint) const {
  return Engine::Rect::Of(swappingButton->Object())->Contains(screenPoint, canvas->GetCamera());
}
bool GameplayUI::InputInWorldSpacePositionMatchesSwappingButton(Engine::Vec3 worldPoint) const {
  const Engine::Camera* camera = canvas->GetCamera();
  return camera && InputPositionMatchesSwappingButton(Engine::Vec2(camera->WorldToScreen(worldPoint)));
}

void GameplayUI::QuitGameplay() {
  if (gameService->UI()->PopupCount() > 0) return;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  if (currentGameplayUIState != GameplayUIState::LevelEnded) OnSettingsWanted.CallListeners();
}

void GameplayUI::RequestCheatMenu(CheatMenu menu) {
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  OnCheatsWanted.CallListeners(menu);
}

void GameplayUI::BackButtonPressed() {
  const IGameplayService& level = *gameService->Gameplay();
  const ITutorialsInLevel* tutorials = level.Tutorials();
  if (tutorials && (tutorials->BlocksTouches() || !tutorials->MayQuitLevel())) return;
  if (level.RackIsMoving() || currentGameplayUIState == GameplayUIState::LevelEnded) return;
  OnQuitWanted.CallListeners();
}

}  // namespace QIV::Gameplay::UI
