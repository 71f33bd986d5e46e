// Camera shakes: how strong they are, and that the camera always comes back.
#include "game/gameplay/level/camera_shaker.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/render/screen.h"
#include "game/core/camera/screen_ratio.h"
#include "game/ui/animation/anim_parameter_setter.h"

namespace QIV::Gameplay {
namespace {

constexpr Engine::Vec3 cameraPosition{1, 2, -50};
constexpr const char* scene = R"(Level
  Camera pos=1,2,-50 +Camera
  Shaker +CameraShaker currentCamera=/Camera
)";

/// Plays, and returns how far the camera was from its position at most.
float GreatestOffsetIn(double seconds, Engine::TestWorld& world, const Engine::Transform& camera) {
  float greatest = 0;
  for (double t = 0; t < seconds; t += 1 / 60.) {
    world.Step();
    greatest = std::max(greatest, glm::distance(camera.Position(), cameraPosition));
  }
  return greatest;
}

TEST(CameraShaker, ShakesTheCameraAroundItsPositionAndReturnsItThere) {
  Engine::TestWorld world;
  Vexo::TimeManager::Instance();
  auto& level = world.Place(scene);
  auto& shaker = *level.FindInSubtree<CameraShaker>();
  const Engine::Transform& camera = level.Find("Camera")->GetTransform();

  constexpr float magnitude = 0.1f;
  shaker.ExecuteShake(/*duration=*/0.5f, magnitude);
  shaker.ExecuteShake(/*duration=*/5, /*magnitude=*/3);  // ignored, as one is running
  const float offset = GreatestOffsetIn(0.45, world, camera);
  EXPECT_GT(offset, magnitude / 2);
  EXPECT_LT(offset, magnitude * 1.5f);  // the diagonal of the magnitude, and a little more

  world.Play(0.1);
  EXPECT_EQ(camera.Position(), cameraPosition);
  EXPECT_FALSE(shaker.IsAnimating());
}

TEST(CameraShaker, ReturnsTheCameraAtOnceIfTheLevelIsLeftDuringAShakeAndCanShakeAgain) {
  Engine::TestWorld world;
  Vexo::TimeManager::Instance();
  auto& level = world.Place(scene);
  auto& shaker = *level.FindInSubtree<CameraShaker>();
  const Engine::Transform& camera = level.Find("Camera")->GetTransform();

  shaker.ExecuteShake(/*duration=*/0.5f, /*magnitude=*/0.1f);
  world.Play(0.2);
  level.SetActive(false);
  EXPECT_EQ(camera.Position(), cameraPosition);

  level.SetActive(true);
  shaker.ExecuteShake(/*duration=*/0.5f, /*magnitude=*/0.1f);
  EXPECT_GT(GreatestOffsetIn(0.2, world, camera), 0.05f);
}

// Animations trigger the events of an AnimationEventHelper. Here its event is a shake of intensity 10.
TEST(CameraShaker, CanBeStartedByTheEventOfAnAnimation) {
  Engine::TestWorld world;
  Vexo::TimeManager::Instance();
  auto& animation = world.Place(
      "Animation +AnimationEventHelper eventsToBeTriggered=Shaker:ExecuteShake(10)\n"
      "  Camera pos=1,2,-50 +Camera\n"
      "  Shaker +CameraShaker currentCamera=/Camera");
  animation.Get<Vexo::Animation::AnimationEventHelper>()->TriggerEvents();
  EXPECT_GT(GreatestOffsetIn(0.2, world, animation.Find("Camera")->GetTransform()), 0.05f);
}

TEST(CameraShaker, ReturnsTheCameraToItsNewPositionIfTheWindowChangesDuringAShake) {
  Engine::TestWorld world;
  Vexo::TimeManager::Instance();
  auto& camera = world.Place(
      "Eye +Camera halfHeight=12 +CameraShaker currentCamera=. +OrthoCameraRatioAdjuster keepsLowerEdge=yes");
  world.Step();
  camera.Get<CameraShaker>()->ExecuteShake(/*duration=*/0.5f, /*magnitude=*/0.1f);
  world.Play(0.2);
  Engine::Screen::SetSize(1080, 2400);
  world.Play(0.5);
  // On a taller screen, the camera stands higher.
  const float lift = camera.Get<Game::Ratio::OrthoCameraRatioAdjuster>()->Lift();
  EXPECT_GT(lift, 1);
  EXPECT_NEAR(camera.GetTransform().Position().y, lift, 1e-4f);
}

// By default ("Even"), matches of five or more bubbles shake the camera for a second. With "Rising", it is
// one second for four bubbles, and up to three seconds for eight or more.
TEST(CameraShaker, ShakesLongerForGreaterMatchesIfTheSettingsSaySo) {
  Engine::TestWorld world({{"Even.tree", "+CameraShakeSettings"},
                           {"Rising.tree",
                            "+CameraShakeSettings minBubbleAmount=4 maxBubbleAmount=8 "
                            "minBubbleShakeTime=1 maxBubbleShakeTime=3 ignoreList=[BlockerBubble]"}});
  struct {
    const char* settings;
    int bubbles;
    float seconds;
  } cases[] = {{"Even", 4, 0},   {"Even", 5, 1},   {"Rising", 3, 0},
               {"Rising", 4, 1}, {"Rising", 6, 2}, {"Rising", 20, 3}};
  for (auto& c : cases)
    EXPECT_EQ(Engine::Load<CameraShakeSettings>(c.settings)->ShakeForMatch(c.bubbles).seconds, c.seconds)
        << c.settings << ' ' << c.bubbles;
  const auto settings = Engine::Load<CameraShakeSettings>("Rising");
  EXPECT_EQ(settings->ShakeForDestroyed(BubbleType::BlockerBubble).seconds, 0);
  EXPECT_GT(settings->ShakeForDestroyed(BubbleType::FireBall).seconds, 0);
}

}  // namespace
}  // namespace QIV::Gameplay
