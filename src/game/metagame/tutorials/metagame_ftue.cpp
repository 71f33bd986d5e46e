#include "game/metagame/tutorials/metagame_ftue.h"

#include "engine/scene/frame.h"
#include "game/backend/backend_service.h"
#include "game/core/camera/camera_service.h"
#include "game/core/service_locator.h"
#include "game/metagame/islands/island_upgrade.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/metagame/tutorials/reward_granting_flow_element.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"

namespace QIV::Metagame {

using FTUE::FTUEStep;

ENGINE_REGISTER(MetagameFTUE, WaitForIslandFlowElementComponent);

/// Tutorial steps that lead the player from the island through other screens.
struct MetagameFTUE::Lesson {
  FTUEStep first, lastArrow, last;
  /// Whether the player has already done what the lesson asks, or can't do it now. Null for lessons that lead
  /// to the play button, which use SkipPassedLevels instead.
  bool (*isDone)() = nullptr;
  /// Continues the lesson once `isDone` is true. If `resume` is null, the rest of the lesson is skipped.
  void (*resume)() = nullptr;
};

namespace {
constexpr int mostRepairs = 3;        // how often a stuck lesson is resumed before it is skipped
constexpr float secondsForLogin = 5;  // how long a lesson waits for the login
constexpr int lastLevelOfFirstUpgrade = 1, lastLevelOfColors = 2;

bool IsMajorBuilt(std::string_view id) {
  return IslandUpgradeService::Instance().IsUpgradeUnlocked(id, /*isMajor=*/true);
}

bool OwnsFirstPet() {
  const Backend::UserService& user = Backend::UserService::Instance();
  return user.InventoryContainsPet(user.FirstPetToPurchase());
}

bool OwnsSecondPet() {
  return Backend::UserService::Instance().InventoryContainsPet(ItemTypeStringExtension::ToPetId("Pet51"));
}

bool CannotFeed() {
  if (ServiceLocator::GetGameService()->Island()->Pets().empty()) return true;
  const auto* holder = ServiceLocator::GetFTUEService()->ArrowHolder(FTUE::ArrowID::MetagameUIFeedButton);
  return holder && !holder->TargetButton()->Interactable();
}

bool HasClaimedFreeGems() {
  std::chrono::milliseconds timeLeft{};
  return !Backend::UserService::Instance().IsDailyFreeDiamondsAllowed(timeLeft);
}
}  // namespace

void MetagameFTUE::Describe(Engine::Description<MetagameFTUE>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Own<&MetagameFTUE::ftueService>()
      .Fields<&MetagameFTUE::secondsAtRestBeforeRepair>();
}

bool MetagameFTUE::IslandIsAtRest() {
  const IGameService& game = *ServiceLocator::GetGameService();
  const Vexo::ILoadingScreen* loading = ServiceLocator::GetLoadingScreen();
  return game.IsMetagameActive() && game.Island() && !game.UI()->HasActivePopups() &&
         ServiceLocator::GetCameraService()->AnimationState() == CameraService::State::Idle &&
         Engine::UIEvents::Enabled() && !(loading && (loading->IsActive() || loading->IsSpinnerActive()));
}

const MetagameFTUE::Lesson* MetagameFTUE::CurrentLesson() const {
  using Step = FTUEStep;
  static constexpr Lesson lessons[] = {
      {Step::IntroductionToThePetShop1, Step::IntroductionToThePetShop3,
       Step::IntroductionToThePetShop5WaitForpPetUnlockZoom, OwnsFirstPet},
      {Step::StartLevel1Step1, Step::StartLevel1Step1, Step::StartLevel1Step6},
      {Step::FinishedLevel2IslandUpgradeXPButton, Step::FinishedLevel2IslandUpgradeOrderBoard,
       Step::FinishedLevel2Step2WaitForFirstIslandUpgrade, [] { return IsMajorBuilt("major1"); },
       ResumeFirstUpgrade},
      {Step::StartLevel2Step1, Step::StartLevel2Step1, Step::FinishedLevel2PostGameContinue},
      {Step::Customization_WaitForXPButton, Step::CustomizationFinishedIslandUpgradeOrderBoard,
       Step::FTUEPlayLevelThreeWait, [] { return IsMajorBuilt("major2") || !IsMajorBuilt("major1"); },
       ResumeColorCustomization},
      {Step::FTUEPlayLevelThree, Step::FTUEPlayLevelThree, Step::StartedLevel3Step3},
      {Step::PetShopIntro2Step1, Step::FTUEBuySecondPet, Step::PetShopIntro2Step5WaitForPetUnlockZoom,
       OwnsSecondPet},
      {Step::FTUEPlayLevelFour, Step::FTUEPlayLevelFour, Step::StartedLevel4Step3},
      {Step::FTUEPlayLevelFive, Step::FTUEPlayLevelFive, Step::StartedLevel5Step3},
      {Step::FinishedLevel9PetFeedingButton, Step::FinishedLevel9PetFeedingButton, Step::PetFeedingTap,
       CannotFeed},
      {Step::FTUEFreeDailyDiamonds1, Step::FTUEFreeDailyDiamonds3, Step::FTUEFreeDailyDiamonds5,
       HasClaimedFreeGems},
  };
  if (ftueService->CurrentState() != Vexo::FTUE::FTUEService::State::FlowElementActive) return nullptr;
  const int current = ftueService->IndexOf(ftueService->CurrentlyActiveFTUEFlowStep());
  for (const Lesson& lesson : lessons)
    if (ftueService->IndexOf(lesson.first) <= current && current <= ftueService->IndexOf(lesson.last))
      return &lesson;
  return nullptr;
}

void MetagameFTUE::Created() {
  ServiceLocator::GetGameService()->OnGameplayStarted().RegisterListener(
      Engine::Listen<&MetagameFTUE::OnGameplayStarted>(this));
}

void MetagameFTUE::Update() {
  const IGameService& game = *ServiceLocator::GetGameService();
  secondsAtRest = IslandIsAtRest() ? secondsAtRest + Engine::Frame::Delta() : 0;
  if (!game.IsMetagameActive() || !game.Island()) return;
  IntroducePetList();
  HoldButtonsBetweenSteps();
  // The island must have been at rest for a moment, except right after the start of the game.
  const bool resting =
      !ServiceLocator::GetMetagameService()->HasYetToShow() &&
      (secondsAtRest >= secondsAtRestBeforeRepair || (secondsAtRest > 0 && !std::exchange(hasRested, true)));
  if (resting && ftueService->IsOnline() && !std::exchange(askedForReward, true))
    FTUE::RewardGrantingFlowElement::GrantIfOwed();

  const Lesson* lesson = CurrentLesson();
  if (!lesson) return;
  const FTUEStep step = ftueService->CurrentlyActiveFTUEFlowStep();
  const bool loginMayCome =
      ServiceLocator::GetBackendService()->IsOnline() && secondsAtRest < secondsForLogin;
  // Skip this lesson if the player has already won the level that it leads to.
  if (!lesson->isDone || (resting && !loginMayCome && ftueService->WaitsForService())) {
    ftueService->SkipPassedLevels(Backend::UserService::Instance().CurrentLevel);
    if (ftueService->CurrentlyActiveFTUEFlowStep() != step) return;
  }
  const bool beforeTheDeed = ftueService->IndexOf(step) <= ftueService->IndexOf(lesson->lastArrow);
  if (beforeTheDeed && lesson->isDone && lesson->isDone())
    return ftueService->SkipThrough(lesson->resume ? lesson->lastArrow : lesson->last);
  if (!resting || step == lesson->first || !ftueService->CurrentAndNextContextuals().empty()) return;
  // Repeat a lesson about the play button only once, and not after the player has played a level.
  if (!lesson->isDone && (playedALevel || repairs.ContainsKey(lesson->first))) return;
  secondsAtRest = 0;
  Resume(*lesson);
}

// Called when the player can't continue the lesson, for example after closing a screen.
void MetagameFTUE::Resume(const Lesson& lesson) {
  int before = 0;
  repairs.TryGetValue(lesson.first, before);
  repairs.Set(lesson.first, before + 1);
  if (!lesson.isDone) {
    ftueService->RewindTo(lesson.first);
  } else if (before >= mostRepairs) {
    ftueService->SkipThrough(lesson.last);
  } else if (!lesson.isDone()) {
    ftueService->RewindTo(lesson.first);
  } else if (lesson.resume) {
    lesson.resume();
  } else {
    ftueService->SkipThrough(lesson.last);
  }
}

void MetagameFTUE::ResumeFirstUpgrade() {
  if (Backend::UserService::Instance().CurrentLevel > lastLevelOfFirstUpgrade)
    return FTUE::DurationExtensions::SetAsCompleted(FTUEStep::FinishedLevel2Step2WaitForFirstIslandUpgrade);
  IIslandService& island = *ServiceLocator::GetGameService()->Island();
  island.ShowIslandUpgradeCompletedToaster("major1");
  island.IslandUpgradeCompletedForceInput();
}

void MetagameFTUE::ResumeColorCustomization() {
  using Steps = FTUE::DurationExtensions;
  if (Steps::IsComplete(FTUEStep::Contextual_CustomizationFirstColorChangeApplyButton) &&
      Steps::TryTrigger(FTUEStep::Contextual_CustomizationFirstColorChangeComplete))
    return;
  IslandUpgrade* second =
      ServiceLocator::GetMetagameService()->IslandService()->FindUpgrade("major2", /*isMajor=*/true);
  if (second && IsMajorBuilt("major2") &&
      Backend::UserService::Instance().CurrentLevel <= lastLevelOfColors &&
      !Steps::IsComplete(FTUEStep::Contextual_CustomizationFirstColorChangeComplete))
    return second->Upgrade();  // plays its animation again, and opens the colour picker
  Steps::SetAsCompleted(FTUEStep::FTUEPlayLevelThreeWait);
}

// During the main tutorial, the island's buttons ignore taps until the island has been at rest for a moment.
// So a quick tap can't disturb the change to the next step. The buttons also ignore taps while something
// waits to be shown, such as a new pet.
void MetagameFTUE::HoldButtonsBetweenSteps() {
  MetagameService& metagame = *ServiceLocator::GetMetagameService();
  const bool held = !FTUE::DurationExtensions::IsComplete(FTUEStep::FTUEEndFTUE) &&
                    (secondsAtRest < secondsAtRestBeforeRepair || metagame.HasYetToShow());
  metagame.UI()->Get<Engine::CanvasGroup>()->SetTakesHits(!held);
}

// Explains the pet shop, except during the main tutorial, which has its own arrows there.
void MetagameFTUE::IntroducePetList() {
  if (FTUE::DurationExtensions::IsComplete(FTUEStep::FTUEEndFTUE) &&
      ftueService->ArrowHolder(FTUE::ArrowID::PetListUICloseButton))
    FTUE::DurationExtensions::Trigger(FTUEStep::ContextualIntroToThePetList);
}

void WaitForIslandFlowElementComponent::Update() {
  if (waiting && MetagameFTUE::IslandIsAtRest()) Complete();
}

}  // namespace QIV::Metagame
