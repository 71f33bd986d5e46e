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

using States = Gameplay::GameplayService::States;

/// What the robot saw of the open level in the previous frame.
struct LevelState {
  int startNumber = 0;  // the value of Robot::StartNumber()
  int id = 0;
  States state{};
  int turn = 0;
};

/// Fails the journey if the level that begins was already won, comes too early, or was tried too often.
void CheckNewLevel(Robot& robot, int id) {
  auto& wins = robot.AccountMemory<LevelsWon>();
  const std::string level = "level " + std::to_string(id);
  robot.Note("begins " + level);
  robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
  // A win must not be lost once the player has seen its celebration or its result.
  const int lastSeenWin = std::max(wins.lastWinCelebrated, wins.lastWinShown);
  if (id <= lastSeenWin)
    robot.Fail(level + " starts, though level " + std::to_string(lastSeenWin) + " was already shown as won");
  if (id > wins.lastWin + 1)
    robot.Fail(level + " starts, though the last level won is " + std::to_string(wins.lastWin));
  if (++wins.tries > maxTriesAtLevel)
    robot.Fail(level + " was not won in " + std::to_string(maxTriesAtLevel) + " tries");
}

/// Replaces the wins that the robot has forgotten by those that the game has stored.
void CopyWinsFromGame(LevelsWon& wins, int levelsWon) {
  if (wins.isFirstLook) wins.lastWinShown = levelsWon;
  // Even later, the backend may tell the game of wins that the full disk couldn't store.
  wins.lastWin = std::max(wins.lastWin, levelsWon);
}

/// Runs in every frame. Fails the journey if a new account has already won levels.
void CheckStartOfAccount(Robot& robot) {
  auto& wins = robot.AccountMemory<LevelsWon>();
  const int levelsWon = Backend::UserService::Instance().CurrentLevel;
  // When the disk was full, the game may have lost progress. The robot then forgets the wins that it has
  // seen, and only remembers why.
  const bool hasForgottenWins = robot.AccountMemory<Earnings>().diskWasFull;
  if (hasForgottenWins)
    CopyWinsFromGame(wins, levelsWon);
  else if (wins.isFirstLook && levelsWon > 0)
    robot.Fail("a new account has already won " + std::to_string(levelsWon) + " levels");
  wins.isFirstLook = false;
}

/// Remembers how much of the win the player has seen: first its celebration, then its result. Ignores the
/// frame in which the game is killed, as the game may not have saved the win.
void UpdateSeenWin(Robot& robot, const Gameplay::GameplayService& level, int id) {
  using Celebration = Gameplay::EndLevelCelebration;
  if (Engine::Simulation::Killed()) return;
  auto& wins = robot.AccountMemory<LevelsWon>();
  if (level.Object().FindInSubtree<Celebration>()->CurrentState() == Celebration::State::Celebrating)
    wins.lastWinCelebrated = std::max(wins.lastWinCelebrated, id);
  const Vexo::UIContainer* top = ServiceLocator::GetUIService()->GetTopUIContainer();
  if (wins.lastWinShown < id && dynamic_cast<const Gameplay::UI::PostGameUI*>(top)) {
    robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
    wins.lastWinShown = id;
    wins.tries = 0;  // from now on, counts the tries at the next level
  }
}

void RecordWin(Robot& robot, int id) {
  auto& wins = robot.AccountMemory<LevelsWon>();
  robot.Note("wins level " + std::to_string(id));
  robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
  wins.lastWin = std::max(wins.lastWin, id);
}

/// Follows a main level from its start until the player has seen the result. `hasStateChanged` is true in the
/// first frame in which the level is played, won or lost.
void FollowMainLevel(Robot& robot, const Gameplay::GameplayService& level, bool hasStateChanged) {
  const int id = level.Level()->LevelId();
  if (hasStateChanged && level.State() == States::Playing) CheckNewLevel(robot, id);
  if (hasStateChanged && level.State() == States::Won) RecordWin(robot, id);
  if (level.State() == States::Won) UpdateSeenWin(robot, level, id);
}

/// Compares the open level with the previous frame, and follows it if it is a main level.
void FollowLevel(Robot& robot, Gameplay::GameplayService& level) {
  const LevelState before = robot.DeviceMemory<LevelState>();
  const LevelState now{.startNumber = robot.StartNumber(),
                       .id = level.Level()->LevelId(),
                       .state = level.State(),
                       .turn = level.CurrentTurn().Value()};
  robot.DeviceMemory<LevelState>() = now;
  // After a restart of the game, the same level counts as another one.
  const bool isOtherLevel = now.startNumber != before.startNumber || now.id != before.id;
  const bool hasStateChanged = isOtherLevel || now.state != before.state;
  if (hasStateChanged || now.turn != before.turn) robot.NoteProgress();
  const bool isMainLevel = level.GameplayMode() == Gameplay::GameplayMode::Standard;
  if (isMainLevel) FollowMainLevel(robot, level, hasStateChanged);
}

/// Runs in every frame. Checks the account's wins when it is new, and then each level that is played.
void CheckLevelsWon(Robot& robot) {
  if (Sight::GameIsLoaded() && !robot.AccountId().empty()) CheckStartOfAccount(robot);
  if (Gameplay::GameplayService* level = Sight::Level())
    FollowLevel(robot, *level);
  else
    robot.DeviceMemory<LevelState>() = {};
}

const Check levelsWonCheck("levels won", CheckLevelsWon);
const Goal levelGoal("level", /*takesNumber=*/true, [](Robot& robot, int number) {
  return robot.AccountMemory<LevelsWon>().lastWinShown >= number;
});
}  // namespace

}  // namespace QIV::Debug
