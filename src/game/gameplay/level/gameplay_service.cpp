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

void GameplayService::Initialize(IGameService& gameService, ILevelHost& levelHost) {
  if (initialized) return;
  initialized = true;
  game = &gameService;
  host = &levelHost;
  ServiceLocator::GetCameraService()->SetGameplayCamera(gameplayCamera.Get());
  ui = &game->UI()->GetCachedUIContainer<UI::GameplayUI>();

  ui->OnPopupOpenedOnTop.RegisterListener(Listen<&GameplayService::CancelTouchUnderPopup>(this));
  // An EventList calls its newest listener first. The power-ups add theirs later, in ConnectParts, so they
  // hear of the level's end before LevelEnded is called.
  onLevelEnded.RegisterListener(Listen<&GameplayService::LevelEnded>(this));
  endLevelCelebration->OnCelebrationStarted.RegisterListener(
      Listen<&GameplayService::ShowBonusOfCelebration>(this));
  endLevelCelebration->OnCelebrationFinished.RegisterListener(Listen<&GameplayService::EndCelebration>(this));
  endLevelCelebration->OnCelebrationBubblesLaunched.RegisterListener(
      Listen<&GameplayService::HideUIOnCelebrations>(this));

  ConnectParts();
  ListenToPartsAndGame();
  Object().SetActive(false);  // until a level starts
}

/// Gives the parts of the level access to each other. Most of them also add listeners. Keep the order of
/// these calls, because it decides which part hears of an event first.
void GameplayService::ConnectParts() {
  powerUpsUsed.reserve(allPowerUps->PowerUps().size());
  bubblePool->Inject(*this, *rack);
  // TriggerPreGameBoost only returns the object that announces the boosts.
  hopper->Inject(*rack, *this, host->TriggerPreGameBoost());
  rack->Inject(*this, comboChainLength, objectiveTracker, *hopper);
  ui->Charger()->Inject(*this, *launcher, *rack);
  launcher->Inject(*game->Input(), *hopper, *rack, *this, host->TriggerPreGameBoost(), ui.Get());
  score->Inject(*this);
  SelectedSpecialPower().Inject(*launcher, *this);
  for (const auto& powerUp : allPowerUps->PowerUps()) {
    powerUp->Inject(*launcher, *this);
    powerUp->Initialize();
  }
}

void GameplayService::ListenToPartsAndGame() {
  game->OnGameplayStarted().RegisterListener(Listen<&GameplayService::StartNextLevel>(this));
  game->OnMetagameStarted().RegisterListener(Listen<&GameplayService::MetagameStarted>(this));
  currentTurn.Subscribe(this, Listen<&GameplayService::CheckLevelAfterTurn>(this));
  ListenToRack();
  ListenToPowerUps();
  onHopperIsEmpty.RegisterListener(Listen<&GameplayService::OfferBubblesSoon>(this));
  // Called when the player declines the offer to go on with more bubbles.
  onCanceledDesperateBuy.RegisterListener(Listen<&GameplayService::DesperateBuyCanceled>(this));
  sounds.Register(*this, *launcher, *rack, *ui->Charger());
  // A win counts even if the game is closed before the celebration.
  Vexo::App::OnApplicationPauseEvent().RegisterListener(Listen<&GameplayService::GrantWinOnPause>(this));
  Vexo::App::OnApplicationQuitEvent().RegisterListener(Listen<&GameplayService::CelebrateAndGrantWin>(this));
}

void GameplayService::ListenToRack() {
  rack->OnBubblesMatchedAndTurnResolved().RegisterListener(Listen<&GameplayService::ShakeAfterMatch>(this));
  rack->OnBubbleDestroyed().RegisterListener(Listen<&GameplayService::ShakeAfterDestruction>(this));
  rack->OnAllBubblesFinishedDroppingAfterGameWasWon.RegisterListener(
      Listen<&EndLevelCelebration::StartCelebration>(endLevelCelebration.Get()));
}

/// While a power-up is on the launcher, the number of remaining bubbles is hidden.
void GameplayService::ListenToPowerUps() {
  onPowerUpIsRequired.RegisterListener(Listen<&GameplayService::HideBubbleCount>(this));   // loaded
  onPowerUpGotRemoved.RegisterListener(Listen<&GameplayService::RecordPowerUpUse>(this));  // shot
  onPowerUpPutBack.RegisterListener(Listen<&GameplayService::ShowBubbleCount>(this));      // not used
}

// ---- start of a level

/// Called when the player leaves the metagame to play.
void GameplayService::StartNextLevel(QIV::Gameplay::GameplayMode mode) {
  LevelSetup nextLevel = host->LevelToPlay(mode);
  if (nextLevel.level)
    StartLevel(std::move(nextLevel), mode);
  else
    ReturnToMetagame(mode);
}

/// Called when there is no level to play, for example because an event has just ended.
void GameplayService::ReturnToMetagame(QIV::Gameplay::GameplayMode mode) {
  if (mode == GameplayMode::Standard)
    Engine::Log::Error("There is no level to play");
  else
    Engine::Log::Warning("The event has no level to play");
  game->StartMetagame(/*levelWon=*/false);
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

/// Starts the level anew. The host may choose another one instead.
void GameplayService::RestartLevel() {
  LevelSetup nextLevel = host->LevelToPlay(gameplayMode);
  if (!nextLevel.level) return ReturnToMetagame(gameplayMode);
  Clear();
  setup = std::move(nextLevel);
  ActivateGameplayEnvironment();
  ui->Restart();
  objectiveTracker.SetGameMode(setup.level->GameMode());
  ui->ShowObjectiveOf(setup.level->RackData());
  BeginLevel(/*restart=*/true);
  onLevelRestarted.CallListeners();
}

/// Shows one of the backgrounds for this kind of level, chosen at random.
void GameplayService::ActivateGameplayEnvironment() {
  const auto& environments =
      setup.hard && !hardGameplayEnvironments.empty() ? hardGameplayEnvironments : gameplayEnvironments;
  if (environments.empty()) return;
  const int chosen = Engine::Random::Visuals().Int(0, static_cast<int>(environments.size()));
  activeGameplayEnvironment = environments[static_cast<std::size_t>(chosen)];
  activeGameplayEnvironment->Activate();
}

/// The part of a level's start that a restart repeats.
void GameplayService::BeginLevel(bool restart) {
  Engine::Input::SetMultiTouch(false);  // a thumb at the edge of a phone must not disturb the aim
  desperateBuyCounter = 0;              // how often the player has paid to continue this level
  levelStartTime = Vexo::DateUtilities::GetCurrentTimestamp();
  onLevelStarted.CallListeners();
  Audio::PlaySound(AudioActionNames::PlayGameStartSound);
  launcher->Show(false);  // until the rack has scrolled in
  hopper->SetCountVisibility(true);

  rack->OnRackFinishedScrolling().RegisterOnce(Listen<&GameplayService::RackFinishedScrolling>(this));
  SeedRandomChoices();
  ui->Charger()->Initialize();
  SelectedSpecialPower().Initialize();
  FillRackAndHopper();
  StartCountingProgress();
  launcher->Initialize();
  launcher->OnLaunched().RegisterOnce(Listen<&GameplayService::AnnounceFirstShot>(this));
  rewardsAreGranted = false;
  state = States::Playing;
  ui->Inject(setup.level->LevelSeedInfo());  // the cheat menu shows the seed
  host->LevelBegan({.level = setup.level, .mode = gameplayMode, .restart = restart});
}

/// Called before the first random colour is chosen, so that the seed decides the whole level.
void GameplayService::SeedRandomChoices() {
  const int seed = setup.level->GetSeed();
  setup.level->SetActiveSeed(seed);
  Engine::Random::Gameplay().Seed(seed);
}

void GameplayService::FillRackAndHopper() {
  colorTypeConverter.SetColors(setup.level->AvailableBubbleColors());
  bubblePool->Initialize(colorTypeConverter);
  rack->Initialize(setup.level->RackData(), colorTypeConverter);
  FillHopper();
  // Despite its name, also changes the hopper: gives the first shots colours that match something.
  rack->CheckLowestRowsAgainstHopper();
}

void GameplayService::FillHopper() {
  HopperBubbleProbabilities& probabilities = ProbabilitiesOfLevel();
  probabilities.Initialize(colorTypeConverter);
  hopper->Initialize({.hopperData = setup.level->HopperData(),
                      .probabilities = probabilities,
                      .launcher = *launcher,
                      .tunedHopperSize = setup.tunedHopperSize,
                      .hopperAdditionExperiment = setup.hopperBonus,  // additional bubbles
                      .gameplayService = *this,
                      .converter = colorTypeConverter});
}

/// Lets the objective tracker count the boss stages, animals or empty fields that win the level.
void GameplayService::StartCountingProgress() {
  switch (setup.level->GameMode()) {
    case GameMode::BeatTheBoss:
      rack->OnBossStageCleared().RegisterListener(
          Listen<&GameObjectiveTracker::ClearedBossStage>(&objectiveTracker));
      break;
    case GameMode::RescueAnimals:
      rack->OnAnimalCollected().RegisterListener(
          Listen<&GameObjectiveTracker::IncreaseRescuedAnimalAmount>(&objectiveTracker));
      break;
    case GameMode::ClearTopRow: break;  // the rack itself tells the tracker how many fields are empty
  }
  objectiveTracker.TargetValueForCurrentGameMode(setup.level->WinConditionAmount());  // sets the target
}

HopperBubbleProbabilities& GameplayService::ProbabilitiesOfLevel() const {
  constexpr int minColors = 4;  // in a level; the list begins with the probabilities for this number
  const int index = colorTypeConverter.AmountOfColorTypesAvailableInThisLevel() - minColors;
  Engine::Require(index >= 0 && index < static_cast<int>(hopperBubbleProbabilities.size()),
                  "no probabilities for this number of colours");
  return *hopperBubbleProbabilities[static_cast<std::size_t>(index)];
}

/// Called when the level's rack has scrolled in: shows the objective before the first shot.
void GameplayService::RackFinishedScrolling() {
  launcher->Show(true);
  auto& banner = game->UI()->GetUIContainer<UI::LevelObjectiveUI>();
  banner.OnClose.RegisterOnce(Listen<&GameplayService::ShowUIAfterBanner>(this));
  banner.Show(setup.level->GameMode(), *game, UI::LevelObjectiveUI::Form::LevelStart,
              {.rack = &setup.level->RackData(), .number = setup.number, .hard = setup.hard});
}

/// Called when the objective banner begins to close. Despite its name, the called function shows the charge
/// bar and the swap button.
void GameplayService::ShowUIAfterBanner(Vexo::UIContainer*) { ui->RackFinishedScrolling(); }

void GameplayService::AnnounceFirstShot() { firstBubbleShot.CallListeners(); }

/// Called when a power-up is shot. Also shows the number of bubbles again, which the power-up has hidden.
void GameplayService::RecordPowerUpUse(ItemType type) {
  hopper->SetCountVisibility(true);
  const auto earlierUse = std::ranges::find(powerUpsUsed, type, &PowerUpUse::type);
  if (earlierUse == powerUpsUsed.end())
    powerUpsUsed.push_back({.type = type, .count = 1});
  else
    ++earlierUse->count;
}

// ---- a level is left

/// What happens to the rack after the end of a level no longer counts for its objective.
void GameplayService::StopCountingProgress() {
  rack->OnBossStageCleared().DeregisterListener(
      Listen<&GameObjectiveTracker::ClearedBossStage>(&objectiveTracker));
  rack->OnAnimalCollected().DeregisterListener(
      Listen<&GameObjectiveTracker::IncreaseRescuedAnimalAmount>(&objectiveTracker));
}

/// Removes the level, and the listeners that were added for it.
void GameplayService::ClearLevel() {
  Engine::Input::SetMultiTouch(true);  // was off during the level
  StopRoutines();
  CancelDelayedCalls();
  desperateBuyIsPending = false;
  game->Input()->UnPause(this);
  rack->OnRackFinishedScrolling().DeregisterListener(Listen<&GameplayService::RackFinishedScrolling>(this));
  launcher->OnLaunched().DeregisterListener(Listen<&GameplayService::AnnounceFirstShot>(this));
  ui->Charger()->OnGotAllChargeOfThisRound.DeregisterListener(
      Listen<&GameplayService::CheckAfterCharging>(this));
  StopCountingProgress();
  comboChainLength.Set(0);
  ui->Charger()->Clear();
  SelectedSpecialPower().Clear();
  for (const auto& powerUp : allPowerUps->PowerUps()) powerUp->Clear();
  bubblePool->InterruptAllBubbles();  // so that they can be despawned, whatever they are doing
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
  Engine::Random::Gameplay().Seed(Vexo::Seed::GetRandomSeed());
}

void GameplayService::Clear() {
  if (setup.level) ClearLevel();
  RunningAnimations::Clear();
  state = States::Playing;  // neither won nor lost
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

/// Returns the index from the settings. Corrects it there if no special power has this index.
int GameplayService::SpecialPowerIndex() const {
  const auto storedIndex = Engine::Settings::Int(activeSpecialPower);
  const auto lastIndex = static_cast<std::int64_t>(specialPowers->SpecialPowers().size()) - 1;
  const auto index = std::clamp<std::int64_t>(storedIndex, 0, lastIndex);
  if (index != storedIndex) Engine::Settings::SetInt(activeSpecialPower, index);
  return static_cast<int>(index);
}

SpecialPower& GameplayService::SelectedSpecialPower() const {
  return *specialPowers->SpecialPowers()[static_cast<std::size_t>(SpecialPowerIndex())];
}

void GameplayService::SwitchSpecialPower(int specialPowerIndex) {
  SelectedSpecialPower().Clear();
  SelectedSpecialPower().RemoveListeners();
  Engine::Settings::SetInt(activeSpecialPower, specialPowerIndex);
  SelectedSpecialPower().Inject(*launcher, *this);
  SelectedSpecialPower().Initialize();
}

}  // namespace QIV::Gameplay
