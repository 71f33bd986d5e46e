// In a level, the robot makes the moves that RobotPlayer chooses, and sometimes opens the settings.
#include "engine/render/camera.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/rule.h"
#include "game/debug/robot_player.h"

namespace QIV::Debug {

namespace {
constexpr float fingerDistance = 4;        // units from the launcher, so that the finger stays on the screen
constexpr float tremblingDegrees = 0.75f;  // so that a lost level goes differently next time
constexpr float chanceOfSettings = 0.02f;

bool Shoot(Robot& robot) {
  Gameplay::GameplayService* level = Sight::Level();
  if (!level || !dynamic_cast<Gameplay::UI::GameplayUI*>(Sight::OpenTopScreen()) ||
      ServiceLocator::GetInputService()->IsPaused())
    return false;
  RobotHand idle;  // unused: `player` only decides, and the robot taps
  const RobotPlayer player(*level, idle, robot.Memory<Handicap>(), /*luck=*/robot.Presses());
  if (!player.Ready()) return false;
  if (robot.Chance(chanceOfSettings) && robot.Tap("GameplayUI/Settings")) return true;

  const RobotPlayer::Move move = player.Decide();
  if (move.kind == RobotPlayer::Move::Kind::Swap && robot.Tap("Swap/Button")) return true;
  if (move.kind == RobotPlayer::Move::Kind::Sacrifice && robot.Tap("ChargeBar/Touch")) return true;
  const RobotPlayer::Shot shot = move.kind == RobotPlayer::Move::Kind::Shoot ? move.shot : player.Choose();
  const float degrees = shot.degrees + robot.Random().Float(-tremblingDegrees, tremblingDegrees);
  const Engine::Vec3 direction(std::sin(glm::radians(degrees)), std::cos(glm::radians(degrees)), 0);
  const Engine::Vec3 finger =
      level->LauncherOfLevel().BubbleHolder().FirstSlot().BubblePosition() + direction * fingerDistance;
  robot.Press(Engine::Vec2(level->GameplayCamera()->WorldToScreen(finger)),
              double(robot.Random().Float(0.05f, 0.5f)),
              "shoots at " + std::to_string(std::lround(degrees)) + " degrees");
  return true;
}

const Rule shotRule(Rule::Rank::Shot, "shot", Shoot);
}  // namespace

}  // namespace QIV::Debug
