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
using FTUE::TutorialSteps;

ENGINE_REGISTER(MetagameFTUE, WaitForIslandFlowElementComponent);

/// Tutorial steps that lead the player from the island through other screens, to a task such as buying a pet.
/// Arrows show where to tap. A tap at the last arrow does the task or, at the play button, only begins it.
struct MetagameFTUE::Lesson {
  FTUEStep firstStep, lastArrowStep, lastStep;
  /// Whether the player has already done the task, or can't do it now. Null for lessons that lead to the play
  /// button, whose task is to win the level.
  bool (*isTaskDone)() = nullptr;
  /// Shows what comes after the task, if that was interrupted. If null, the rest of the lesson is skipped.
  void (*continueAfterTask)() = nullptr;

  bool LeadsToPlayButton() const { return !isTaskDone; }
  bool IsTaskDone() const { return isTaskDone && isTaskDone(); }
};

namespace {
constexpr int maxTimesResumed = 3;    // a lesson that is stuck more often is skipped
constexpr float secondsForLogin = 5;  // how long a lesson waits for the login
constexpr int lastLevelOfFirstUpgrade = 1, lastLevelOfColors = 2;
constexpr FTUEStep lastStepOfUpgradeLesson = FTUEStep::FinishedLevel2Step2WaitForFirstIslandUpgrade,
                   lastStepOfColorLesson = FTUEStep::FTUEPlayLevelThreeWait;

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

/// Returns the second major upgrade, whose colour the player chooses in the tutorial. Null if it isn't built,
/// or if the player has won too many levels since then.
IslandUpgrade* FindUpgradeToColour() {
  const bool isTimeForColours = Backend::UserService::Instance().CurrentLevel <= lastLevelOfColors;
  if (!isTimeForColours || !IsMajorBuilt("major2")) return nullptr;
  return ServiceLocator::GetMetagameService()->IslandService()->FindUpgrade("major2", /*isMajor=*/true);
}

/// Plays the building animation of the upgrade again, which ends with the colour picker.
void ReopenColourPicker(IslandUpgrade& builtUpgrade) { builtUpgrade.Upgrade(); }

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
      {.firstStep = Step::IntroductionToThePetShop1,
       .lastArrowStep = Step::IntroductionToThePetShop3,
       .lastStep = Step::IntroductionToThePetShop5WaitForpPetUnlockZoom,
       .isTaskDone = OwnsFirstPet},
      {.firstStep = Step::StartLevel1Step1,
       .lastArrowStep = Step::StartLevel1Step1,
       .lastStep = Step::StartLevel1Step6},
      {.firstStep = Step::FinishedLevel2IslandUpgradeXPButton,
       .lastArrowStep = Step::FinishedLevel2IslandUpgradeOrderBoard,
       .lastStep = lastStepOfUpgradeLesson,
       .isTaskDone = [] { return IsMajorBuilt("major1"); },
       .continueAfterTask = ResumeFirstUpgrade},
      {.firstStep = Step::StartLevel2Step1,
       .lastArrowStep = Step::StartLevel2Step1,
       .lastStep = Step::FinishedLevel2PostGameContinue},
      {.firstStep = Step::Customization_WaitForXPButton,
       .lastArrowStep = Step::CustomizationFinishedIslandUpgradeOrderBoard,
       .lastStep = lastStepOfColorLesson,
       .isTaskDone = [] { return IsMajorBuilt("major2") || !IsMajorBuilt("major1"); },
       .continueAfterTask = ResumeColorCustomization},
      {.firstStep = Step::FTUEPlayLevelThree,
       .lastArrowStep = Step::FTUEPlayLevelThree,
       .lastStep = Step::StartedLevel3Step3},
      {.firstStep = Step::PetShopIntro2Step1,
       .lastArrowStep = Step::FTUEBuySecondPet,
       .lastStep = Step::PetShopIntro2Step5WaitForPetUnlockZoom,
       .isTaskDone = OwnsSecondPet},
      {.firstStep = Step::FTUEPlayLevelFour,
       .lastArrowStep = Step::FTUEPlayLevelFour,
       .lastStep = Step::StartedLevel4Step3},
      {.firstStep = Step::FTUEPlayLevelFive,
       .lastArrowStep = Step::FTUEPlayLevelFive,
       .lastStep = Step::StartedLevel5Step3},
      {.firstStep = Step::FinishedLevel9PetFeedingButton,
       .lastArrowStep = Step::FinishedLevel9PetFeedingButton,
       .lastStep = Step::PetFeedingTap,
       .isTaskDone = CannotFeed},
      {.firstStep = Step::FTUEFreeDailyDiamonds1,
       .lastArrowStep = Step::FTUEFreeDailyDiamonds3,
       .lastStep = Step::FTUEFreeDailyDiamonds5,
       .isTaskDone = HasClaimedFreeGems},
  };
  return lessons;
}

// Returns the lesson that contains the current step of the main flow, or null.
const MetagameFTUE::Lesson* MetagameFTUE::CurrentLesson() const {
  if (ftueService->CurrentState() != Vexo::FTUE::FTUEService::State::FlowElementActive) return nullptr;
  const int current = ftueService->IndexOf(ftueService->CurrentlyActiveFTUEFlowStep());
  for (const Lesson& lesson : Lessons())
    if (ftueService->IndexOf(lesson.firstStep) <= current && current <= ftueService->IndexOf(lesson.lastStep))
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
  HoldButtonsBetweenSteps();  // so that a quick tap can't disturb the change to the next step
  // When the island has been at rest for a moment, the tutorial won't go on by itself. If something has
  // interrupted it, the next two calls repair that.
  const bool mayNeedHelp = HasRestedLongEnough();
  if (mayNeedHelp) GrantMissedTutorialReward();
  if (const Lesson* lesson = CurrentLesson()) ContinueLesson(*lesson, mayNeedHelp);
}

// Once after each start of the game, grants the tutorial's reward if the player has seen but not received it.
void MetagameFTUE::GrantMissedTutorialReward() {
  if (askedForReward || !ftueService->IsOnline()) return;
  askedForReward = true;
  FTUE::RewardGrantingFlowElement::GrantIfOwed();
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

// A lesson leads the player to one task, such as buying a pet, with arrows that show where to tap. Skips the
// steps that the player no longer needs. If something has interrupted the lesson, resumes it.
void MetagameFTUE::ContinueLesson(const Lesson& lesson, bool mayNeedHelp) {
  if (MayHaveWonLevels(lesson, mayNeedHelp)) {
    const bool hasSkippedSteps = SkipStepsOfWonLevels();
    if (hasSkippedSteps) return;
  }
  const bool wasTaskDoneWithoutArrows = ShowsArrows(lesson) && lesson.IsTaskDone();
  if (wasTaskDoneWithoutArrows) return SkipArrows(lesson);
  if (mayNeedHelp && IsStuck(lesson)) {
    secondsAtRest = 0;
    Resume(lesson);
  }
}

// Whether the player may have won levels since the lesson began. This can happen if the lesson leads to the
// play button, or if it waits in vain for a connection.
bool MetagameFTUE::MayHaveWonLevels(const Lesson& lesson, bool mayNeedHelp) const {
  return lesson.LeadsToPlayButton() || (mayNeedHelp && WaitsInVainForService());
}

// Skips the steps up to the last level that the player has won. Returns whether there were any.
bool MetagameFTUE::SkipStepsOfWonLevels() {
  const FTUEStep stepBefore = ftueService->CurrentlyActiveFTUEFlowStep();
  ftueService->SkipStepsOfPassedLevels(Backend::UserService::Instance().CurrentLevel);
  return ftueService->CurrentlyActiveFTUEFlowStep() != stepBefore;
}

// False after the last arrow. By then the player has done the lesson's task, and the lesson ends by itself.
bool MetagameFTUE::ShowsArrows(const Lesson& lesson) const {
  const FTUEStep step = ftueService->CurrentlyActiveFTUEFlowStep();
  return ftueService->IndexOf(step) <= ftueService->IndexOf(lesson.lastArrowStep);
}

// For a player who has done the task without the arrows. Skips the whole lesson, unless it has something to
// show after the task.
void MetagameFTUE::SkipArrows(const Lesson& lesson) {
  ftueService->SkipThrough(lesson.continueAfterTask ? lesson.lastArrowStep : lesson.lastStep);
}

// Whether the current step needs the backend or the store, but the player doesn't get logged in.
bool MetagameFTUE::WaitsInVainForService() const {
  const bool loginMayCome =
      ServiceLocator::GetBackendService()->IsOnline() && secondsAtRest < secondsForLogin;
  return !loginMayCome && ftueService->WaitsForBackendOrStore();
}

// Whether the lesson has begun, but can't continue. Call this only while the island is at rest: the lesson
// should have opened a screen by now.
bool MetagameFTUE::IsStuck(const Lesson& lesson) const {
  const bool hasBegun = ftueService->CurrentlyActiveFTUEFlowStep() != lesson.firstStep;
  const bool isHintShown = !ftueService->CurrentAndNextContextuals().empty();  // the lesson waits for its end
  if (!hasBegun || isHintShown) return false;
  return !lesson.LeadsToPlayButton() || MustPointToPlayButtonAgain(lesson);
}

// A lesson about the play button waits until the player wins a level. A player who has already started a
// level needs no more arrows for that. Other players see them a second time, but not more often.
bool MetagameFTUE::MustPointToPlayButtonAgain(const Lesson& lesson) const {
  const bool wasRepeated = timesResumed.ContainsKey(lesson.firstStep);
  return !playedALevel && !wasRepeated;
}

// Starts the lesson again or, if the player has done its task, continues after that. Skips a lesson that gets
// stuck each time.
void MetagameFTUE::Resume(const Lesson& lesson) {
  int timesBefore = 0;
  timesResumed.TryGetValue(lesson.firstStep, timesBefore);
  timesResumed.Set(lesson.firstStep, timesBefore + 1);
  if (timesBefore >= maxTimesResumed)
    ftueService->SkipThrough(lesson.lastStep);
  else if (!lesson.IsTaskDone())
    ftueService->RewindTo(lesson.firstStep);
  else if (lesson.continueAfterTask)
    lesson.continueAfterTask();
  else
    ftueService->SkipThrough(lesson.lastStep);
}

// Shows the toaster about the finished first upgrade again, unless the player has won more levels since then.
void MetagameFTUE::ResumeFirstUpgrade() {
  if (Backend::UserService::Instance().CurrentLevel > lastLevelOfFirstUpgrade)
    return TutorialSteps::SetAsCompleted(lastStepOfUpgradeLesson);
  IIslandService& island = *ServiceLocator::GetGameService()->Island();
  island.ShowIslandUpgradeCompletedToaster("major1");
  island.IslandUpgradeCompletedForceInput();
}

// In this lesson, the player builds the second major upgrade, chooses its colour and reads a last text. This
// is called when the upgrade is built, or can't be built now. Shows what comes next, or ends the lesson.
void MetagameFTUE::ResumeColorCustomization() {
  constexpr FTUEStep chooseColour = FTUEStep::Contextual_CustomizationFirstColorChangeApplyButton;
  constexpr FTUEStep readLastText = FTUEStep::Contextual_CustomizationFirstColorChangeComplete;
  IslandUpgrade* upgradeToColour = FindUpgradeToColour();
  if (TutorialSteps::IsComplete(readLastText))
    TutorialSteps::SetAsCompleted(lastStepOfColorLesson);
  else if (TutorialSteps::IsComplete(chooseColour))
    TutorialSteps::Trigger(readLastText);
  else if (upgradeToColour)
    ReopenColourPicker(*upgradeToColour);
  else
    TutorialSteps::SetAsCompleted(lastStepOfColorLesson);  // no colour can be chosen, so nothing can follow
}

// During the main tutorial, the island's buttons ignore taps until the island has been at rest for a moment.
// So a quick tap can't disturb the change to the next step. The buttons also ignore taps while something
// waits to be shown, such as a new pet.
void MetagameFTUE::HoldButtonsBetweenSteps() {
  MetagameService& metagame = *ServiceLocator::GetMetagameService();
  const bool areButtonsHeld = !TutorialSteps::IsComplete(FTUEStep::FTUEEndFTUE) &&
                              (secondsAtRest < secondsAtRestBeforeRepair || metagame.HasYetToShow());
  metagame.UI()->Get<Engine::CanvasGroup>()->SetTakesHits(!areButtonsHeld);
}

// Explains the pet shop, except during the main tutorial, which has its own arrows there.
void MetagameFTUE::IntroducePetList() {
  if (TutorialSteps::IsComplete(FTUEStep::FTUEEndFTUE) &&
      ftueService->ArrowHolder(FTUE::ArrowID::PetListUICloseButton))
    TutorialSteps::Trigger(FTUEStep::ContextualIntroToThePetList);
}

void WaitForIslandFlowElementComponent::Update() {
  if (waiting && MetagameFTUE::IslandIsAtRest()) Complete();
}

}  // namespace QIV::Metagame
