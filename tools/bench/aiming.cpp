#include "bench/bench.h"
#include "engine/app/content.h"
#include "engine/app/step_frame.h"
#include "engine/base/random.h"
#include "game/app/robot_game.h"
#include "game/debug/robot_player.h"

namespace {

using namespace QIV::Gameplay;

// These racks hang so high that a shot can bounce off a wall before it hits a bubble.
constexpr const char* racks[] = {R"(
? ? ? ? ? ? ? ? ? ? ?
 ? ? ? ? ? ? ? ? ? ?
? ? ? ? ? ? ? ? ? ? ?
 ? ? ? ? ? ? ? ? ? ?
? ? ? ? ? ? ? ? ? ? ?
 ? ? ? ? ? ? ? ? ? ?)",
                                 R"(
? ? ? ? ? ? ? ? ? ? ?
 . ? ? . ? ? . ? ? .
. ? ? . ? ? ? . ? ? .
 ? ? . ? ? ? ? . ? ?
. ? . . ? ? ? . . ? .
 . . . . ? ? . . . .
. . . . . ? . . . . .)"};

/// Shoots fireballs at random angles at racks, which get more and more holes.
class Fireballs : public Engine::Tracked {
 public:
  Fireballs() {
    level.Rack().OnBubbleHitRack().RegisterListener(Engine::Listen<&Fireballs::RecordLanding>(this));
  }

  /// Returns the percentage of fireballs that land on the field that the aim line has marked.
  double PercentOfCorrectAimLines(int bounces, int shots) {
    Engine::Random random;
    random.Seed(1);
    int correct = 0;
    for (int shot = 0; shot < shots; ++shot) {
      // Start a new rack after every eight shots, before the old one is nearly empty.
      if (shot % 8 == 0) StartWithNewRack(shot / 8);
      LoadFireball();
      correct += ShootAndCompare(RandomAngleWithBounces(bounces, random));
    }
    return 100. * correct / shots;
  }

 private:
  GameplayService& OpenGame() {
    Engine::OpenContent();
    return QIV::OpenGameFor(hand);
  }
  void StartWithNewRack(int round) {
    level.StartLevel({LevelData::Read("level 1 clear 11\ncolors Red Blue Green Yellow\nshots 100\nseeds " +
                                          std::to_string(round + 1) + "\nrack" + racks[round % 2],
                                      "bench")
                          .release()});
    PlayUntilReadyOrOver();
  }
  void PlayUntilReadyOrOver() {
    do Engine::StepFrame(1 / 30.);
    while (!player.Ready() && level.State() == GameplayService::States::Playing);
  }
  void LoadFireball() {
    BubbleTemplatesPool& bubbles = level.BubblePool();
    Launcher& launcher = level.LauncherOfLevel();
    launcher.SpecialBubbleOverride(bubbles.GetBubble(&fireball, launcher.GetTransform().Position()).bubble,
                                   {.allowSwapping = true, .addSlot = true});
    PlayUntilReadyOrOver();
  }
  float RandomAngleWithBounces(int bounces, Engine::Random& random) const {
    for (int i = 0; i < 10000; ++i)
      if (const float degrees = random.Float(-44, 44); player.TraceShot(degrees).bounces == bounces)
        return degrees;
    throw std::runtime_error("found no shot with " + std::to_string(bounces) + " bounces");
  }
  /// Returns whether the fireball lands on the field that the aim line has marked.
  bool ShootAndCompare(float degrees) {
    const Engine::Vec3 from = level.LauncherOfLevel().BubbleHolder().FirstSlot().BubblePosition();
    const float angle = glm::radians(degrees);
    const Engine::Vec3 finger = from + 6.f * Engine::Vec3(std::sin(angle), std::cos(angle), 0);
    hand.Press(finger);
    hand.Move(finger);
    const auto& markedFields = level.LauncherOfLevel().Visualizer()->Marked();
    const Engine::Vec3 markedPosition =
        markedFields.empty() ? Engine::Vec3(0) : markedFields.front()->GetTransform().Position();
    landing = Engine::Vec3(-1000);  // matches no field if the fireball hits nothing
    hand.Lift(finger);
    PlayUntilReadyOrOver();
    return glm::distance(markedPosition, landing) < 0.01f;
  }
  void RecordLanding(BubbleInformation shot) { landing = shot.Position; }

  QIV::Debug::RobotHand hand;
  GameplayService& level = OpenGame();
  QIV::Debug::RobotPlayer player{level, hand};
  BubbleData fireball{BubbleType::SpecialPowerFireBall};
  Engine::Vec3 landing{0};
};

constexpr int shots = 1000;  // 10,000 give the same result

const Bench::Figure straight("correct aim lines: direct fireballs", "%", Bench::AtLeast(97),
                             [] { return Fireballs().PercentOfCorrectAimLines(0, shots); });
const Bench::Figure bounced("correct aim lines: fireballs that bounce once", "%", Bench::AtLeast(90),
                            [] { return Fireballs().PercentOfCorrectAimLines(1, shots); });

}  // namespace
