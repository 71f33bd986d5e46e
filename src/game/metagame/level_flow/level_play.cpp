#include "game/metagame/level_flow/level_play.h"

#include "engine/base/state.h"
#include "engine/system/settings.h"
#include "game/app/start_screen_ui.h"
#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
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
  root.Gameplay()->OnLevelStarted().RegisterListener(Listen<&LevelPlay::LevelStarted>(this));
  root.OnMetagameStarted().RegisterListener(Listen<&LevelPlay::MetagameStarted>(this));
}

Engine::Asset<Gameplay::LevelData> LevelPlay::GetCurrentLevelData(Gameplay::GameplayMode) {
  const auto load = [](int level) {
    return Engine::Load<Gameplay::LevelData>("Levels/" + std::to_string(level));
  };
  if (auto data = load(CurrentLevel())) return data;
  return load(PlanState().level = 1);  // all are won: once more from the beginning
}

void LevelPlay::ToNextLevel() {
  const int won = CurrentLevel();
  if (PlanState().level > 0) PlanState().level = won + 1;
  if (won <= Engine::Settings::Int(lastWon)) return;
  Engine::Settings::SetInt(lastWon, won);
  Engine::Settings::Save();
}

void LevelPlay::LevelStarted() { cameraOfScreens->SetActive(false); }

void LevelPlay::MetagameStarted() {
  if (game->LevelFinishedEventNeedsFiring()) {
    game->SetLevelFinishedEventNeedsFiring(false);
    return game->StartGameplay({}, {}, Gameplay::GameplayMode::Standard);
  }
  cameraOfScreens->SetActive(true);
  Vexo::UIService::SetCamera(nullptr);
  game->Audio()->PlayMusic(Audio::AudioActionNames::PlayMetagameBackgroundMusic);
  game->UI()->GetUIContainer<UI::StartScreenUI>().Show(*game);
}

}  // namespace QIV
