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

  bool LeadsToPlayButton() const { return !isDone; }
};

namespace {
constexpr int maxTimesResumed = 3;    // a lesson that is stuck more often is skipped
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
      .FieldsFromSameObject<&MetagameFTUE::ftueService>()
      .Fields<&MetagameFTUE::secondsAtRestBeforeRepair>();
}

bool MetagameFTUE::IslandIsAtRest() {
  const IGameService& game = *ServiceLocator::GetGameService();
  const Vexo::ILoadingScreen* loading = ServiceLocator::GetLoadingScreen();
  return game.IsMetagameActive() && game.Island() && !game.UI()->HasActivePopups() &&
         ServiceLocator::GetCameraService()->AnimationState() == CameraService::State::Idle &&
         Engine::UIEvents::Enabled() && !(loading && (loading->IsActive() || loading->IsSpinnerActive()));
}

std::span<const MetagameFTUE::Lesson> MetagameFTUE::Lessons() {
  using Step = FTUEStep;
  static constexpr Lesson lessons[] = {
      {.first = Step::IntroductionToThePetShop1,
       .lastArrow = Step::IntroductionToThePetShop3,
       .last = Step::IntroductionToThePetShop5WaitForpPetUnlockZoom,
       .isDone = OwnsFirstPet},
      {.first = Step::StartLevel1Step1, .lastArrow = Step::StartLevel1Step1, .last = Step::StartLevel1Step6},
      {.first = Step::FinishedLevel2IslandUpgradeXPButton,
       .lastArrow = Step::FinishedLevel2IslandUpgradeOrderBoard,
       .last = Step::FinishedLevel2Step2WaitForFirstIslandUpgrade,
       .isDone = [] { return IsMajorBuilt("major1"); },
       .resume = ResumeFirstUpgrade},
      {.first = Step::StartLevel2Step1,
       .lastArrow = Step::StartLevel2Step1,
       .last = Step::FinishedLevel2PostGameContinue},
      {.first = Step::Customization_WaitForXPButton,
       .lastArrow = Step::CustomizationFinishedIslandUpgradeOrderBoard,
       .last = Step::FTUEPlayLevelThreeWait,
       .isDone = [] { return IsMajorBuilt("major2") || !IsMajorBuilt("major1"); },
       .resume = ResumeColorCustomization},
      {.first = Step::FTUEPlayLevelThree,
       .lastArrow = Step::FTUEPlayLevelThree,
       .last = Step::StartedLevel3Step3},
      {.first = Step::PetShopIntro2Step1,
       .lastArrow = Step::FTUEBuySecondPet,
       .last = Step::PetShopIntro2Step5WaitForPetUnlockZoom,
       .isDone = OwnsSecondPet},
      {.first = Step::FTUEPlayLevelFour,
       .lastArrow = Step::FTUEPlayLevelFour,
       .last = Step::StartedLevel4Step3},
      {.first = Step::FTUEPlayLevelFive,
       .lastArrow = Step::FTUEPlayLevelFive,
       .last = Step::StartedLevel5Step3},
      {.first = Step::FinishedLevel9PetFeedingButton,
       .lastArrow = Step::FinishedLevel9PetFeedingButton,
       .last = Step::PetFeedingTap,
       .isDone = CannotFeed},
      {.first = Step::FTUEFreeDailyDiamonds1,
       .lastArrow = Step::FTUEFreeDailyDiamonds3,
       .last = Step::FTUEFreeDailyDiamonds5,
       .isDone = HasClaimedFreeGems},
  };
  return lessons;
}

// Returns the lesson that contains the current step of the main flow, or null.
const MetagameFTUE::Lesson* MetagameFTUE::CurrentLesson() const {
  if (ftueService->CurrentState() != Vexo::FTUE::FTUEService::State::FlowElementActive) return nullptr;
  const int current = ftueService->IndexOf(ftueService->CurrentlyActiveFTUEFlowStep());
  for (const Lesson& lesson : Lessons())
    if (ftueService->IndexOf(lesson.first) <= current && current <= ftueService->IndexOf(lesson.last))
      return &lesson;
  return nullptr;
}

void MetagameFTUE::Created() {
  ServiceLocator::GetGameService()->OnGameplayStarted().RegisterListener(
      Engine::Listen<&MetagameFTUE::OnGameplayStarted>(this));
}

// Notices when something has interrupted the current lesson, and continues it.
void MetagameFTUE::Update() {
  const IGameService& game = *ServiceLocator::GetGameService();
  secondsAtRest = IslandIsAtRest() ? secondsAtRest + Engine::Frame::Delta() : 0;
  if (!game.IsMetagameActive() || !game.Island()) return;
  IntroducePetList();
  HoldButtonsBetweenSteps();  // so that a quick tap can't disturb the change to the next step
  const bool hasRestedLongEnough = HasRestedLongEnough();
  // Once after each start of the game, grants the tutorial's reward if the player has seen but not received
  // it.
  if (hasRestedLongEnough && !askedForReward && ftueService->IsOnline()) {
    askedForReward = true;
    FTUE::RewardGrantingFlowElement::GrantIfOwed();
  }

  const Lesson* lesson = CurrentLesson();
  if (!lesson || SkipWhatIsDone(*lesson, hasRestedLongEnough)) return;
  if (hasRestedLongEnough && IsStuck(*lesson)) {
    secondsAtRest = 0;
    Resume(*lesson);
  }
}

// Whether the island has been at rest for so long that an interrupted lesson won't continue by itself. The
// first time after the start of the game, doesn't wait.
bool MetagameFTUE::HasRestedLongEnough() {
  if (ServiceLocator::GetMetagameService()->HasYetToShow()) return false;
  if (secondsAtRest >= secondsAtRestBeforeRepair) return true;
  if (secondsAtRest <= 0 || !isFirstRest) return false;
  isFirstRest = false;
  return true;
}

// A lesson leads the player to one task, such as buying a pet, with arrows that show where to tap. If the
// player has already done the task, skips the steps that ask for it. Returns whether it has skipped any.
bool MetagameFTUE::SkipWhatIsDone(const Lesson& lesson, bool hasRestedLongEnough) {
  const FTUEStep step = ftueService->CurrentlyActiveFTUEFlowStep();
  // A step that waits for the backend or the store waits in vain if the player doesn't get logged in.
  const bool loginMayCome =
      ServiceLocator::GetBackendService()->IsOnline() && secondsAtRest < secondsForLogin;
  const bool waitsInVain = hasRestedLongEnough && !loginMayCome && ftueService->WaitsForService();
  if (lesson.LeadsToPlayButton() || waitsInVain) {
    // Skips this lesson if the player has already won the level that it leads to.
    ftueService->SkipPassedLevels(Backend::UserService::Instance().CurrentLevel);
    if (ftueService->CurrentlyActiveFTUEFlowStep() != step) return true;
  }
  if (lesson.LeadsToPlayButton()) return false;  // there is nothing else to skip: `isDone` is null
  // After the last arrow, the player has just done what the lesson asks. The lesson then continues by itself.
  const bool arrowsAreLeft = ftueService->IndexOf(step) <= ftueService->IndexOf(lesson.lastArrow);
  if (!arrowsAreLeft || !lesson.isDone()) return false;
  // A lesson with `resume` still has something to show after its arrows.
  ftueService->SkipThrough(lesson.resume ? lesson.lastArrow : lesson.last);
  return true;
}

// Whether the lesson has begun, but can't continue. Call this only while the island is at rest: the lesson
// should have opened a screen by now.
bool MetagameFTUE::IsStuck(const Lesson& lesson) const {
  if (ftueService->CurrentlyActiveFTUEFlowStep() == lesson.first) return false;
  if (!ftueService->CurrentAndNextContextuals().empty()) return false;
  // Repeat a lesson about the play button only once, and not after the player has played a level.
  return !lesson.LeadsToPlayButton() || (!playedALevel && !timesResumed.ContainsKey(lesson.first));
}

// Starts the lesson again or, if the player has done what it asks, continues after that.
void MetagameFTUE::Resume(const Lesson& lesson) {
  int timesBefore = 0;
  timesResumed.TryGetValue(lesson.first, timesBefore);
  timesResumed.Set(lesson.first, timesBefore + 1);
  // No limit is needed here: for a lesson about the play button, IsStuck returns true only once.
  if (lesson.LeadsToPlayButton()) return ftueService->RewindTo(lesson.first);
  if (timesBefore >= maxTimesResumed)
    return ftueService->SkipThrough(lesson.last);  // it gets stuck each time
  if (!lesson.isDone()) return ftueService->RewindTo(lesson.first);
  if (lesson.resume) return lesson.resume();
  ftueService->SkipThrough(lesson.last);
}

// Shows the toaster about the finished first upgrade again, unless the player has won more levels since then.
void MetagameFTUE::ResumeFirstUpgrade() {
  if (Backend::UserService::Instance().CurrentLevel > lastLevelOfFirstUpgrade)
    return FTUE::DurationExtensions::SetAsCompleted(FTUEStep::FinishedLevel2Step2WaitForFirstIslandUpgrade);
  IIslandService& island = *ServiceLocator::GetGameService()->Island();
  island.ShowIslandUpgradeCompletedToaster("major1");
  island.IslandUpgradeCompletedForceInput();
}

// Continues the lesson about colours. It begins when the player has built the second major upgrade.
void MetagameFTUE::ResumeColorCustomization() {
  using Steps = FTUE::DurationExtensions;
  // The player has applied a colour, but may not have seen the text that follows.
  if (Steps::IsComplete(FTUEStep::Contextual_CustomizationFirstColorChangeApplyButton) &&
      Steps::TryTrigger(FTUEStep::Contextual_CustomizationFirstColorChangeComplete))
    return;
  IslandUpgrade* secondUpgrade =
      ServiceLocator::GetMetagameService()->IslandService()->FindUpgrade("major2", /*isMajor=*/true);
  if (secondUpgrade && IsMajorBuilt("major2") &&
      Backend::UserService::Instance().CurrentLevel <= lastLevelOfColors &&
      !Steps::IsComplete(FTUEStep::Contextual_CustomizationFirstColorChangeComplete))
    return secondUpgrade->Upgrade();  // plays its animation again, and opens the colour picker
  Steps::SetAsCompleted(FTUEStep::FTUEPlayLevelThreeWait);  // ends the lesson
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
