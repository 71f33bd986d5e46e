#include "game/metagame/level_flow/level_play.h"

#include "engine/base/state.h"
#include "engine/system/settings.h"
#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/ui/gameplay_ui.h"
#include "game/metagame/dialogs/settings_ui.h"
#include "game/metagame/level_flow/confirm_level_fail_ui.h"
#include "game/metagame/level_flow/post_game_ui.h"
#include "game/metagame/level_flow/ui_helper.h"
#include "game/ui/ui_service.h"

namespace QIV {

using Engine::Listen;
ENGINE_REGISTER(LevelPlay);

static constexpr const char* lastWon = "last_level_won";

namespace {
struct Plan {
  int level = 0;  // 0: the first that is not yet won
};
Plan& PlanState() { return Engine::State::Part<Plan>(); }
int CurrentLevel() {
  return PlanState().level > 0 ? PlanState().level : static_cast<int>(Engine::Settings::Int(lastWon)) + 1;
}
}  // namespace

void LevelPlay::BeginWith(int level) { PlanState().level = level; }
bool LevelPlay::HasLevelToBeginWith() { return PlanState().level > 0; }

void LevelPlay::Initialize(IGameService& root) {
  game = &root;
  auto& hud = root.UI()->GetCachedUIContainer<Gameplay::UI::GameplayUI>();
  hud.OnSettingsWanted.RegisterListener(Listen<&LevelPlay::ShowSettings>(this));
  hud.OnQuitWanted.RegisterListener(Listen<&LevelPlay::QuitGameplay>(this));
  root.OnMetagameStarted().RegisterListener(Listen<&LevelPlay::MetagameStarted>(this));
}

Gameplay::LevelSetup LevelPlay::LevelToPlay(Gameplay::GameplayMode) {
  const auto load = [](int level) {
    return Engine::Load<Gameplay::LevelData>("Levels/" + std::to_string(level));
  };
  if (auto data = load(CurrentLevel())) return {data};
  return {load(PlanState().level = 1)};  // all are won: once more from the beginning
}

void LevelPlay::LevelBegan(const Gameplay::LevelStart&) { cameraOfScreens->SetActive(false); }

/// There is no shop that sells bubbles, so the offer is declined.
void LevelPlay::OfferContinue(const Gameplay::ContinueOffer& offer) {
  offer.answer.OnCanceledDesperateBuy().CallListeners();
}

void LevelPlay::GrantWin(const Gameplay::LevelResult& result) {
  if (result.mode != Gameplay::GameplayMode::Standard) return;
  const int won = CurrentLevel();
  if (PlanState().level > 0) PlanState().level = won + 1;
  if (won <= Engine::Settings::Int(lastWon)) return;
  Engine::Settings::SetInt(lastWon, won);
  Engine::Settings::Save();
}

Vexo::UIContainer* LevelPlay::ShowResult(const Gameplay::LevelResult& result) {
  if (!result.won) {
    auto& screen = game->UI()->GetUIContainer<Gameplay::UI::ConfirmLevelFailUI>();
    screen.Show(*game);
    return &screen;
  }
  constexpr float afterBanner = 0.1f;  // seconds
  auto& screen = game->UI()->GetUIContainer<Gameplay::UI::PostGameUI>();
  screen.PrepareContent(*game, result.level, result.finalScore);
  screen.ShowDelayed(afterBanner);
  return &screen;
}

void LevelPlay::ShowSettings() {
  auto& settings = game->UI()->GetUIContainer<SettingsUI>();
  settings.OnQuitWanted.RegisterListener(Listen<&LevelPlay::QuitGameplay>(this));
  settings.Show(*game, /*gameplay=*/true);
}

void LevelPlay::QuitGameplay() { UI::UIHelper::QuitGameplay(*game); }

void LevelPlay::MetagameStarted() {
  if (game->LevelFinishedEventNeedsFiring()) {
    game->SetLevelFinishedEventNeedsFiring(false);
    return game->StartGameplay({}, {}, Gameplay::GameplayMode::Standard);
  }
  cameraOfScreens->SetActive(true);
  Vexo::UIService::SetCamera(nullptr);
  game->Audio()->PlayMusic(Audio::AudioActionNames::PlayMetagameBackgroundMusic);
  OnStartScreenWanted.CallListeners();
}

}  // namespace QIV
