/*
 * Tests how the island's camera flies to a target and back, answers the mouse wheel and fingers,
 * gives way to a level's camera, and adapts to the shape of the screen. The shared fixture places
 * the camera service and an orbiting camera at distance 40, and links them before each test. The
 * tests then feed input or call the service, step the world so that frames pass, and read back
 * transforms and states. The screen tests build their own worlds, as they need other cameras and
 * sizes.
 */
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

struct ReportedStates : Engine::Tracked {
  std::vector<CameraService::State> states;
  void Note(CameraService::State state) { states.push_back(state); }
};

class Cameras : public testing::Test {
 protected:
  // Declared first, so that it exists before the members that place objects in it and is destroyed
  // after them.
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
  // Measures between the two transforms, so it shows where the camera stands and not what
  // Distance() says.
  float DistanceFromMiddle() const {
    return glm::distance(orbit.GetTransform().Position(), middle.GetTransform().Position());
  }
};

TEST_F(Cameras, FlyToAPetAndBack) {
  auto& input = *world.Place("Input +TouchInputHandler").Get<Input::TouchInputHandler>();
  world.Step();
  const Engine::Quat before = orbit.GetTransform().Rotation();
  const float nearest = orbit.MinDistance();
  ReportedStates reported;
  service.OnStateChanged.RegisterListener(Engine::Listen<&ReportedStates::Note>(&reported));
  service.AnimateOut();
  EXPECT_EQ(service.AnimationState(), CameraService::State::Idle)
      << "AnimateOut must do nothing before AnimateIn";

  const Engine::Vec3 pet{5, 0, 5};
  service.AnimateIn(/*distance=*/20, /*animationSpeed=*/0.5f, /*xAngle=*/40, /*yAngle=*/90, pet);
  world.Play(8);
  // If this call counted, the checks below would find other values: a distance of 3 and a y angle
  // of 0.
  service.AnimateIn(3, 1, 0, 0, {0, 0, 0});  // ignored, as the camera is on a target already
  EXPECT_EQ(service.AnimationState(), CameraService::State::OnTarget);
  EXPECT_NEAR(DistanceFromMiddle(), 20, 0.1);
  EXPECT_NEAR(orbit.GetTransform().Angles().y, 90, 0.5);
  EXPECT_FALSE(Engine::UIEvents::Enabled()) << "buttons must be off until the camera is back";
  EXPECT_FALSE(input.IsPaused()) << "gestures must still be reported: only buttons are off";

  service.AnimateOut();
  world.Play(8);
  using enum CameraService::State;
  // The AnimateOut before the first flight and the second AnimateIn must have reported nothing, so
  // just these four states are noted.
  EXPECT_EQ(reported.states, (std::vector{AnimatingIn, OnTarget, AnimatingOut, Idle}));
  EXPECT_NEAR(DistanceFromMiddle(), 40, 0.1) << "the camera must be where it was at the start";
  // A quaternion and its negative are the same rotation, hence the absolute value. The dot product
  // is the cosine of half the angle between the two, so 0.999 lets them differ by about 5 degrees.
  EXPECT_GT(std::fabs(glm::dot(orbit.GetTransform().Rotation(), before)), 0.999f)
      << "the camera must look in the same direction as at the start";
  EXPECT_EQ(orbit.MinDistance(), nearest)
      << "the zoom limit must be restored, or fingers can zoom into the island";
  EXPECT_TRUE(Engine::UIEvents::Enabled());
}

TEST_F(Cameras, AFlightTakesTheSameTimeAtEveryFrameRate) {
  world.Step();
  // Plays frames until the state is reached and returns the time. The limit of 20 seconds turns a
  // flight that never ends into a failed check instead of an endless loop.
  const auto secondsUntil = [this](CameraService::State state, double frame) {
    double seconds = 0;
    for (; service.AnimationState() != state && seconds < 20; seconds += frame) world.Step(frame);
    return seconds;
  };
  for (const double framesPerSecond : {30, 60, 144}) {
    SCOPED_TRACE(framesPerSecond);
    // Measured at 60 frames per second: the flights take 119 and 117 frames.
    ASSERT_TRUE(service.AnimateIn(/*distance=*/20, /*animationSpeed=*/0.25f, /*xAngle=*/40, /*yAngle=*/0,
                                  /*targetPosition=*/{0, 0, 0}));
    // 119 / 60 is about 1.98 seconds. The tolerance of 0.05 covers the rounding to whole frames,
    // which last 0.033 seconds at 30 per second.
    EXPECT_NEAR(secondsUntil(CameraService::State::OnTarget, 1 / framesPerSecond), 119 / 60., 0.05);
    service.AnimateOut();
    EXPECT_NEAR(secondsUntil(CameraService::State::Idle, 1 / framesPerSecond), 117 / 60., 0.05);
    world.Play(3);
  }
  // The camera is 40 away already, but from another point.
  ASSERT_TRUE(service.AnimateIn(/*distance=*/40, 0.25f, 40, 0, /*targetPosition=*/{8, 0, 0}));
  EXPECT_GT(secondsUntil(CameraService::State::OnTarget, 1 / 60.), 1)
      << "the camera must fly to a target at the same distance, too";
}

TEST_F(Cameras, TheMouseWheelZoomsUnlessAPopupIsUnderTheMouse) {
  const auto turnWheel = [this] {
    // The mouse has to lie over a known point first, the middle of a 1080 x 1920 screen, since
    // what is under it decides who gets the wheel.
    Engine::Input::Take({Engine::InputEvent::Kind::MouseMove, 0, {540, 960}});
    Engine::Input::Take({Engine::InputEvent::Kind::Wheel, 0, {0, /*notches=*/2}});
    world.Play(0.1);
  };
  ASSERT_EQ(orbit.Distance(), 40);
  turnWheel();
  EXPECT_NEAR(orbit.Distance(), 40 * 0.9 * 0.9, 0.01) << "each notch must bring the camera 10 % nearer";
  world.Place("Popup at=fill +Canvas +HitTest\n  List at=fill +Image");
  turnWheel();
  // Two more notches would have brought the camera from 32.4 to about 26.2.
  EXPECT_NEAR(orbit.Distance(), 40 * 0.9 * 0.9, 0.01) << "the popup must keep the wheel from the camera";
}

TEST_F(Cameras, TheModeDecidesWhichCameraIsTheMainOne) {
  auto& levelCamera = *world.Place("Level +Camera").Get<Engine::Camera>();
  auto& islandCamera = *service.MetagameCamera();
  service.SetGameplayCamera(&levelCamera);
  // Making the island camera the main one first means that the next switch has to take the tag
  // away from it.
  service.SetCurrentMode(CameraService::CameraMode::Metagame);
  EXPECT_EQ(ServiceLocator::GetMainCamera(), &islandCamera);

  service.SetCurrentMode(CameraService::CameraMode::Gameplay);
  EXPECT_EQ(ServiceLocator::GetMainCamera(), &levelCamera);
  EXPECT_EQ(Engine::Camera::Main(), &levelCamera);
  EXPECT_EQ(islandCamera.Object().Tag(), "Untagged") << "only the main camera may have the tag MainCamera";
}

TEST_F(Cameras, FingersTurnTheIslandAndBringItNearer) {
  world.Step();
  Engine::InputScript::Start("turn", "1 down 300,900\n2 move 400,900\n3 move 500,900\n4 up 500,900");
  world.Play(3);
  EXPECT_GT(orbit.GetTransform().Angles().y, 30) << "the island must turn with the finger";
  EXPECT_NEAR(orbit.GetTransform().Angles().x, 30, 0.1) << "a horizontal drag must not tilt the camera";
  Engine::InputScript::Start("pinch",
                             "1 down 400,900\n2 down 600,900 finger=1\n3 move 800,900 finger=1\n"
                             "4 up 800,900 finger=1\n5 up 400,900");
  world.Play(3);
  // The fingers go from 200 to 400 pixels apart, so 40 becomes 40 * 200 / 400 = 20.
  EXPECT_NEAR(orbit.Distance(), 20, 0.01) << "doubling the distance of the fingers must halve the camera's";
  EXPECT_NEAR(DistanceFromMiddle(), 20, 0.1);
}

// Half the rack is 6.7536 wide. So half the view must be at least 6.7536 * screen height / screen width high.
TEST(ScreenRatio, ShowsTheWholeRackOnEveryScreen) {
  // On the phone, 6.7536 * 1920 / 1080 = 12.0064, and 12.0064 / 9 gives the scale 1.334. A level
  // that sets 14 shows more than that already, so it keeps its height and the scale 1.
  const struct {
    const char* name;
    int width, height;
    float halfHeight;      // of the camera's view, as the level sets it
    float seenHalfHeight;  // what it must become to show the whole width of the rack
    float scale;           // of objects that must keep their size on the screen
  } cases[] = {{"a phone", 1080, 1920, 9, 12.0064f, 1.334f},
               {"a level that needs more height", 1080, 1920, 14, 14, 1},
               {"a tablet", 1536, 2048, 9, 9.0048f, 1.0005f}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Engine::TestWorld world;
    auto& camera =
        *world
             .Place("Level +Camera halfHeight=" + std::to_string(c.halfHeight) + " +OrthoCameraRatioAdjuster")
             .Get<Engine::Camera>();
    const auto& thing = world.Place("Thing scale=2,2 +RatioScaler").GetTransform();
    world.Step();
    // Set after the first step and checked without another one, so a change of size must take
    // effect at once.
    Engine::Screen::SetSize(c.width, c.height);  // the window was 1080 x 1920 until now
    EXPECT_NEAR(camera.HalfHeight(), c.seenHalfHeight, 1e-3);
    EXPECT_NEAR(thing.LocalScale().x, 2 * c.scale, 1e-3);
  }
}

TEST(ScreenRatio, WidensTheIslandCamerasFieldOfViewOnNarrowScreens) {
  Engine::TestWorld world;
  auto& camera = *world.Place("Island +Camera fieldOfView=30 +PerspectiveCameraRatioAdjuster fovCorrection=5")
                      .Get<Engine::Camera>();
  world.Step();
  const float fieldOfView = 30, fovCorrection = 5;  // as in the line above

  Engine::Screen::SetSize(1440, 2960);  // a narrow phone
  // About 0.486, which gives 30 / 0.486 - 30 + 5, so about 36.7 degrees.
  const float aspect = 1440 / 2960.f;
  // The narrower the screen, the wider the view.
  EXPECT_NEAR(camera.FieldOfView(), fieldOfView / aspect - fieldOfView + fovCorrection, 0.01);

  Engine::Screen::SetSize(1536, 2048);  // a tablet
  // With the aspect 0.75 the formula above would give 40 - 30 + 5 = 15, narrower than the 30 that
  // were set, so it must not apply here.
  EXPECT_NEAR(camera.FieldOfView(), fieldOfView, 0.01) << "a wide screen must not change the view";
}

TEST(ScreenRatio, KeepsPanelsBelowANotch) {
  Engine::TestWorld world;
  Engine::Screen::SetSafeArea({0, 0, 1080, 1820});  // of 1080 x 1920: the upper 100 pixels are unsafe
  auto& panel = world.Place("Screen at=fill +Canvas\n  Panel at=fill +CanvasSafeArea");
  world.Step();
  Engine::Rect& rect = *Engine::Rect::Of(*panel.Child("Panel"));
  // Both fill their parent, so without the adjustment the two heights would be equal.
  EXPECT_NEAR(rect.Height(), Engine::Rect::Of(panel)->Height() - 100, 0.1);
}

}  // namespace
}  // namespace QIV
