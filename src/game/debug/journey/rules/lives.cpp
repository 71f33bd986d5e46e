// A bad day: now and then the robot gives up one level after another, until it has no lives left. It also
// takes lives that friends have sent.
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/rule.h"
#include "game/debug/journey/thrift.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/gameplay/ui/gameplay_ui.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/player/economy/lives_service.h"
#include "game/services/messages/message_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/confirm_ui.h"

namespace QIV::Debug {

namespace {

/// A bad day ends when the game is restarted. Stored for each account (see Robot::AccountMemory).
struct BadDay {
  int startNumber = 0;  // the value of Robot::StartNumber() when the bad day began
  int levelsToGiveUp = 0;
};

/// Whether the robot has a bad day, and still has levels to give up.
bool IsGivingUp(Robot& robot) {
  const auto& badDay = robot.AccountMemory<BadDay>();
  return badDay.startNumber == robot.StartNumber() && badDay.levelsToGiveUp > 0;
}

bool FriendsHaveSentLives() {
  return !LivesService::Instance().IsAtMaxLives() &&
         MessageService::Instance().HasMessageOfType(MessageService::MessageType::SendLives);
}

/// On a rare bad day, the robot gives up one level for each of its lives, so that it runs out of lives.
/// Returns whether it starts such a level now.
bool PlayLevelToGiveUp(Robot& robot) {
  constexpr float chanceOfBadDay = 0.003f;
  const int lives = LivesService::Instance().Lives;
  const bool hasFinishedTutorial = FTUE::TutorialSteps::IsComplete(FTUE::FTUEStep::FTUEEndFTUE);
  if (!IsGivingUp(robot) && hasFinishedTutorial && robot.Chance(chanceOfBadDay))
    robot.AccountMemory<BadDay>() = {.startNumber = robot.StartNumber(), .levelsToGiveUp = lives};
  return IsGivingUp(robot) && lives > 0 && robot.Tap("MetagameUI/Play");
}

// On the island, the robot sometimes takes lives that friends have sent, or has a bad day.
// Rules of the same rank are tried in alphabetical order, so this one comes first.
const Rule livesErrand(Rule::Rank::Errand, "A matter of lives", [](Robot& robot) {
  constexpr float chanceOfTakingLives = 0.3f;
  const bool hasDailyPlan = robot.DeviceMemory<ThriftyMode>().isOn;  // which leaves no room for this
  if (hasDailyPlan || !dynamic_cast<Metagame::UI::MetagameUI*>(Sight::TopScreen())) return false;
  if (FriendsHaveSentLives() && robot.Chance(chanceOfTakingLives)) return robot.Tap("MetagameUI/Lives");
  return PlayLevelToGiveUp(robot);
});

/// Leaves the level after the first shot, so that the player loses a life. Rules of the same rank are tried
/// in alphabetical order, so this one comes before "shot".
const Rule givingUpRule(Rule::Rank::Shot, "Give up", [](Robot& robot) {
  Gameplay::GameplayService* level = Sight::Level();
  if (!IsGivingUp(robot) || !level || level->GameplayMode() != Gameplay::GameplayMode::Standard) return false;
  const bool hasShot = level->CurrentTurn().Value() != 0;
  if (!hasShot || level->RackIsMoving()) return false;
  const bool isLevelOnTop = dynamic_cast<Gameplay::UI::GameplayUI*>(Sight::TopScreen());
  if (!isLevelOnTop || ServiceLocator::GetInputService()->IsPaused()) return false;
  robot.PressBackKey();  // opens a dialog, in which twoButtonsRule leaves the level
  return true;
});

const ScreenRule<ConfirmUI2Buttons> twoButtonsRule([](Robot& robot, auto&) {
  // In the dialog that asks whether to keep playing, "Cancel" gives up the level.
  if (Sight::Level() && IsGivingUp(robot) && robot.Tap("Cancel"))
    --robot.AccountMemory<BadDay>().levelsToGiveUp;
  else
    robot.Tap("Confirm");
});
}  // namespace

}  // namespace QIV::Debug
