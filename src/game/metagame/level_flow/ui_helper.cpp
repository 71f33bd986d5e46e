#include "game/metagame/level_flow/ui_helper.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/i_game_service.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/events/i_event_screens.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/metagame/level_flow/gameplay_pet.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV::UI {

void UIHelper::QuitGameplay(IGameService& game) {
  namespace Text = Loc::ScriptLocalization::Gameplay;
  if (game.Gameplay()->CurrentTurn() < 1) return ConfirmedQuitGameplay(game);
  const auto quit = [game = Engine::Ref<IGameService>(&game)] { ConfirmedQuitGameplay(*game); };
  if (game.Gameplay()->GameplayMode() == Gameplay::GameplayMode::DailyChallenge &&
      IEventScreens::Get().ShowDontLeave(quit))
    return;
  game.UI()->GetUIContainer<ConfirmUI2Buttons>().Show(
      Text::QuitHeadline(), Loc::ScriptLocalization::Settings::KeepPlaying(), Text::GiveUp(),
      // The first text warns that a life will be lost.
      LevelPlay::Current().TookLife() ? Text::QuitText() : Text::QuitTextEvent(),
      [](ConfirmUI& dialog) { dialog.Close(); },
      [quit](ConfirmUI& dialog) {
        dialog.Close();
        quit();
      });
}

/// A player who quits before the first turn is over gets the life back. After that, the level counts as lost.
void UIHelper::ConfirmedQuitGameplay(IGameService& game) {
  if (Vexo::LoadingScreen::State() == Vexo::LoadingScreen::States::Show) return;  // already leaving
  const bool hasEndedTurn = game.Gameplay()->CurrentTurn() > 0;
  if (hasEndedTurn)
    ++Backend::UserService::Instance().LostLevels;
  else
    LevelPlay::Current().ReturnLifeIfLeftEarly();
  FTUE::FireLevelEvent(FTUE::LevelEvent::LevelQuit, Backend::UserService::Instance().CurrentLevel);
  const bool hasLostChallengeLevel =
      hasEndedTurn && game.Gameplay()->GameplayMode() == Gameplay::GameplayMode::DailyChallenge;
  if (!hasLostChallengeLevel) return game.StartMetagame(/*levelWon=*/false);
  // A lost level of a daily challenge leads to the challenge's own screen, not to the island.
  game.UI()->CloseAllPopups();
  DailyChallengeService::Instance().Quit();
}

void UIHelper::LeaveFinishedLevel(IGameService& game, bool levelWon) {
  if (!game.StartedGameplayFromCollectionUI()) return game.StartMetagame(levelWon);
  if (IEventScreens::Get().ShowCollectionMain())  // this screen has the same music as the island
    return game.Audio()->PlayMusic(Audio::AudioActionNames::PlayMetagameBackgroundMusic);
  using Loc::ScriptLocalization::Get;
  auto& dialog = game.UI()->GetUIContainer<ConfirmUI>();
  dialog.Show(Get("CollectionEvent/EventOverHeader"), Get("CollectionEvent/EventOverText"), /*confirm=*/{},
              /*cancel=*/{},
              /*confirmOnly=*/true);
  dialog.OnClosed.RegisterOnce([game = Engine::Ref<IGameService>(&game), levelWon](Vexo::UIContainer*) {
    if (game) game->StartMetagame(levelWon);
  });
}

}  // namespace QIV::UI
