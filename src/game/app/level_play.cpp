/*
 * Plays levels one after another and asks after each how to go on. When gameplay starts,
 * GameplayStarted() loads the level that LevelToPlay() names: a planned one, or else the one after
 * the last won. LevelEnded() stores a win and, after a pause, has AskHowToGoOn() put the question.
 * The answer starts gameplay or the metagame, whose events lead back to the listeners that
 * Initialize() registered.
 */
#include "game/app/level_play.h"

#include "engine/system/settings.h"
#include "game/app/start_screen_ui.h"
#include "game/core/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"
#include "game/util/string_builder.h"

namespace QIV {

using Engine::Listen;
namespace Terms = Loc::ScriptLocalization;
static const Engine::Registered<LevelPlay> registered;

static constexpr const char* lastWon = "last_level_won";
static constexpr float secondsToCelebrate = 2.5f;

namespace {
// 0 means that no level is planned.
struct Plan {
  int first = 0;
};
}  // namespace

void LevelPlay::BeginWith(int level) { Engine::State::Part<Plan>().first = level; }
bool LevelPlay::HasLevelToBeginWith() { return Engine::State::Part<Plan>().first > 0; }

int LevelPlay::LevelToPlay() {
  // Taking the planned level also resets it to 0, so it counts once. After BeginWith(3) with 7 as
  // the last level won, the first call returns 3 and the next 8.
  if (const int first = std::exchange(Engine::State::Part<Plan>().first, 0)) return first;
  return static_cast<int>(Engine::Settings::Int(lastWon)) + 1;
}

void LevelPlay::Initialize(IGameService& root, CameraService& cameraService) {
  game = &root;
  cameras = &cameraService;
  cameraService.SetGameplayCamera(gameplay->GameplayCamera());
  // Fetched before gameplay->Initialize(), which takes this screen as an argument.
  screen = &root.UI()->GetCachedUIContainer<Gameplay::UI::GameplayUI>();
  gameplay->Initialize(*root.Input(), screen.Get());
  gameplay->Object().SetActive(false);
  gameplay->OnLevelEndAnimationStart().RegisterListener(Listen<&LevelPlay::LevelEnded>(this));
  gameplay->OnLevelStarted().RegisterListener(Listen<&LevelPlay::ShowScreenOfLevel>(this));
  gameplay->OnObjectiveUIClosed().RegisterListener(
      Listen<&Gameplay::UI::GameplayUI::RackFinishedScrolling>(screen.Get()));
  root.OnGameplayStarted().RegisterListener(Listen<&LevelPlay::GameplayStarted>(this));
  root.OnMetagameStarted().RegisterListener(Listen<&LevelPlay::MetagameStarted>(this));
}

void LevelPlay::GameplayStarted(Gameplay::GameplayMode mode) {
  auto level = Engine::Load<Gameplay::LevelData>("Levels/" + std::to_string(LevelToPlay()));
  if (!level) level = Engine::Load<Gameplay::LevelData>("Levels/1");  // all are won
  if (auto* screen = game->UI()->GetTopUIContainer()) screen->InstantClose();
  gameplay->Object().SetActive(true);
  cameraOfScreens->SetActive(false);
  cameras->SetCurrentMode(CameraService::CameraMode::Gameplay);
  Vexo::UIService::SetCamera(gameplay->GameplayCamera());
  game->Audio()->PlayMusic(Audio::AudioActionNames::PlayBubbleShooterBackgroundMusic);
  gameplay->StartLevel(std::move(level), mode);
}

void LevelPlay::ShowScreenOfLevel() { screen->Show(*game, *gameplay->RackEvents()); }

void LevelPlay::MetagameStarted() {
  // A pending AskHowToGoOn() could otherwise open its question over the start screen.
  CancelCalls();
  gameplay->Clear();
  gameplay->Object().SetActive(false);
  cameraOfScreens->SetActive(true);
  Vexo::UIService::SetCamera(nullptr);
  game->UI()->GetUIContainer<UI::StartScreenUI>().Show(*game);
}

void LevelPlay::LevelEnded(bool levelWon) {
  won = levelWon;
  const int level = gameplay->Level()->LevelId();
  // Winning an old level again must not lower the record: a win in level 3 leaves a record of 7 as
  // it is.
  if (won && level > Engine::Settings::Int(lastWon)) Engine::Settings::SetInt(lastWon, level);
  CallLater(Listen<&LevelPlay::AskHowToGoOn>(this), secondsToCelebrate);
}

void LevelPlay::AskHowToGoOn() {
  Vexo::GCFree::Strings::StringBuilder name{32}, headline{64};
  name.OverwriteWithFormat(Terms::PreGame::Level(), gameplay->Level()->LevelId());
  headline.OverwriteWithFormat(won ? Terms::PostGame::LevelCompleted() : Terms::PostGame::LevelFailed(),
                               name.ToString());
  // A lost level is planned again even if it lies below the record: after a loss in level 3 with 7
  // won, LevelToPlay() returns 3, not 8. The plan also holds if the player goes to the start
  // screen first.
  if (!won) BeginWith(gameplay->Level()->LevelId());
  answered = false;
  auto& question = game->UI()->GetUIContainer<ConfirmUI2Buttons>();
  question.OnClosed.RegisterListener(Listen<&LevelPlay::QuestionClosed>(this));
  question.Show(
      headline.ToString(), won ? Terms::StartScreen::Play() : Terms::PostGame::Retry(), Terms::Misc::Cancel(),
      {},
      [this](ConfirmUI& dialog) {
        // Set before Close(), because QuestionClosed() reads it and would otherwise start the
        // metagame as well.
        answered = true;
        dialog.Close();
        game->StartGameplay({}, {}, Gameplay::GameplayMode::Standard);
      },
      ConfirmUI::Callback([](ConfirmUI& dialog) { dialog.Close(); }));
}

/// By the second button or the back key: to the start screen.
void LevelPlay::QuestionClosed(Vexo::UIContainer* question) {
  // AskHowToGoOn() registers this listener for each question, so the registration has to end with
  // the question.
  question->OnClosed.DeregisterListener(Listen<&LevelPlay::QuestionClosed>(this));
  if (!answered) game->StartMetagame(won);
}

}  // namespace QIV
