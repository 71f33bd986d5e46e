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
constexpr int maxTriesAtLevel = 100;

/// The level in the previous frame.
struct LevelState {
  int startNumber = 0, id = 0, turn = 0;
  Gameplay::GameplayService::States state{};
};

/// Fails the journey if the level that begins was already won, comes too early, or was tried too often.
void CheckNewLevel(Robot& robot, int id) {
  auto& won = robot.AccountMemory<LevelsWon>();
  const std::string level = "level " + std::to_string(id);
  robot.Note("begins " + level);
  robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
  // A win must not be lost once the player has seen its celebration or its result.
  if (const int lastSeenWin = std::max(won.lastWinCelebrated, won.lastWinShown); id <= lastSeenWin)
    robot.Fail(level + " starts, though level " + std::to_string(lastSeenWin) + " was already shown as won");
  if (id > won.lastWin + 1)
    robot.Fail(level + " starts, though the last level won is " + std::to_string(won.lastWin));
  if (++won.tries > maxTriesAtLevel)
    robot.Fail(level + " was not won in " + std::to_string(maxTriesAtLevel) + " tries");
}

/// Runs in every frame. Fails the journey if a new account has already won levels.
void CheckStartOfAccount(Robot& robot, LevelsWon& won) {
  const int levelsWon = Backend::UserService::Instance().CurrentLevel;
  // After the disk was full, the robot has forgotten its accounts (see Mishaps::ForgetProgressAfterFullDisk).
  // So an account that it sees for the first time needn't be new.
  const bool hasForgottenWins = robot.AccountMemory<Earnings>().diskWasFull;
  if (won.isFirstLook && hasForgottenWins)
    won.lastWinShown = levelsWon;
  else if (won.isFirstLook && levelsWon > 0)
    robot.Fail("a new account has already won " + std::to_string(levelsWon) + " levels");
  won.isFirstLook = false;
  // Even later, the backend may tell the game of wins that the full disk couldn't store.
  if (hasForgottenWins) won.lastWin = std::max(won.lastWin, levelsWon);
}

/// Remembers how much of the win the player has seen: first its celebration, then its result. Ignores the
/// frame in which the game is killed, as the game may not have saved the win.
void UpdateSeenWin(Robot& robot, const Gameplay::GameplayService& level, int id) {
  using Celebration = Gameplay::EndLevelCelebration;
  if (Engine::Simulation::Killed()) return;
  auto& won = robot.AccountMemory<LevelsWon>();
  if (level.Object().FindInSubtree<Celebration>()->CurrentState() == Celebration::State::Celebrating)
    won.lastWinCelebrated = std::max(won.lastWinCelebrated, id);
  const Vexo::UIContainer* top = ServiceLocator::GetUIService()->GetTopUIContainer();
  if (won.lastWinShown < id && dynamic_cast<const Gameplay::UI::PostGameUI*>(top)) {
    robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
    won.lastWinShown = id;
    won.tries = 0;  // from now on, counts the tries at the next level
  }
}

/// Runs in every frame. Follows each level from its start until the player has seen the result.
void CheckLevelsWon(Robot& robot) {
  auto& won = robot.AccountMemory<LevelsWon>();
  if (Sight::GameIsLoaded() && !robot.AccountId().empty()) CheckStartOfAccount(robot, won);

  using States = Gameplay::GameplayService::States;
  Gameplay::GameplayService* level = Sight::Level();
  auto& last = robot.Memory<LevelState>();
  if (!level) {
    last = {};
    return;
  }
  const LevelState before = last;
  const LevelState now{.startNumber = robot.StartNumber(),
                       .id = level->Level()->LevelId(),
                       .turn = level->CurrentTurn().Value(),
                       .state = level->State()};
  last = now;
  const bool hasChanged =
      now.startNumber != before.startNumber || now.id != before.id || now.state != before.state;
  if (hasChanged || now.turn != before.turn) robot.NoteProgress();
  if (level->GameplayMode() != Gameplay::GameplayMode::Standard) return;

  if (hasChanged && now.state == States::Playing) CheckNewLevel(robot, now.id);
  if (now.state != States::Won) return;
  if (hasChanged) {
    robot.Note("wins level " + std::to_string(now.id));
    robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
    won.lastWin = std::max(won.lastWin, now.id);
  }
  UpdateSeenWin(robot, *level, now.id);
}

const Check levelsWonCheck("levels won", CheckLevelsWon);
const Goal levelGoal("level", /*takesNumber=*/true, [](Robot& robot, int number) {
  return robot.AccountMemory<LevelsWon>().lastWinShown >= number;
});
}  // namespace

}  // namespace QIV::Debug
