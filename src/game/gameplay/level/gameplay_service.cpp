// GameplayService starts levels, and resets everything after them. How levels end is in level_end.cpp.
#include "game/gameplay/level/gameplay_service.h"

#include "engine/assets/bundle.h"
#include "engine/base/memory.h"
#include "engine/input/input.h"
#include "engine/system/settings.h"
#include "game/core/app.h"
#include "game/core/camera/camera_service.h"
#include "game/core/service_locator.h"
#include "game/core/time/date_utilities.h"
#include "game/gameplay/bubbles/running_animations.h"
#include "game/gameplay/ui/level_objective_ui.h"
#include "game/ui/ui_service.h"
#include "game/util/random_extension.h"

namespace QIV::Gameplay {

using Audio::AudioActionNames;
using Engine::Listen;
ENGINE_REGISTER(GameplayService, GameplayEnvironment);

static constexpr const char* activeSpecialPower = "ActiveSpecialPowerIndex";

void GameplayService::Describe(Engine::Description<GameplayService>& d) {
  using G = GameplayService;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&G::bubbleManager, &G::rack, &G::hopper, &G::launcher, &G::score, &G::gameplayCamera,
              &G::shaker, &G::cameraShakeSettings, &G::bubblePool, &G::bubbleComponentSettings,
              &G::droppingBubbleDeathZone, &G::hopperBubbleProbabilities, &G::specialPowers, &G::allPowerUps,
              &G::endLevelCelebration, &G::gameplayEnvironments, &G::hardGameplayEnvironments>();
}

void GameplayService::Initialize(IGameService& root, ILevelHost& levelHost) {
  if (std::exchange(initialized, true)) return;
  game = &root;
  host = &levelHost;
  ServiceLocator::GetCameraService()->SetGameplayCamera(gameplayCamera.Get());
  ui = &root.UI()->GetCachedUIContainer<UI::GameplayUI>();

  ui->OnPopupOpenedOnTop.RegisterListener(Listen<&GameplayService::PopupOpenedOnTop>(this));
  onLevelEnded.RegisterListener(Listen<&GameplayService::LevelEnded>(this));
  endLevelCelebration->OnCelebrationStarted.RegisterListener(
      Listen<&GameplayService::CelebrationStarted>(this));
  endLevelCelebration->OnCelebrationFinished.RegisterListener(
      Listen<&GameplayService::CelebrationFinished>(this));
  endLevelCelebration->OnCelebrationBubblesLaunched.RegisterListener(
      Listen<&GameplayService::HideUIOnCelebrations>(this));

  powerUpsUsed.reserve(allPowerUps->PowerUps().size());
  bubblePool->Inject(*this, *rack);
  hopper->Inject(*rack, *this, host->TriggerPreGameBoost());
  rack->Inject(*this, comboChainLength, objectiveTracker, *hopper);
  ui->Charger()->Inject(*this, *launcher, *rack);
  launcher->Inject(*root.Input(), *hopper, *rack, *this, host->TriggerPreGameBoost(), ui.Get());
  score->Inject(*this);
  SelectedSpecialPower().Inject(*launcher, *this);
  for (const auto& powerUp : allPowerUps->PowerUps()) {
    powerUp->Inject(*launcher, *this);
    powerUp->Initialize();
  }

  root.OnGameplayStarted().RegisterListener(Listen<&GameplayService::GameplayStarted>(this));
  root.OnMetagameStarted().RegisterListener(Listen<&GameplayService::MetagameStarted>(this));
  currentTurn.Get(this, Listen<&GameplayService::TurnChanged>(this));
  rack->OnBubblesMatchedAndTurnResolved().RegisterListener(Listen<&GameplayService::MatchShake>(this));
  rack->OnBubbleDestroyed().RegisterListener(Listen<&GameplayService::SpecialBubbleShake>(this));
  rack->OnAllBubblesFinishedDroppingAfterGameWasWon.RegisterListener(
      Listen<&EndLevelCelebration::StartCelebration>(endLevelCelebration.Get()));
  onCanceledDesperateBuy.RegisterListener(Listen<&GameplayService::DesperateBuyCanceled>(this));
  onHopperIsEmpty.RegisterListener(Listen<&GameplayService::HopperIsEmpty>(this));
  onPowerUpIsRequired.RegisterListener(Listen<&GameplayService::PowerUpRequired>(this));
  onPowerUpGotRemoved.RegisterListener(Listen<&GameplayService::PowerUpUsed>(this));
  onPowerUpPutBack.RegisterListener(Listen<&GameplayService::PowerUpPutBack>(this));
  sounds.Register(*this, *launcher, *rack, *ui->Charger());
  Vexo::App::OnApplicationPauseEvent().RegisterListener(Listen<&GameplayService::GamePaused>(this));
  Vexo::App::OnApplicationQuitEvent().RegisterListener(Listen<&GameplayService::GrantWonLevel>(this));
  Object().SetActive(false);
}

// ---- start of a level

void GameplayService::GameplayStarted(QIV::Gameplay::GameplayMode mode) {
  if (LevelSetup next = host->LevelToPlay(mode); next.level) return StartLevel(std::move(next), mode);
  LeaveWithoutLevel(mode);
}

/// Returns to the metagame because there is no level to play, for example when an event has just ended.
void GameplayService::LeaveWithoutLevel(QIV::Gameplay::GameplayMode mode) {
  if (mode == GameplayMode::Standard)
    Engine::Log::Error("There is no level to play");
  else
    Engine::Log::Warning("The event has no level to play");
  game->StartMetagame(false);
}

void GameplayService::StartLevel(LevelSetup levelSetup, QIV::Gameplay::GameplayMode mode) {
  Clear();
  setup = std::move(levelSetup);
  gameplayMode = mode;
  ActivateGameplayEnvironment();
  objectiveTracker.SetGameMode(setup.level->GameMode());
  Object().SetActive(true);
  ServiceLocator::GetCameraService()->SetCurrentMode(CameraService::CameraMode::Gameplay);
  Vexo::UIService::SetCamera(gameplayCamera.Get());
  for (const auto& bundle : Engine::Assets::Bundles()) bundle->File().ReleasePages();
  Engine::Memory::Trim();  // returns memory that unpacked pages and the last scene have used
  ui->Show(*game, *rack);
  ui->ShowObjectiveOf(setup.level->RackData());
  game->Audio()->PlayMusic(AudioActionNames::PlayBubbleShooterBackgroundMusic);
  BeginLevel(/*restart=*/false);
}

void GameplayService::RestartLevel() {
  LevelSetup next = host->LevelToPlay(gameplayMode);
  if (!next.level) return LeaveWithoutLevel(gameplayMode);
  Clear();
  setup = std::move(next);
  ActivateGameplayEnvironment();
  ui->Restart();
  objectiveTracker.SetGameMode(setup.level->GameMode());
  ui->ShowObjectiveOf(setup.level->RackData());
  BeginLevel(/*restart=*/true);
  onLevelRestarted.CallListeners();
}

void GameplayService::ActivateGameplayEnvironment() {
  const auto& environments =
      setup.hard && !hardGameplayEnvironments.empty() ? hardGameplayEnvironments : gameplayEnvironments;
  if (environments.empty()) return;
  const int chosen = Engine::Random::Visuals().Int(0, static_cast<int>(environments.size()));
  activeGameplayEnvironment = environments[static_cast<std::size_t>(chosen)];
  activeGameplayEnvironment->Activate();
}

void GameplayService::BeginLevel(bool restart) {
  Engine::Input::SetMultiTouch(false);  // a thumb at the edge of a phone must not disturb the aim
  desperateBuyCounter = 0;
  levelStartTime = Vexo::DateUtilities::GetCurrentTimestamp();
  onLevelStarted.CallListeners();
  Audio::PlaySound(AudioActionNames::PlayGameStartSound);
  launcher->Show(false);
  hopper->SetCountVisibility(true);

  rack->OnRackFinishedScrolling().RegisterOnce(Listen<&GameplayService::RackFinishedScrolling>(this));
  // Sets the seed before the first random colour is chosen, so that the seed decides the whole level.
  const int seed = setup.level->GetSeed();
  setup.level->SetActiveSeed(seed);
  Engine::Random::Rules().Seed(seed);
  ui->Charger()->Initialize();
  SelectedSpecialPower().Initialize();
  FillRack();
  objectiveTracker.TargetValueForCurrentGameMode(setup.level->WinConditionAmount());
  launcher->Initialize();
  launcher->OnLaunched().RegisterOnce(Listen<&GameplayService::FirstLaunch>(this));
  wonLevelIsGranted = false;
  state = States::Playing;
  ui->Inject(setup.level->LevelSeedInfo());
  host->LevelBegan({setup.level, gameplayMode, restart});
}

void GameplayService::FillRack() {
  colorTypeConverter.SetColors(setup.level->AvailableBubbleColors());
  bubblePool->Initialize(colorTypeConverter);
  rack->Initialize(setup.level->RackData(), colorTypeConverter);
  HopperBubbleProbabilities& probabilities = ProbabilitiesOfLevel();
  probabilities.Initialize(colorTypeConverter);
  hopper->Initialize({.hopperData = setup.level->HopperData(),
                      .probabilities = probabilities,
                      .launcher = *launcher,
                      .tunedHopperSize = setup.tunedHopperSize,
                      .hopperAdditionExperiment = setup.hopperBonus,
                      .gameplayService = *this,
                      .converter = colorTypeConverter});
  rack->CheckLowestRowsAgainstHopper();
  if (setup.level->GameMode() == GameMode::BeatTheBoss)
    rack->OnBossStageCleared().RegisterListener(
        Listen<&GameObjectiveTracker::ClearedBossStage>(&objectiveTracker));
  else if (setup.level->GameMode() == GameMode::RescueAnimals)
    rack->OnAnimalCollected().RegisterListener(
        Listen<&GameObjectiveTracker::IncreaseRescuedAnimalAmount>(&objectiveTracker));
}

HopperBubbleProbabilities& GameplayService::ProbabilitiesOfLevel() const {
  const int index = colorTypeConverter.AmountOfColorTypesAvailableInThisLevel() - 4;
  Engine::Require(index >= 0 && index < static_cast<int>(hopperBubbleProbabilities.size()),
                  "no probabilities for this number of colours");
  return *hopperBubbleProbabilities[static_cast<std::size_t>(index)];
}

/// Called when the level's rack has scrolled in: shows the objective before the first shot.
void GameplayService::RackFinishedScrolling() {
  launcher->Show(true);
  auto& banner = game->UI()->GetUIContainer<UI::LevelObjectiveUI>();
  banner.OnClose.RegisterOnce(Listen<&GameplayService::ObjectiveUICloses>(this));
  banner.Show(setup.level->GameMode(), *game, UI::LevelObjectiveUI::Form::LevelStart,
              {.rack = &setup.level->RackData(), .number = setup.number, .hard = setup.hard});
}

void GameplayService::ObjectiveUICloses(Vexo::UIContainer*) { ui->RackFinishedScrolling(); }

void GameplayService::FirstLaunch() { firstBubbleShot.CallListeners(); }

void GameplayService::PowerUpUsed(ItemType type) {
  hopper->SetCountVisibility(true);
  const auto known = std::ranges::find(powerUpsUsed, type, &PowerUpUse::type);
  if (known == powerUpsUsed.end())
    powerUpsUsed.push_back({type, 1});
  else
    ++known->count;
}

// ---- a level is left

void GameplayService::StopCountingProgress() {
  rack->OnBossStageCleared().DeregisterListener(
      Listen<&GameObjectiveTracker::ClearedBossStage>(&objectiveTracker));
  rack->OnAnimalCollected().DeregisterListener(
      Listen<&GameObjectiveTracker::IncreaseRescuedAnimalAmount>(&objectiveTracker));
}

void GameplayService::Clear() {
  if (setup.level) {
    Engine::Input::SetMultiTouch(true);
    StopRoutines();
    CancelCalls();
    desperateBuyIsPending = false;
    game->Input()->UnPause(this);
    rack->OnRackFinishedScrolling().DeregisterListener(Listen<&GameplayService::RackFinishedScrolling>(this));
    launcher->OnLaunched().DeregisterListener(Listen<&GameplayService::FirstLaunch>(this));
    ui->Charger()->OnGotAllChargeOfThisRound.DeregisterListener(
        Listen<&GameplayService::CheckAfterCharging>(this));
    StopCountingProgress();
    comboChainLength.Set(0);
    ui->Charger()->Clear();
    SelectedSpecialPower().Clear();
    for (const auto& powerUp : allPowerUps->PowerUps()) powerUp->Clear();
    bubblePool->InterruptAllBubbles();
    launcher->Clear();
    hopper->Clear();
    rack->Clear();
    bubblePool->DespawnAllBubbles();
    currentTurn.Set(0);
    setup.level = {};
    endLevelCelebration->Clear();
    powerUpsUsed.clear();
    preGameBoostersUses.clear();
    // LevelData::GetSeed uses this generator to choose the next level's seed. This choice must not depend on
    // the last level.
    Engine::Random::Rules().Seed(Vexo::Seed::GetRandomSeed());
  }
  RunningAnimations::Clear();
  state = States::Playing;
  if (activeGameplayEnvironment) activeGameplayEnvironment->Deactivate();
  activeGameplayEnvironment = nullptr;
  objectiveTracker.Clear();
}

void GameplayService::ResetVisualsAndClear(bool closeGameplayUI) {
  Object().SetActive(false);
  Clear();
  if (closeGameplayUI && ui->Open()) ui->Close();
}

void GameplayService::MetagameStarted() {
  ResetVisualsAndClear(/*closeGameplayUI=*/false);
  bubblePool->FreeRareKinds();
}

// ---- the special power

int GameplayService::SpecialPowerIndex() const {
  const auto stored = Engine::Settings::Int(activeSpecialPower);
  const auto last = static_cast<std::int64_t>(specialPowers->SpecialPowers().size()) - 1;
  const auto index = std::clamp<std::int64_t>(stored, 0, last);
  if (index != stored) Engine::Settings::SetInt(activeSpecialPower, index);
  return static_cast<int>(index);
}

SpecialPower& GameplayService::SelectedSpecialPower() const {
  return *specialPowers->SpecialPowers()[static_cast<std::size_t>(SpecialPowerIndex())];
}

void GameplayService::SwitchSpecialPower(int specialPowerIndex) {
  SelectedSpecialPower().Clear();
  SelectedSpecialPower().Eject();
  Engine::Settings::SetInt(activeSpecialPower, specialPowerIndex);
  SelectedSpecialPower().Inject(*launcher, *this);
  SelectedSpecialPower().Initialize();
}

}  // namespace QIV::Gameplay
