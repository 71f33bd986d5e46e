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
  Fireballs() { level.Rack().OnBubbleHitRack().RegisterListener(Engine::Listen<&Fireballs::Hit>(this)); }

  /// Returns the percentage of fireballs that land on the field that the aim line has marked.
  double Foretold(int bounces, int shots) {
    Engine::Random aims;
    aims.Seed(1);
    int right = 0;
    for (int shot = 0; shot < shots; ++shot) {
      // Start a new rack after every eight shots, before the old one is nearly empty.
      if (shot % 8 == 0) Start(shot / 8);
      LoadFireball();
      right += Shoot(AngleWith(bounces, aims));
    }
    return 100. * right / shots;
  }

 private:
  GameplayService& Load() {
    Engine::OpenContent();
    return QIV::OpenGameFor(hand);
  }
  void Start(int round) {
    level.StartLevel({LevelData::Read("level 1 clear 11\ncolors Red Blue Green Yellow\nshots 100\nseeds " +
                                          std::to_string(round + 1) + "\nrack" + racks[round % 2],
                                      "bench")
                          .release()});
    Wait();
  }
  void Wait() {
    do Engine::StepFrame(1 / 30.);
    while (!player.Ready() && level.State() == GameplayService::States::Playing);
  }
  void LoadFireball() {
    BubbleTemplatesPool& bubbles = level.BubblePool();
    Launcher& launcher = level.LauncherOfLevel();
    launcher.SpecialBubbleOverride(bubbles.GetBubble(&fireball, launcher.GetTransform().Position()).bubble,
                                   {.allowSwapping = true, .addSlot = true});
    Wait();
  }
  float AngleWith(int bounces, Engine::Random& aims) const {
    for (int i = 0; i < 10000; ++i)
      if (const float degrees = aims.Float(-44, 44); player.TraceShot(degrees).bounces == bounces)
        return degrees;
    throw std::runtime_error("found no shot with " + std::to_string(bounces) + " bounces");
  }
  bool Shoot(float degrees) {
    const Engine::Vec3 from = level.LauncherOfLevel().BubbleHolder().FirstSlot().BubblePosition();
    const float angle = glm::radians(degrees);
    const Engine::Vec3 finger = from + 6.f * Engine::Vec3(std::sin(angle), std::cos(angle), 0);
    hand.Press(finger);
    hand.Move(finger);
    const auto& marked = level.LauncherOfLevel().Visualizer()->Marked();
    const Engine::Vec3 foretold =
        marked.empty() ? Engine::Vec3(0) : marked.front()->GetTransform().Position();
    taken = Engine::Vec3(-1000);
    hand.Lift(finger);
    Wait();
    return glm::distance(foretold, taken) < 0.01f;
  }
  void Hit(BubbleInformation shot) { taken = shot.Position; }

  QIV::Debug::RobotHand hand;
  GameplayService& level = Load();
  QIV::Debug::RobotPlayer player{level, hand};
  BubbleData fireball{BubbleType::SpecialPowerFireBall};
  Engine::Vec3 taken{0};
};

constexpr int shots = 1000;  // 10,000 give the same result

const Bench::Figure straight("correct aim lines: direct fireballs", "%", Bench::AtLeast(97),
                             [] { return Fireballs().Foretold(0, shots); });
const Bench::Figure bounced("correct aim lines: fireballs that bounce once", "%", Bench::AtLeast(90),
                            [] { return Fireballs().Foretold(1, shots); });

}  // namespace
