#include "game/core/camera/camera_service.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/input/input_script.h"
#include "engine/render/screen.h"
#include "game/core/camera/screen_ratio.h"
#include "game/core/camera/smooth_orbit_camera.h"
#include "game/core/input/touch_input_handler.h"
#include "game/core/service_locator.h"

namespace QIV {
namespace {

struct States : Engine::Tracked {
  std::vector<int> seen;
  void Note(CameraService::State state) { seen.push_back(static_cast<int>(state)); }
};

class Cameras : public testing::Test {
 protected:
  Engine::TestWorld world;
  CameraService& service = *world.Place("Cameras +CameraService").Get<CameraService>();
  SmoothOrbitCamera& orbit =
      *world.Place("Island turn=30,20,0 +Camera fieldOfView=30 +SmoothOrbitCamera distance=40")
           .Get<SmoothOrbitCamera>();
  Engine::SceneObject& middle = world.Place("Middle pos=0,2,0");

  Cameras() {
    ServiceLocator::SetCameraService(&service);
    orbit.SetTarget(&middle);
    service.SetOrbitCamera(&orbit);
    service.SetMetagameCamera(orbit.Get<Engine::Camera>());
  }
  float FromMiddle() const {
    return glm::distance(orbit.GetTransform().Position(), middle.GetTransform().Position());
  }
};

TEST_F(Cameras, FliesToAPetAndBack) {
  auto& input = *world.Place("Input +TouchInputHandler").Get<Input::TouchInputHandler>();
  world.Step();
  const Engine::Quat before = orbit.GetTransform().Rotation();
  const float nearest = orbit.MinDistance();
  States states;
  service.OnStateChanged.RegisterListener(Engine::Listen<&States::Note>(&states));
  service.AnimateOut();
  EXPECT_EQ(service.AnimationState(), CameraService::State::Idle)
      << "AnimateOut must do nothing before AnimateIn";

  service.AnimateIn(20, 0.5f, 40, 90, {5, 0, 5});
  world.Play(8);
  service.AnimateIn(3, 1, 0, 0, {0, 0, 0});  // ignored, as it is on a target already
  EXPECT_EQ(service.AnimationState(), CameraService::State::OnTarget);
  EXPECT_NEAR(FromMiddle(), 20, 0.1);
  EXPECT_NEAR(orbit.GetTransform().Angles().y, 90, 0.5);
  EXPECT_FALSE(Engine::UIEvents::Enabled());
  EXPECT_FALSE(input.IsPaused());

  service.AnimateOut();
  world.Play(8);
  EXPECT_EQ(states.seen, (std::vector<int>{10, 20, 30, 0}));
  EXPECT_NEAR(FromMiddle(), 40, 0.1);
  EXPECT_GT(std::fabs(glm::dot(orbit.GetTransform().Rotation(), before)), 0.999f);
  EXPECT_EQ(orbit.MinDistance(), nearest)
      << "the zoom limit must be restored, or fingers can zoom into the island";
  EXPECT_TRUE(Engine::UIEvents::Enabled());
}

TEST_F(Cameras, AFlightTakesTheSameTimeAtEveryFrameRate) {
  world.Step();
  const auto secondsUntil = [this](CameraService::State state, double frame) {
    double seconds = 0;
    for (; service.AnimationState() != state && seconds < 20; seconds += frame) world.Step(frame);
    return seconds;
  };
  for (const double rate : {30, 60, 144}) {
    SCOPED_TRACE(rate);
    ASSERT_TRUE(service.AnimateIn(20, 0.25f, 40, 0, {0, 0, 0}));
    EXPECT_NEAR(secondsUntil(CameraService::State::OnTarget, 1 / rate), 119 / 60., 0.05);
    service.AnimateOut();
    EXPECT_NEAR(secondsUntil(CameraService::State::Idle, 1 / rate), 117 / 60., 0.05);
    world.Play(3);
  }
  ASSERT_TRUE(service.AnimateIn(40, 0.25f, 40, 0, {8, 0, 0}));
  EXPECT_GT(secondsUntil(CameraService::State::OnTarget, 1 / 60.), 1)
      << "the camera must fly to a target at the same distance, too";
}

TEST_F(Cameras, TheWheelZoomsUnlessAScreenLiesUnderTheMouse) {
  const auto turnWheel = [this] {
    Engine::Input::Take({Engine::InputEvent::Kind::MouseMove, 0, {540, 960}});
    Engine::Input::Take({Engine::InputEvent::Kind::Wheel, 0, {0, 2}});
    world.Play(0.1);
  };
  turnWheel();
  EXPECT_NEAR(orbit.Distance(), 32.4, 0.01);
  world.Place("Popup at=fill +Canvas +HitTest\n  List at=fill +Image");
  turnWheel();
  EXPECT_NEAR(orbit.Distance(), 32.4, 0.01);
}

TEST_F(Cameras, OneOfThemIsTheMainOne) {
  auto& level = *world.Place("Level +Camera").Get<Engine::Camera>();
  service.SetGameplayCamera(&level);
  service.SetCurrentMode(CameraService::CameraMode::Metagame);
  EXPECT_EQ(ServiceLocator::GetMainCamera(), service.MetagameCamera());
  service.SetCurrentMode(CameraService::CameraMode::Gameplay);
  EXPECT_EQ(ServiceLocator::GetMainCamera(), &level);
  EXPECT_EQ(Engine::Camera::Main(), &level);
  EXPECT_EQ(orbit.Object().Tag(), "Untagged");
}

TEST_F(Cameras, FingersTurnTheIslandAndBringItNearer) {
  world.Step();
  Engine::InputScript::Start("turn", "1 down 300,900\n2 move 400,900\n3 move 500,900\n4 up 500,900");
  world.Play(3);
  EXPECT_GT(orbit.GetTransform().Angles().y, 30) << "the island must turn with the finger";
  EXPECT_NEAR(orbit.GetTransform().Angles().x, 30, 0.1);
  Engine::InputScript::Start("pinch",
                             "1 down 400,900\n2 down 600,900 finger=1\n3 move 800,900 finger=1\n"
                             "4 up 800,900 finger=1\n5 up 400,900");
  world.Play(3);
  EXPECT_NEAR(orbit.Distance(), 20, 0.01) << "doubling the distance of the fingers must halve the camera's";
  EXPECT_NEAR(FromMiddle(), 20, 0.1);
}

TEST(ScreenRatio, ShowsTheWholeRackOnEveryScreen) {
  const struct {
    const char* name;
    int width, height;
    float size, seen, scale;
  } cases[] = {{"a phone", 1080, 1920, 9, 12.0064f, 1.334f},
               {"a level that needs more height", 1080, 1920, 14, 14, 1},
               {"a tablet", 1536, 2048, 9, 9.0048f, 1.0005f}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Engine::TestWorld world;
    auto& camera =
        *world.Place("Level +Camera halfHeight=" + std::to_string(c.size) + " +OrthoCameraRatioAdjuster")
             .Get<Engine::Camera>();
    const auto& thing = world.Place("Thing scale=2,2 +RatioScaler").GetTransform();
    world.Step();
    Engine::Screen::SetSize(c.width, c.height);  // the window was 1080 x 1920 until now
    EXPECT_NEAR(camera.HalfHeight(), c.seen, 1e-3);
    EXPECT_NEAR(thing.LocalScale().x, 2 * c.scale, 1e-3);
  }
}

TEST(ScreenRatio, SeesMoreOfTheIslandOnNarrowScreens) {
  Engine::TestWorld world;
  auto& camera = *world.Place("Island +Camera fieldOfView=30 +PerspectiveCameraRatioAdjuster fovCorrection=5")
                      .Get<Engine::Camera>();
  world.Step();
  Engine::Screen::SetSize(1440, 2960);
  EXPECT_NEAR(camera.FieldOfView(), 36.67, 0.01);
  Engine::Screen::SetSize(1536, 2048);
  EXPECT_NEAR(camera.FieldOfView(), 30, 0.01);
}

TEST(ScreenRatio, KeepsPanelsBelowANotch) {
  Engine::TestWorld world;
  Engine::Screen::SetSafeArea({0, 0, 1080, 1820});
  auto& panel = world.Place("Screen at=fill +Canvas\n  Panel at=fill +CanvasSafeArea");
  world.Step();
  Engine::Rect& rect = *Engine::Rect::Of(*panel.Child("Panel"));
  EXPECT_NEAR(rect.Height(), Engine::Rect::Of(panel)->Height() - 100, 0.1);
}

}  // namespace
}  // namespace QIV
