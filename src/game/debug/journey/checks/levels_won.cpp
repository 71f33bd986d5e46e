// Checks that the game repeats no level that was shown as won, and skips no level.
#include "game/debug/journey/checks/levels_won.h"

#include "engine/system/simulation.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/checks/earnings.h"
#include "game/debug/journey/rule.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/metagame/level_flow/post_game_ui.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/ui_service.h"

namespace QIV::Debug {

namespace {
constexpr int mostTriesAtALevel = 100;

struct LevelInView {
  int start = 0, id = 0, turn = 0;
  Gameplay::GameplayService::States state{};
};

void LevelBegins(Robot& robot, int id) {
  auto& won = robot.OfAccount<LevelsWon>();
  const std::string level = "level " + std::to_string(id);
  robot.Note("begins " + level);
  robot.NoteDelicateMoment();
  if (const int seen = std::max(won.celebrated, won.shown); id <= seen)
    robot.Fail(level + " starts, though level " + std::to_string(seen) + " was already shown as won");
  if (id > won.reached + 1)
    robot.Fail(level + " starts, though the last level won is " + std::to_string(won.reached));
  if (++won.tries > mostTriesAtALevel)
    robot.Fail(level + " was not won in " + std::to_string(mostTriesAtALevel) + " tries");
}

void MeetAccount(Robot& robot, LevelsWon& won) {
  const int level = Backend::UserService::Instance().CurrentLevel;
  const bool isNew = std::exchange(won.isNew, false);
  if (robot.OfAccount<Earnings>().afterFullDisk) {
    // The backend may know of wins that the game couldn't save to the full disk.
    won.reached = std::max(won.reached, level);
    if (isNew) won.shown = level;
  } else if (isNew && level > 0) {
    robot.Fail("a new account has already won " + std::to_string(level) + " levels");
  }
}

void LookAtLevel(Robot& robot) {
  if (Sight::GameIsLoaded() && !robot.AccountId().empty()) MeetAccount(robot, robot.OfAccount<LevelsWon>());

  using States = Gameplay::GameplayService::States;
  Gameplay::GameplayService* level = Sight::Level();
  auto& last = robot.Memory<LevelInView>();
  if (!level) {
    last = {};
    return;
  }
  const LevelInView now{robot.Starts(), level->Level()->LevelId(), level->CurrentTurn().Value(),
                        level->State()};
  const LevelInView before = std::exchange(last, now);
  const bool changed = now.start != before.start || now.id != before.id || now.state != before.state;
  if (changed || now.turn != before.turn) robot.NoteProgress();
  if (level->GameplayMode() != Gameplay::GameplayMode::Standard) return;

  auto& won = robot.OfAccount<LevelsWon>();
  if (changed && now.state == States::Playing) LevelBegins(robot, now.id);
  if (now.state != States::Won) return;
  if (changed) {
    robot.Note("wins level " + std::to_string(now.id));
    robot.NoteDelicateMoment();
    won.reached = std::max(won.reached, now.id);
  }
  using Celebration = Gameplay::EndLevelCelebration;
  if (level->Object().GetBelow<Celebration>()->CurrentState() == Celebration::State::Celebrating &&
      !Engine::Simulation::Killed())
    won.celebrated = std::max(won.celebrated, now.id);
  const Vexo::UIContainer* top = ServiceLocator::GetUIService()->GetTopUIContainer();
  if (won.shown < now.id && dynamic_cast<const Gameplay::UI::PostGameUI*>(top) &&
      !Engine::Simulation::Killed()) {
    robot.NoteDelicateMoment();
    won.shown = now.id;
    won.tries = 0;
  }
}

const Check levelsWonCheck("levels won", LookAtLevel);
const Goal levelGoal("level", /*takesNumber=*/true,
                     [](Robot& robot, int number) { return robot.OfAccount<LevelsWon>().shown >= number; });
}  // namespace

}  // namespace QIV::Debug
