#include "game/metagame/events/threats/daily_challenge_threat_content.h"

#include "game/core/audio/audio_service.h"
#include "game/core/camera/screen_ratio.h"
#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/events/challenge/daily_challenges_theme_config.h"
#include "game/metagame/events/challenge/daily_challenge_welcome_ui.h"
#include "game/metagame/events/threats/challenge_progress.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/player/islands/island_data.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/steps.h"
#include "game/tutorial/toasters.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV::DailyChallenge {

using Engine::Listen;

ENGINE_REGISTER(DailyChallengeThreatContent);

namespace {

constexpr Metagame::CameraTarget::Flight threatFlight{.distance = 20, .speed = 0.25f, .xAngle = 40};
constexpr float minSecondsAtThreat = 0.1f;  // 0 would mean that the camera stays there

Engine::Asset<DailyChallengesThemeConfig> VisibleThemeConfig() {
  const DailyChallengeThemeId themeId = ThreatThemeId();
  if (themeId == DailyChallengeThemeId::None) return {};
  return DailyChallengesThemeConfig::GetConfigById(themeId);
}

/// Returns the theme whose threats are leaving. Null after the challenge's last theme, as the overview has
/// then already shown its dialogue.
Engine::Asset<DailyChallengesThemeConfig> FinishedThemeWithDialogue() {
  const auto& finished = DailyChallengeService::Instance().OldDailyChallenge();
  return finished ? DailyChallengesThemeConfig::GetConfigById(finished->Theme) : nullptr;
}

CameraLookAtTarget* CameraLookAt() {
  const CameraService* cameras = ServiceLocator::GetCameraService();
  return cameras && cameras->MetagameCamera() ? cameras->MetagameCamera()->Get<CameraLookAtTarget>()
                                              : nullptr;
}

void StopLookingAtThreat() {
  if (CameraLookAtTarget* lookAt = CameraLookAt()) lookAt->Stop();
}

/// Called when the threats have left this island. If the player builds on another island (the active one),
/// travels back there. Otherwise, opens the next popup that is due.
void ReturnToActiveIsland() {
  auto& metagame = *ServiceLocator::GetMetagameService();
  const Backend::UserService& user = Backend::UserService::Instance();
  const Metagame::IslandData* activeIsland = user.GetActiveIsland();
  if (activeIsland && activeIsland->Index() != user.CurrentIsland)
    metagame.TravelTo(activeIsland->Index());
  else
    metagame.OnMetagameReadyForInteraction().CallListeners();  // the MetagameService then opens the popup
}

}  // namespace

void DailyChallengeThreatContent::Describe(Engine::Description<DailyChallengeThreatContent>& d) {
  using Self = DailyChallengeThreatContent;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::spawnpointsRoot, &Self::cameraTargetRoot, &Self::arrivalSound, &Self::leavingSound>();
}

Metagame::CameraTarget& DailyChallengeThreatContent::CameraTarget() const {
  auto* target = cameraTargetRoot->FindInSubtree<Metagame::CameraTarget>(/*inactiveToo=*/true);
  Engine::Require(target, "DailyChallengeThreatContent needs a CameraTarget");
  return *target;
}

void DailyChallengeThreatContent::MoveToPlaces(const Engine::SceneObject& places) {
  for (const auto& child : spawnpointsRoot->Children()) {
    const Engine::SceneObject* place = places.Child(child->Name());
    child->SetActive(place != nullptr);
    if (!place) continue;
    child->GetTransform().SetPosition(place->GetTransform().Position());
    child->GetTransform().SetRotation(place->GetTransform().Rotation());
  }
  TurnCameraWithThreat();
}

/// The camera target lies below one of the objects that MoveToPlaces has turned. Lets the camera also fly to
/// it from the new direction, so that the player still sees the threat from the front.
void DailyChallengeThreatContent::TurnCameraWithThreat() {
  Metagame::CameraTarget& target = CameraTarget();
  target.SetYAngle(target.GetTransform().Angles().y);
}

void DailyChallengeThreatContent::PlayArrivalSound() const {
  if (!arrivalSound.empty()) Vexo::Audio::PlaySound(std::string_view(arrivalSound));
}

// ---- The flight

bool DailyChallengeThreatContent::FlyToThreat(float secondsBeforeReturn,
                                              const Engine::Listener<State>& onState) {
  Metagame::CameraTarget::Flight flight = threatFlight;
  flight.secondsBeforeReturn = std::max(secondsBeforeReturn, minSecondsAtThreat);
  if (!CameraTarget().AnimateIn(flight, onState)) return false;
  if (CameraLookAtTarget* lookAt = CameraLookAt()) lookAt->LookAtTarget(&CameraTarget().Object());
  return true;
}

/// Returns whether the camera has just flown back. Returns false if the flight was cancelled because a level
/// began or the player travelled to another island.
bool DailyChallengeThreatContent::UpdateFlightState(State newState) {
  const State oldState = flightState;
  flightState = newState;
  if (newState == State::AnimatingOut || newState == State::Idle) StopLookingAtThreat();
  return oldState == State::AnimatingOut && newState == State::Idle;
}

// Flies the camera back if it is at the threat, or on the way there. The threat's CameraTarget can't do this,
// as it is destroyed at the same time.
void DailyChallengeThreatContent::Destroyed() {
  CameraService* cameras = ServiceLocator::GetCameraService();
  if (!cameras || (flightState != State::AnimatingIn && flightState != State::OnTarget)) return;
  StopLookingAtThreat();
  cameras->AnimateOut();
}

// ---- The introduction

bool DailyChallengeThreatContent::PlayIntroductionAnimation() {
  const auto theme = VisibleThemeConfig();
  const float secondsAtThreat = theme ? theme->IntroAnimationDuration() : 0;
  const bool isCameraFlying =
      FlyToThreat(secondsAtThreat, Listen<&DailyChallengeThreatContent::IntroductionHandler>(this));
  if (isCameraFlying) PlayArrivalSound();
  return isCameraFlying;
}

void DailyChallengeThreatContent::IntroductionHandler(State state) {
  const bool hasFlownBack = UpdateFlightState(state);
  if (hasFlownBack) FinishIntroduction();
}

void DailyChallengeThreatContent::FinishIntroduction() {
  using FTUE::TutorialSteps;
  constexpr auto tutorial = FTUE::FTUEStep::ContextualDailyChallengeIntroduction;
  DailyChallengeService& service = DailyChallengeService::Instance();
  if (!service.IsAbleToPlay()) return;
  service.SetCurrentThemeIntroductionDone();
  const bool hasTutorialBegun = TutorialSteps::IsInProgress(tutorial) || TutorialSteps::IsComplete(tutorial);
  if (hasTutorialBegun)
    ServiceLocator::GetUIService()->GetUIContainer<DailyChallengeWelcomeUIContainer>().ShowWelcome();
  else
    TutorialSteps::Trigger(tutorial);
}

// ---- The outro

bool DailyChallengeThreatContent::PlayOutroAnimation() {
  const auto theme = VisibleThemeConfig();
  const float secondsAtThreat = theme ? theme->OutroAnimationDuration() : 0;
  const bool isCameraFlying =
      FlyToThreat(secondsAtThreat, Listen<&DailyChallengeThreatContent::OutroHandler>(this));
  if (isCameraFlying && !leavingSound.empty()) Vexo::Audio::PlaySound(std::string_view(leavingSound));
  return isCameraFlying;
}

/// Called with each state of the camera's flight to the leaving threats.
void DailyChallengeThreatContent::OutroHandler(State state) {
  const bool hasFlownBack = UpdateFlightState(state);
  if (!hasFlownBack) return;
  const auto finishedTheme = FinishedThemeWithDialogue();
  DailyChallengeService::Instance().SetOutroDone();  // forgets the finished theme
  if (finishedTheme)
    ShowOutroDialogue(finishedTheme->LocalizationPrefix());
  else
    FinishOutro();
}

/// A character comments on the finished theme, whose texts begin with `localizationPrefix`.
void DailyChallengeThreatContent::ShowOutroDialogue(const std::string& localizationPrefix) {
  auto& toaster = ServiceLocator::GetUIService()->GetUIContainer<Vexo::FTUE::ImageToaster>();
  toaster.Show(FTUE::TalkingHeadCharacter::HeroCharacter,
               Loc::ScriptLocalization::Get(localizationPrefix + "/challenge_completed_dialogue"),
               {.yPosition = 100, .showTapToContinue = true, .useCloseButton = true});
  toaster.OnClosed.RegisterOnce(Listen<&DailyChallengeThreatContent::OnOutroToasterClosed>(this));
}

void DailyChallengeThreatContent::OnOutroToasterClosed(Vexo::UIContainer*) { FinishOutro(); }

void DailyChallengeThreatContent::FinishOutro() {
  OnOutroThreatRemovalNeedsToHappen.CallListeners();  // destroys this
  ContinueAfterOutro();
}

void DailyChallengeThreatContent::ContinueAfterOutro() {
  DailyChallengeService& service = DailyChallengeService::Instance();
  service.SetOutroDone();
  if (!service.PlayerData()) return;
  if (service.PlayerData()->Completed) return ReturnToActiveIsland();
  service.SetIsIntroDialogDone(false);  // the next theme has its own introduction
  ServiceLocator::GetMetagameService()->ShowDailyChallengeIntroduction();
}

}  // namespace QIV::DailyChallenge
