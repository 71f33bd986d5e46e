#include "game/metagame/events/threats/daily_challenge_threat_controller.h"

#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/events/challenge/daily_challenges_theme_config.h"
#include "game/metagame/events/threats/challenge_progress.h"
#include "game/metagame/events/threats/daily_challenge_threat_spawner.h"
#include "game/metagame/events/threats/daily_challenge_threated_pet_controller.h"
#include "game/player/user_service/user_service.h"

namespace QIV::DailyChallenge {

using Engine::Listen;

ENGINE_REGISTER(DailyChallengeThreatController);

void DailyChallengeThemeIdSpawnPointsPair::Describe(
    Engine::Description<DailyChallengeThemeIdSpawnPointsPair>& d) {
  using Self = DailyChallengeThemeIdSpawnPointsPair;
  d.Fields<&Self::themeId, &Self::spawnPointsTemplate>();
}

void DailyChallengeThreatController::Describe(Engine::Description<DailyChallengeThreatController>& d) {
  using Self = DailyChallengeThreatController;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::spawnpointTemplates, &Self::places, &Self::spawnpointsRoot,
              &Self::secondsUntilPetIsFree>();
}

void DailyChallengeThreatController::Created() {
  using Self = DailyChallengeThreatController;
  DailyChallengeService& service = DailyChallengeService::Instance();
  service.OnDailyChallengeFailed.RegisterListener(Listen<&Self::ThreatRemovalNeedsToHappen>(this));
  service.OnDailyChallengeEnded.RegisterListener(Listen<&Self::OnDailyChallengeEnded>(this));
  service.OnRemotePlayerDataAdopted.RegisterListener(Listen<&Self::OnRemotePlayerDataAdopted>(this));
}

// Called when the island appears.
void DailyChallengeThreatController::Enabled() {
  RemoveOutdatedThreat();
  if (IsIntroduced())
    ShowKnownThreat();
  else
    PrepareThreatToArrive();
}

/// Shows a threat that the player has already seen arrive.
void DailyChallengeThreatController::ShowKnownThreat() {
  Init();  // spawns the current threat, unless it is there already
  LetThreatArrive();
  SkipArrivalAnimation();
}

/// Once a speaker has announced the threat, it waits on the island, hidden, until TriggerContent lets it
/// arrive.
void DailyChallengeThreatController::PrepareThreatToArrive() {
  RemoveThreat();  // it may already be visible if its arrival was cancelled
  const bool isAnnounced = DailyChallengeService::Instance().IsIntroDialogDone();
  if (isAnnounced) Init();  // spawns the threat, hidden
}

/// Whether the player has seen the threat arrive. While the outro is due, the threat is still that of the
/// finished theme, which the player knows already.
bool DailyChallengeThreatController::IsIntroduced() const {
  const auto progress = ChallengeProgress();
  return (progress && progress->IsCurrentThemeIntroductionDone()) ||
         DailyChallengeService::Instance().IsOutroDue();
}

bool DailyChallengeThreatController::IsThreatened() const {
  const DailyChallengeService& service = DailyChallengeService::Instance();
  return service.IsIslandThreatened() &&
         Backend::UserService::Instance().CurrentIsland == service.PlayerData()->AffectedIslandIndex;
}

DailyChallengeThreatController::PetId DailyChallengeThreatController::ThreatenedPet() const {
  const auto* petController = Object().FindInSubtree<DailyChallengeThreatedPetController>();
  if (petController && petController->ThreatenedPet()) return petController->ThreatenedPet()->PetId();
  const DailyChallengeService& service = DailyChallengeService::Instance();
  return service.IsAbleToPlay() ? service.PlayerData()->AffectedPetId : PetId::None;
}

// ---- Spawning

void DailyChallengeThreatController::Init() {
  const bool isPreview = !ServiceLocator::GetGameService();
  if (HasThreat() || (!isPreview && !IsThreatened())) return;
  SpawnIslandThreat(ThreatThemeId());
  SetWaitingForIntroduction(!IsIntroduced());
}

void DailyChallengeThreatController::SpawnIslandThreat(ThemeId themeId) {
  if (CreateSpawnPoints(themeId)) SpawnThreatObjects(themeId, /*ignoreDependencies=*/false);
}

Engine::SceneObject* DailyChallengeThreatController::CreateSpawnPoints(ThemeId themeId) {
  spawnedThemeId = themeId;
  const auto entry =
      std::ranges::find(spawnpointTemplates, themeId, &DailyChallengeThemeIdSpawnPointsPair::themeId);
  if (entry == spawnpointTemplates.end() || !entry->spawnPointsTemplate) return spawnpointsRoot.Get();
  // threatContent holds the spawn points, and flies the camera to the threat.
  threatContent = &entry->spawnPointsTemplate.Instantiate({.parent = &Object()});
  if (places) threatContent->MoveToPlaces(*places);  // each island has its own places for them
  // Removes the threat at the end of its outro, in which it leaves the island.
  threatContent->OnOutroThreatRemovalNeedsToHappen.RegisterListener(
      Listen<&DailyChallengeThreatController::ThreatRemovalNeedsToHappen>(this));
  return threatContent->SpawnpointsRoot();
}

/// Omits spawners that are switched off, unless `switchedOffToo` is true. The island itself may be inactive.
std::vector<DailyChallengeThreatSpawner*> DailyChallengeThreatController::Spawners(
    bool switchedOffToo) const {
  std::vector<DailyChallengeThreatSpawner*> spawners;
  const auto* root = threatContent ? threatContent->SpawnpointsRoot() : spawnpointsRoot.Get();
  if (root) root->FindAllInSubtree(spawners, /*inactiveToo=*/true);
  if (switchedOffToo) return spawners;
  const auto isSwitchedOff = [root](const DailyChallengeThreatSpawner* spawner) {
    for (const auto* object = &spawner->Object(); object != root; object = object->Parent())
      if (!object->ActiveSelf()) return true;
    return false;
  };
  std::erase_if(spawners, isSwitchedOff);
  return spawners;
}

void DailyChallengeThreatController::SpawnThreatObjects(ThemeId themeId, bool ignoreDependencies) {
  for (auto* spawner : Spawners()) spawner->SpawnThreat(themeId, ignoreDependencies);
}

/// A new threat waits until the camera flies to it. While it waits, the threat is hidden, and the threatened
/// pet stays in its usual place.
void DailyChallengeThreatController::SetWaitingForIntroduction(bool waiting) {
  for (auto* spawner : Spawners()) spawner->SetWaitingForIntroduction(waiting);
  if (auto* petController = Object().FindInSubtree<DailyChallengeThreatedPetController>())
    petController->SetEnabled(!waiting);
}

void DailyChallengeThreatController::SkipArrivalAnimation() {
  for (auto* spawner : Spawners()) spawner->SkipArrivalAnimation();
}

// ---- Introduction, outro and hiding

void DailyChallengeThreatController::TriggerContent() {
  RemoveOutdatedThreat();
  Init();  // spawns the current threat, unless it is there already
  if (DailyChallengeService::Instance().IsOutroDue())
    PlayOutro();
  else
    PlayIntroduction();
}

/// Flies the camera to the threat, which arrives while the player watches.
void DailyChallengeThreatController::PlayIntroduction() {
  if (!threatContent) return IntroduceWithoutFlight();
  const bool isCameraFlying = threatContent->PlayIntroductionAnimation();
  // If the camera is on another flight, the threat stays hidden. IslandEvents soon tries again.
  if (isCameraFlying) LetThreatArrive();
}

/// Without threatContent, the camera has no target to fly to. So the threat arrives at once, and what usually
/// follows the flight happens now.
void DailyChallengeThreatController::IntroduceWithoutFlight() {
  LetThreatArrive();
  DailyChallengeThreatContent::FinishIntroduction();
}

/// Flies the camera to the threat, which leaves while the player watches.
void DailyChallengeThreatController::PlayOutro() {
  if (!threatContent) {  // the camera has no target to fly to, so the threat disappears at once
    RemoveThreat();
    DailyChallengeThreatContent::ContinueAfterOutro();
    return;
  }
  const bool isCameraFlying = threatContent->PlayOutroAnimation();
  // If the camera is on another flight, the threat stays. IslandEvents soon tries again.
  if (isCameraFlying) LetThreatLeave();
}

/// Plays the animation in which the threat leaves, and frees the pet that it has threatened. When the camera
/// has flown back, threatContent calls ThreatRemovalNeedsToHappen.
void DailyChallengeThreatController::LetThreatLeave() {
  for (auto* spawner : Spawners()) spawner->PlayOutroAnimation();
  CallLater(Listen<&DailyChallengeThreatController::CalmThreatenedPet>(this), secondsUntilPetIsFree);
}

void DailyChallengeThreatController::SetThreatVisibility(bool visible) {
  if (!HasThreat() || !IsThreatened()) return;
  const auto theme = DailyChallengesThemeConfig::GetConfigById(ThreatThemeId());
  if (!theme || !theme->HideThreatsDuringMetaGameAnimations()) return;
  SetThreatSpawnerVisibility(visible);
  ToggleThreatenedPet(visible);
}

void DailyChallengeThreatController::SetThreatSpawnerVisibility(bool visible) {
  for (auto* spawner : Spawners()) spawner->SetThreatVisibility(visible);
}

void DailyChallengeThreatController::ToggleThreatenedPet(bool threatened) {
  const auto* petController = Object().FindInSubtree<DailyChallengeThreatedPetController>();
  if (petController && petController->ThreatenedPet())
    petController->ThreatenedPet()->TemporaryToggleThreatAnimation(threatened);
}

// ---- Removal

void DailyChallengeThreatController::RemoveThreatObjects() {
  for (auto* spawner : Spawners(/*switchedOffToo=*/true)) spawner->RemoveThreat();
}

void DailyChallengeThreatController::RemoveSpawnpoints() {
  if (threatContent) Engine::Destroy(&threatContent->Object());
  threatContent = {};
}

void DailyChallengeThreatController::RemoveThreat() {
  CancelDelayedCalls();  // an outro may have scheduled CalmThreatenedPet
  if (auto* petController = Object().FindInSubtree<DailyChallengeThreatedPetController>())
    petController->ResetPet();
  RemoveThreatObjects();
  RemoveSpawnpoints();
  spawnedThemeId = ThemeId::None;
}

/// A threat can become outdated when the player finishes its theme, or when the backend sends a new calendar
/// of challenges.
void DailyChallengeThreatController::RemoveOutdatedThreat() {
  if (HasThreat() && ServiceLocator::GetGameService() &&
      (!IsThreatened() || spawnedThemeId != ThreatThemeId()))
    RemoveThreat();
}

void DailyChallengeThreatController::ThreatRemovalNeedsToHappen() {
  if (!HasThreat()) return;
  RemoveThreat();
  Init();
}

void DailyChallengeThreatController::OnDailyChallengeEnded(const DailyChallengeService::Challenge&) {
  ThreatRemovalNeedsToHappen();
}

void DailyChallengeThreatController::OnRemotePlayerDataAdopted() {
  RemoveThreat();
  if (ActiveAndEnabled()) Enabled();
}

}  // namespace QIV::DailyChallenge
