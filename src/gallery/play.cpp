// A level that a robot plays.
#include "game/app/robot_game.h"
#include "game/debug/robot_player.h"

namespace Gallery {

using namespace QIV::Gameplay;

// Lets a robot play one level through the same touch input that a person would use. Started opens
// the game with `hand` and gives that same hand to the robot; Update turns the robot's choice into
// a press, moves and a lift.
class PlayPage : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<PlayPage>& d) { d.Base<Behaviour>().Fields<&PlayPage::level>(); }
  void Started() override {
    service = &QIV::OpenGameFor(hand, {.parent = &Object()});
    service->StartLevel({.level = level, .number = level->LevelId()});
    player.emplace(*service, hand);
  }
  /// Whenever the launcher is ready, the robot chooses a shot, aims for a second, and lifts its finger to
  /// shoot.
  void Update() override {
    if (!player->Ready()) {
      secondsAimed = 0;
      return;
    }
    const Engine::Vec3 muzzle = service->LauncherOfLevel().BubbleHolder().FirstSlot().BubblePosition();
    // Zero marks the first frame of a shot, so the angle is chosen once and kept while aiming.
    if (secondsAimed == 0) degrees = player->ChooseShot().degrees;
    // The angle counts from straight up: 0 degrees puts the finger at (0, 6) from the muzzle, 90
    // degrees at (6, 0).
    const Engine::Vec3 finger = muzzle + fingerDistance * Engine::Vec3(std::sin(glm::radians(degrees)),
                                                                       std::cos(glm::radians(degrees)), 0);
    if (secondsAimed == 0)
      hand.Press(finger);
    else
      hand.Move(finger);
    // The count returns to 0 only in a frame where the launcher isn't ready, which also makes the
    // robot choose anew.
    if ((secondsAimed += Engine::Frame::Delta()) > secondsToAim) hand.Lift(finger);
  }

 private:
  static constexpr float fingerDistance = 6, secondsToAim = 1;
  Engine::Asset<LevelData> level;
  QIV::Debug::RobotHand hand;
  GameplayService* service = nullptr;
  std::optional<QIV::Debug::RobotPlayer> player;
  float secondsAimed = 0, degrees = 0;
};

ENGINE_REGISTER(PlayPage);

}  // namespace Gallery
