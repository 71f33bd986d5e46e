// The overview of the daily challenge: chest, waypoints, rewards and the button to the next level.
//
// It remembers the challenge and the progress that it showed last: a Snapshot. After a level it first shows
// this snapshot, animates what has changed since, and then leads to the reward, the end popups or the island.
#pragma once
#include "engine/ui/control.h"
#include "game/metagame/events/challenge/daily_challenge_feature_ui_chest_controller.h"
#include "game/metagame/events/challenge/daily_challenge_feature_ui_progress_waypoint.h"
#include "game/metagame/events/challenge/daily_challenges_rewards_controller.h"

namespace QIV::DailyChallenge {

class DailyChallengeFeatureUIContainer : public ThemedPopup {
 public:
  static void Describe(Engine::Description<DailyChallengeFeatureUIContainer>& d) { d.Base<ThemedPopup>(); }

  /// Opens the overview of `challenge` or, if that is empty, of the current challenge. `delay` is in seconds.
  /// Returns false if there is nothing to show.
  bool Show(const std::optional<DailyChallengeVO>& challenge, float delay = 0);
  using ThemedPopup::Show;
  const DailyChallengeVO& Challenge() const { return dailyChallengeVO; }

  void Started() override;

 private:
  DailyChallengeVO dailyChallengeVO;
};

class DailyChallengeFeatureUIController : public ThemedContent {
 public:
  using State = DailyChallengeFeatureUIState;
  struct Snapshot {
    std::optional<DailyChallengeVO> challenge;
    std::optional<DailyChallengePlayerVO> player;
  };
  static void Describe(Engine::Description<DailyChallengeFeatureUIController>& d);
  /// The challenge that the overview showed last. Empty if its theme was already over.
  static const std::optional<DailyChallengeVO>& LastDailyChallenge() { return LastShown().challenge; }
  /// Both members of `seen` must be set.
  static State DetermineState(const Snapshot& seen, const Snapshot& current);

  State CurrentState() const { return state; }

  void Initialize() override;
  void OnClosed() override;
  bool OnBackButtonPressed() override;

  // ---- buttons
  void OnCloseButtonClicked();
  void OnContinueButtonClicked();
  void OnChestClicked();

 private:
  using Step = void (DailyChallengeFeatureUIController::*)();
  static Snapshot& LastShown();
  /// Whether the player can still win the shown theme: it is neither won nor lost, and the challenge isn't
  /// over.
  bool IsThemePlayable() const { return state == State::Default || state == State::StepFinished; }
  Snapshot ChooseWhatToShowFirst(const Snapshot& current) const;
  void SetTexts();
  void Setup(const DailyChallengePlayerVO& progress);
  void ShowTimeLeft();
  void SetButtonsInteractable(bool interactable);
  Engine::Routine RunTimer();

  void ContinueAfterChestAnimation();
  void ShowFarewellAfterChestAndRewards();
  void AnnounceEndOfChallenge();
  void ClaimReward();
  void ShowClaimedReward();
  void ExplainPendingReward();
  void ContinueAfterReward();
  void ShowFarewell(std::string_view termName);
  /// Runs the step when the popup closes, no matter which button was tapped.
  void RunWhenClosed(Vexo::UIContainer& popup, Step step);
  void PopupAboveClosed(Vexo::UIContainer* popup);
  void RunIfOpen(Step step);
  void Close(bool startMetagame);

  // ---- set up by content
  Engine::Ref<Engine::Text> headlineText, descriptionText, rewardsText, buttonText, timerText;
  Engine::Ref<Engine::SceneObject> countdown;  // the time left and its label, shown if IsThemePlayable()
  Engine::Ref<DailyChallengeFeatureUIChestController> chestController;
  Engine::Ref<DailyChallengesRewardsController> rewardsController;
  std::vector<Engine::Ref<Engine::Button>> buttons;  // if the first is disabled, so is the back key
  std::vector<Engine::Ref<DailyChallengeFeatureUIProgressWaypoint>> progressWaypoints;

  DailyChallengeVO challenge;  // the shown challenge, which may have ended by now
  State state = State::Default;
  bool isGamePlayActive = false;  // whether the overview was opened after a level
  Step stepAfterPopup = nullptr;
  int lossAnimationsLeft = 2;  // the animations of chest and rewards
};

}  // namespace QIV::DailyChallenge
