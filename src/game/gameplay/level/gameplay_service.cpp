#include "game/gameplay/level/gameplay_service.h"

#include "game/core/audio_action_names.h"
#include "game/gameplay/bubbles/bubble_type_extension.h"
#include "game/gameplay/bubbles/running_animations.h"

namespace QIV::Gameplay {

using Audio::AudioActionNames, Audio::PlaySound;
using Engine::Listen;
static const Engine::Registered<GameplayService> registered;

void GameplayService::Describe(Engine::Description<GameplayService>& d) {
  using G = GameplayService;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&G::bubbleManager, &G::rack, &G::hopper, &G::launcher, &G::gameplayCamera, &G::bubblePool,
              &G::bubbleComponentSettings, &G::droppingBubbleDeathZone, &G::hopperBubbleProbabilities>();
}

void GameplayService::Initialize(Vexo::Input::IEventInput& input, IGameplayUI* gameplayUI) {
  if (std::exchange(initialized, true)) return;
  ui = gameplayUI;
  onLevelEnded.RegisterListener(Listen<&GameplayService::EndLevel>(this));
  onHopperIsEmpty.RegisterListener(Listen<&GameplayService::HopperIsEmpty>(this));
  bubblePool->Inject(*this, *rack);
  hopper->Inject(*rack, *this, *this);
  rack->Inject(*this, comboChainLength, objectiveTracker, *hopper);
  launcher->Inject(input, *hopper, *rack, *this, *this, UI());
  currentTurn.Get(this, Listen<&GameplayService::TurnChanged>(this));
  rack->OnIntroFinished.RegisterListener(Listen<&GameplayService::IntroFinished>(this));
  RegisterSounds();
}

// ---- a level begins

void GameplayService::StartLevel(Engine::Asset<LevelData> level, QIV::Gameplay::GameplayMode mode) {
  Engine::Require(bool(level), "no level to start");
  Clear();
  levelData = std::move(level);
  gameplayMode = mode;
  objectiveTracker.SetGameMode(levelData->GameMode());
  colorTypeConverter.SetColors(levelData->AvailableBubbleColors());
  PlaySound(AudioActionNames::PlayGameStartSound);
  launcher->Show(false);
  onLevelStarted.CallListeners();

  const int seed = levelData->GetSeed();
  levelData->SetActiveSeed(seed);
  Engine::Random::Rules().Seed(seed);
  FillRack();
  objectiveTracker.TargetValueForCurrentGameMode(levelData->WinConditionAmount());
  launcher->Initialize();
  launcher->OnLaunched().RegisterListener(Listen<&GameplayService::FirstLaunch>(this));
  state = States::Playing;
}

void GameplayService::FillRack() {
  bubblePool->Initialize(colorTypeConverter);
  rack->Initialize(levelData->RackData(), colorTypeConverter);
  HopperBubbleProbabilities& probabilities = ProbabilitiesOfLevel();
  probabilities.Initialize(colorTypeConverter);
  hopper->Initialize({.hopperData = levelData->HopperData(),
                      .probabilities = probabilities,
                      .launcher = *launcher,
                      .gameplayService = *this,
                      .converter = colorTypeConverter});
  rack->CheckLowestRowsAgainstHopper();
  if (levelData->GameMode() == GameMode::BeatTheBoss)
    rack->OnBossStageCleared().RegisterListener(
        Listen<&GameObjectiveTracker::ClearedBossStage>(&objectiveTracker));
  else if (levelData->GameMode() == GameMode::RescueAnimals)
    rack->OnAnimalCollected().RegisterListener(
        Listen<&GameObjectiveTracker::IncreaseRescuedAnimalAmount>(&objectiveTracker));
}

HopperBubbleProbabilities& GameplayService::ProbabilitiesOfLevel() const {
  const int index = colorTypeConverter.AmountOfColorTypesAvailableInThisLevel() - 4;
  Engine::Require(index >= 0 && index < static_cast<int>(hopperBubbleProbabilities.size()),
                  "no probabilities for so many colours");
  return *hopperBubbleProbabilities[static_cast<std::size_t>(index)];
}

/// The rack of the new level is in place.
void GameplayService::IntroFinished() {
  launcher->Show(true);
  onObjectiveUIClosed.CallListeners();
}

void GameplayService::FirstLaunch() {
  launcher->OnLaunched().DeregisterListener(Listen<&GameplayService::FirstLaunch>(this));
  firstBubbleShot.CallListeners();
}

void GameplayService::RestartLevel() {
  StartLevel(levelData, gameplayMode);
  onLevelRestarted.CallListeners();
}

void GameplayService::Clear() {
  if (levelData) {
    StopRoutines();
    comboChainLength.Set(0);
    rack->OnBossStageCleared().DeregisterListener(
        Listen<&GameObjectiveTracker::ClearedBossStage>(&objectiveTracker));
    rack->OnAnimalCollected().DeregisterListener(
        Listen<&GameObjectiveTracker::IncreaseRescuedAnimalAmount>(&objectiveTracker));
    launcher->OnLaunched().DeregisterListener(Listen<&GameplayService::FirstLaunch>(this));
    launcher->Clear();
    hopper->Clear();
    rack->Clear();
    bubblePool->DespawnAllBubbles();
    currentTurn.Set(0);
  }
  RunningAnimations::Clear();
  state = States::Playing;
  objectiveTracker.Clear();
}

// ---- a level ends

void GameplayService::TurnChanged(int) { CheckLevelEndConditions(false); }

void GameplayService::CheckLevelEndConditions(bool afterSacrifice) {
  if (currentTurn.Value() <= 0 || state != States::Playing) return;
  if (objectiveTracker.ObjectiveComplete())
    onLevelEnded.CallListeners(true);
  else if (launcher->Initialized() && launcher->IsEmpty())
    onHopperIsEmpty.CallListeners(afterSacrifice);
}

void GameplayService::HopperIsEmpty(bool) { onLevelEnded.CallListeners(false); }

void GameplayService::EndLevel(bool won) {
  state = won ? States::Won : States::Lost;
  PlaySound(won ? AudioActionNames::PlayGameWonSound : AudioActionNames::PlayGameLostSound);
  onLevelEndAnimationStart.CallListeners(won);
}

// ---- sounds

void GameplayService::RegisterSounds() {
  auto sound = [this](EventList<>& event, const AudioActionNames::Play& name) {
    event.RegisterListener(Listen<&GameplayService::Play>(this, &name));
  };
  sound(launcher->OnBubbleExchanged(), AudioActionNames::PlaySwapBubblesSound);
  sound(launcher->OnSacrifice(), AudioActionNames::PlayBubbleGotConvertedToEnergySound);
  sound(rack->OnTurnEndedWithoutMatch, AudioActionNames::PlayBubbleHitRackNegativeSound);
  sound(rack->OnRackMoves, AudioActionNames::PlayRackMovesSound);
  sound(rack->OnBubblesDroppedAfterWinGame, AudioActionNames::PlayDropAllRemainingBubblesAfterWinSound);
  launcher->OnLaunchedWithInfo().RegisterListener(Listen<&GameplayService::BubbleLaunched>(this));
  rack->OnBubbleHitRack().RegisterListener(Listen<&GameplayService::BubbleHitRack>(this));
  rack->OnBubblesMatchedSound.RegisterListener(Listen<&GameplayService::PlayPoppingSound>(this));
  rack->OnBubblesMatchedAndTurnResolved().RegisterListener(
      Listen<&GameplayService::PlayPostponedPoppingSound>(this));
}

void GameplayService::Play(const AudioActionNames::Play* name) { PlaySound(*name); }

void GameplayService::BubbleLaunched(BubbleInformation bubble) {
  const bool power = bubble.Type == BubbleType::FireBall || bubble.Type == BubbleType::ThreeFireBalls ||
                     BubbleTypeExtension::IsSpecialOrPowerUp(bubble.Type);
  PlaySound(power ? AudioActionNames::PlaySpecialPowerPowerUpLaunchedSound
                  : AudioActionNames::PlayBubbleLaunchedSound);
}

void GameplayService::BubbleHitRack(BubbleInformation) {
  PlaySound(AudioActionNames::PlayBubbleHitRackSound);
}

void GameplayService::PlayPoppingSound(int count) {
  PlaySound(count <= 3   ? AudioActionNames::PlayBubblePop3Sound
            : count == 4 ? AudioActionNames::PlayBubblePop4Sound
            : count == 5 ? AudioActionNames::PlayBubblePop5Sound
                         : AudioActionNames::PlayBubblePop6OrMoreSound);
}

void GameplayService::PlayPostponedPoppingSound(const std::vector<BubbleInformation>& matched, int, int,
                                                bool soundWasPostponed) {
  if (soundWasPostponed) PlayPoppingSound(static_cast<int>(matched.size()));
}

}  // namespace QIV::Gameplay
