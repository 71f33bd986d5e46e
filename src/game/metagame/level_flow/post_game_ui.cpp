#include "game/metagame/level_flow/post_game_ui.h"

#include "engine/animate/ease.h"
#include "engine/scene/frame.h"
#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/contracts/i_game_objective_tracker.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/ui/widgets/grouped_digits.h"
#include "game/util/script_localization.h"

namespace QIV::Gameplay::UI {

using Audio::AudioActionNames;
namespace Loca = Loc::ScriptLocalization;
ENGINE_REGISTER(PostGameUI);

void PostGameUI::Describe(Engine::Description<PostGameUI>& d) {
  using P = PostGameUI;
  d.Base<UIContainer>()
      .Fields<&P::headingWin, &P::scoreText, &P::goal, &P::goalProgress, &P::gameModeConfiguration, &P::secondsToCount>()
      .Operations<&P::OnContinueButtonClicked, &P::FireworksBurst>();
}

void PostGameUI::PrepareContent(IGameService& game, const LevelData& level, int points) {
  gameService = &game;
  // The id of an event level means nothing to the player.
  const bool numbered = game.Gameplay()->GameplayMode() == GameplayMode::Standard;
  const std::string levelText = numbered ? std::to_string(level.LevelId()) : "";
  heading.OverwriteWithFormat(Loca::PostGame::LevelCompleted(), std::string_view(levelText))
      .Draw(*headingWin);
  goal->SetSprite(gameModeConfiguration->ReachedPictureOf(level.GameMode(), &level.RackData()));
  const IGameObjectiveTrackerReadOnly& objective = game.Gameplay()->ObjectiveTracker();
  goalProgress->Set(objective.Progress(objective.TargetValue()));
  score = points;
  counted = 0;
  DrawScore(0);
}

void PostGameUI::DrawScore(int points) {
  if (points == shownScore) return;
  shownScore = points;
  QIV::UI::AppendGrouped(digits.Overwrite(std::string_view()), points);
  scoreBuilder.OverwriteWithFormat(Loca::PostGame::Score(), std::string_view(digits.ToString())).Draw(*scoreText);
}

void PostGameUI::Opened() {
  UIContainer::Opened();
  gameService->Audio()->StopSound(AudioActionNames::PauseBubbleShooterBackgroundMusic);
  Audio::PlaySound(AudioActionNames::PlayGameWonSound);
}

void PostGameUI::Update() {
  if (CurrentState() != State::Open || shownScore == score) return;
  counted += Engine::Frame::Delta();
  const float part = std::min(counted / secondsToCount, 1.f);
  DrawScore(
      static_cast<int>(std::lround(Engine::Eased(Engine::Ease::Out, part) * static_cast<float>(score))));
}

void PostGameUI::FireworksBurst(int) { Audio::PlaySound(AudioActionNames::PlayGameWonFireworksSound); }

void PostGameUI::OnContinueButtonClicked() {
  Audio::PlaySound(AudioActionNames::PlayUISelectionSound);
  gameService->StartMetagame(true);
}

void PostGameUI::Closed() {
  gameService->Audio()->StopSound(AudioActionNames::StopGameWonFireworksSound);
  UIContainer::Closed();
}

}  // namespace QIV::Gameplay::UI
