/*
 * Shows the result of a won level and leads the player back to the metagame. PrepareContent fills
 * the whole screen and resets the score counter, and Update then raises the score frame by frame
 * while the screen is open. An event level swaps the standard panel for the event's own, and the
 * score is drawn on whichever is active. Leaving goes through StartMetagame, while Closed finishes
 * the tutorial steps and silences the fireworks.
 */
#include "game/metagame/level_flow/post_game_ui.h"

#include "engine/animate/ease.h"
#include "engine/scene/frame.h"
#include "game/core/audio/audio_action_names.h"
#include "game/events/collection/collection_event_service.h"
#include "game/events/i_event_screens.h"
#include "game/gameplay/contracts/i_game_objective_tracker.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/metagame/level_flow/ui_helper.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/data_cortex_flow_element_component.h"
#include "game/tutorial/steps.h"
#include "game/ui/sprite_configuration.h"
#include "game/ui/widgets/grouped_digits.h"
#include "game/util/script_localization.h"

namespace QIV::Gameplay::UI {

using Audio::AudioActionNames;
namespace Loca = Loc::ScriptLocalization;
using Backend::UserService;
using FTUE::DataCortexFTUEEvent;
using FTUE::FTUEStep;
using FTUE::TutorialSteps;
ENGINE_REGISTER(PostGameUI);

namespace {
/// A tutorial step that ends when the player leaves this screen after one of the first levels.
struct PostGameStep {
  // Compared with UserService's CurrentLevel, which has already moved on, so 2 means that level 2
  // was just won.
  int currentLevel;
  FTUEStep step;
  DataCortexFTUEEvent event;

  void CompleteIfDue() const {
    if (UserService::Instance().CurrentLevel != currentLevel) return;
    TutorialSteps::SetAsCompleted(step);
    FTUE::DataCortexFlowElementComponent::FireEvent(event);
  }
};
// Completed in StartMetagame, before the level is left; the steps below wait for Closed.
constexpr PostGameStep stepOnContinue{1, FTUEStep::StartLevel1Step6, DataCortexFTUEEvent::PostGameContinue1};
constexpr PostGameStep stepsOnClosed[] = {
    {2, FTUEStep::FinishedLevel2PostGameContinue, DataCortexFTUEEvent::PostGameContinue2},
    {3, FTUEStep::FinishedLevel3Step4, DataCortexFTUEEvent::PostGameContinue3},
    {4, FTUEStep::StartedLevel4Step3, DataCortexFTUEEvent::PostGameContinue4},
    {5, FTUEStep::StartedLevel5Step4, DataCortexFTUEEvent::PostGameContinue5}};
}  // namespace

// Lists what content may set or call. A field set by content must be added here, while runtime
// state such as gameService stays out.
void PostGameUI::Describe(Engine::Description<PostGameUI>& d) {
  using P = PostGameUI;
  d.Base<UIContainer>()
      .Fields<&P::headingWin, &P::scoreText, &P::coinText, &P::coinContainer, &P::standardWinContainer,
              &P::collectionEventUI, &P::standardHardLevelSceneObjects, &P::goal, &P::background,
              &P::goalProgress, &P::gameModeConfiguration, &P::secondsToCount>()
      .Operations<&P::OnContinueButtonClicked, &P::FireworksBurst>();
}

void PostGameUI::PrepareContent(IGameService& game, const LevelData& level, int points, int coins) {
  // Stored first, because DrawHeading and the later callbacks read it.
  gameService = &game;
  DrawHeading();
  goal->SetSprite(gameModeConfiguration->ReachedPictureOf(level.GameMode(), &level.RackData()));
  IGameObjectiveTrackerReadOnly& objective = game.Gameplay()->ObjectiveTracker();
  goalProgress->Set(objective.Progress(objective.TargetValue()));  // a won level has reached its target
  standardHardLevelSceneObjects.ToggleVisualsByLevelDifficulty(
      UserService::Instance().IsHardLevel(level.LevelId()), game.Gameplay()->GameplayMode());
  background->SetSprite(SpriteConfiguration::Instance()->PostGameBackground());
  coinContainer->SetActive(coins > 0);
  QIV::UI::AppendGrouped(digits.Clear(), coins).Draw(*coinText);

  auto& event = CollectionEventService::Instance();
  // The event must be playable, the level must have been started from the collection screen, and
  // the mode must match; otherwise the standard panel is used.
  const bool showsEventPanel = event.IsAllowedToPlay() && game.StartedGameplayFromCollectionUI() &&
                               game.Gameplay()->GameplayMode() == GameplayMode::CollectionEvent;
  // Must be set before DrawScore runs, which picks its text by whether this container is active.
  standardWinContainer->SetActive(!showsEventPanel);
  collectionEventUI->Object().SetActive(showsEventPanel);
  if (showsEventPanel) {
    // Reuses the finished heading, so DrawHeading has to come earlier.
    collectionEventUI->Show(coins, headingWin->Value(), level.LevelId());
    event.SetCollectionEventFTUEUIShown();  // the player needs no introduction to the event any more
  }
  score = points;
  shownScore = -1;  // forces a redraw
  secondsCounted = 0;
  // Replaces the score of an earlier level at once. If the new score is 0, the count is already
  // complete and Update does nothing.
  DrawScore(0);
}

/// Shows "Level 12 done!" or, after an event level, the same text without a number.
void PostGameUI::DrawHeading() {
  // CurrentLevel is already the index of the next level. As indices begin at 0, it equals the number of the
  // won level.
  const bool isNumbered = gameService->Gameplay()->GameplayMode() == GameplayMode::Standard;
  const std::string levelText = isNumbered ? std::to_string(UserService::Instance().CurrentLevel) : "";
  heading.OverwriteWithFormat(Loca::PostGame::LevelCompleted(), std::string_view(levelText));
  std::string headingText(heading.ToString());
  // Without a number, the heading has two spaces in a row.
  if (const std::size_t gap = headingText.find("  "); gap != headingText.npos) headingText.erase(gap, 1);
  headingWin->Set(headingText);
}

void PostGameUI::DrawScore(int points) {
  if (points == shownScore) return;
  shownScore = points;
  // Empties the buffer first, as it still holds the coins or the previous score.
  QIV::UI::AppendGrouped(digits.Overwrite(std::string_view()), points);
  scoreBuilder.OverwriteWithFormat(Loca::PostGame::Score(), std::string_view(digits.ToString()))
      .Draw(standardWinContainer->ActiveSelf() ? *scoreText : collectionEventUI->ScoreText());
}

void PostGameUI::Opened() {
  UIContainer::Opened();
  if (gameService->Gameplay()->GameplayMode() == GameplayMode::Standard)
    FTUE::FireLevelEvent(FTUE::LevelEvent::LevelWonPostGameScreen, UserService::Instance().LastFinishedLevel);
  gameService->Audio()->StopSound(AudioActionNames::PauseBubbleShooterBackgroundMusic);
  Audio::PlaySound(AudioActionNames::PlayGameWonSound);
}

void PostGameUI::Update() {
  // Counting waits until the screen is fully open and ends once the final score is drawn.
  if (CurrentState() != State::Open || shownScore == score) return;
  secondsCounted += Engine::Frame::Delta();
  // With 0.9 seconds to count, progress is 0.5 after 0.45 seconds and stays at 1 from 0.9 seconds
  // on, so a long frame can't overshoot the score.
  const float progress = std::min(secondsCounted / secondsToCount, 1.f);
  // Rounds instead of truncating, so that a product such as 499.99 ends at 500 and not at 499.
  DrawScore(
      static_cast<int>(std::lround(Engine::Eased(Engine::Ease::Out, progress) * static_cast<float>(score))));
}

// Plays one sound for each call, however many rockets burst.
void PostGameUI::FireworksBurst(int) { Audio::PlaySound(AudioActionNames::PlayGameWonFireworksSound); }

// If the challenge introduction appears, StartMetagame is left to its callback, and only the click
// sound plays here. Otherwise the metagame starts at once. The back button takes the same path.
void PostGameUI::OnContinueButtonClicked() {
  if (IEventScreens::Get().ShowChallengeIntroduction([this] { StartMetagame(); }))
    Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  else
    StartMetagame();
}

void PostGameUI::StartMetagame() {
  stepOnContinue.CompleteIfDue();
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  // After a level started from the collection screen, this screen closes itself before the level
  // is left.
  if (gameService->StartedGameplayFromCollectionUI()) Close();
  QIV::UI::UIHelper::LeaveFinishedLevel(*gameService, /*levelWon=*/true);
}

void PostGameUI::Closed() {
  // The levels in the table differ, so at most one step is due.
  for (const PostGameStep& step : stepsOnClosed) step.CompleteIfDue();
  // The bursts start this sound, and it could otherwise go on after the screen is gone.
  gameService->Audio()->StopSound(AudioActionNames::StopGameWonFireworksSound);
  UIContainer::Closed();
}

}  // namespace QIV::Gameplay::UI
