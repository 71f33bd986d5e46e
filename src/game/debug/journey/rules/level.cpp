// In a level, the robot makes the moves that RobotPlayer chooses, and sometimes opens the settings.
#include "engine/render/camera.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/rule.h"
#include "game/debug/robot_player.h"

namespace QIV::Debug {

namespace {
constexpr float fingerDistance = 4;    // units from the launcher, so that the finger stays on the screen
constexpr float maxDeviation = 0.75f;  // degrees; so that a lost level goes differently next time
constexpr float chanceOfSettings = 0.02f;

/// Shoots, swaps bubbles, or puts the loaded bubble into the charge bar.
bool MakeMove(Robot& robot) {
  Gameplay::GameplayService* level = Sight::Level();
  if (!level || !dynamic_cast<Gameplay::UI::GameplayUI*>(Sight::TopScreen()) ||
      ServiceLocator::GetInputService()->IsPaused())
    return false;
  RobotHand unusedHand;  // `player` only decides, and the robot taps
  // The seed decides which mistakes the robot makes. It changes with each press.
  RobotPlayer player(*level, unusedHand, robot.DeviceMemory<Handicap>(), /*seed=*/robot.PressCount());
  if (!player.Ready()) return false;
  if (robot.Chance(chanceOfSettings) && robot.Tap("GameplayUI/Settings")) return true;

  const RobotPlayer::Move move = player.DecideMove();
  if (move.kind == RobotPlayer::Move::Kind::Swap && robot.Tap("Swap/Button")) return true;
  if (move.kind == RobotPlayer::Move::Kind::Sacrifice && robot.Tap("ChargeBar/Touch")) return true;
  // If the button for a swap or for the charge bar can't be tapped, the robot shoots instead.
  const RobotPlayer::Shot shot =
      move.kind == RobotPlayer::Move::Kind::Shoot ? move.shot : player.ChooseShot();
  const float degrees = shot.degrees + robot.Random().Float(-maxDeviation, maxDeviation);
  const Engine::Vec3 direction(std::sin(glm::radians(degrees)), std::cos(glm::radians(degrees)), 0);
  const Engine::Vec3 touchedPoint =
      level->LauncherOfLevel().BubbleHolder().FirstSlot().BubblePosition() + direction * fingerDistance;
  robot.Press(Engine::Vec2(level->GameplayCamera()->WorldToScreen(touchedPoint)),
              /*seconds=*/double(robot.Random().Float(0.05f, 0.5f)),
              "shoots at " + std::to_string(std::lround(degrees)) + " degrees");
  return true;
}

const Rule shotRule(Rule::Rank::Shot, "shot", MakeMove);
}  // namespace

}  // namespace QIV::Debug
