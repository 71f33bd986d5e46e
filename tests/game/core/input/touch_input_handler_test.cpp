#include "game/core/input/touch_input_handler.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/input/input_script.h"
#include "game/core/camera/camera_service.h"
#include "game/core/camera/smooth_orbit_camera.h"
#include "game/core/loading/i_loading_screen.h"
#include "game/core/service_locator.h"

namespace QIV::Input {
namespace {

using Engine::Listen;
using Vexo::Input::IInputInformation;

/// Writes down each kind of event when it first comes.
struct Ear : Engine::Tracked {
  std::string heard;
  void Note(std::string_view what) {
    if (heard.find(what) == heard.npos) heard.append(heard.empty() ? "" : " ").append(what);
  }
  void Began(const IInputInformation&) { Note("began"); }
  void Updated(const IInputInformation&) { Note("updated"); }
  void Tap(const IInputInformation&) { Note("tap"); }
  void Lasting(const IInputInformation&) { Note("lasting"); }
  void Held(const IInputInformation&) { Note("held"); }
  void Up(const IInputInformation&) { Note("released"); }
  void TwoFingers(const IInputInformation&) { Note("two-fingers"); }
  void Swap() { Note("swap"); }
  void Back() { Note("back"); }

  explicit Ear(Vexo::Input::IEventInput& input) {
    input.OnInputBegan().RegisterListener(Listen<&Ear::Began>(this));
    input.OnInputUpdated().RegisterListener(Listen<&Ear::Updated>(this));
    input.OnTapInputReleased().RegisterListener(Listen<&Ear::Tap>(this));
    input.OnLastingInputReleased().RegisterListener(Listen<&Ear::Lasting>(this));
    input.OnTapAndHold().RegisterListener(Listen<&Ear::Held>(this));
    input.OnUnpausableTapInputReleased().RegisterListener(Listen<&Ear::Up>(this));
    input.OnMultiTouchInputUpdated().RegisterListener(Listen<&Ear::TwoFingers>(this));
    input.DebugSwapInput().RegisterListener(Listen<&Ear::Swap>(this));
    input.OnBackButtonPressed().RegisterListener(Listen<&Ear::Back>(this));
  }
};

struct FakeLoadingScreen : Engine::Tracked, Vexo::ILoadingScreen {
  bool active = false, spinner = false;
  bool IsActive() const override { return active; }
  bool IsSpinnerActive() const override { return spinner; }
};

std::string DragForFrames(int frames) {
  std::string script = "1 down 100,900\n";
  for (int i = 2; i < frames; ++i)
    script += std::to_string(i) + " move " + std::to_string(100 + 5 * i) + ",900\n";
  return script + std::to_string(frames) + " up 100,900";
}

class TouchInput : public testing::Test {
 protected:
  Engine::TestWorld world;
  TouchInputHandler& input = *world.Place("InputHandler +TouchInputHandler").Get<TouchInputHandler>();
  Ear ear{input};
  FakeLoadingScreen loadingScreen;

  /// Plays the script of touches, one line "FRAME ACTION X,Y" each. Returns which gestures were reported,
  /// each kind once, in the order of their first report. "released" also comes during a pause.
  std::string PlayTouches(std::string script, int frames = 40) {
    Engine::InputScript::Start("touches", std::move(script));
    for (int i = 0; i < frames; ++i) world.Step();
    return std::exchange(ear.heard, "");
  }
};

TEST_F(TouchInput, TellsTapsFromLongerPressesAndOtherGestures) {
  // Scripts have a line "FRAME ACTION X,Y" for each touch. There are 60 frames in a second.
  // A tap lasts up to 0.3 s, but time counts double while the finger keeps still, which is reported as
  // "held". When a second finger comes down, the bubbles in the launcher are swapped, which is reported as
  // "swap". The first finger goes on as if it were alone.
  const struct {
    const char* name;
    std::string script;
    std::string gestures;  // each kind once, in the order of their first report
  } cases[] = {
      {"a tap", "1 tap 540,960", "began updated tap released"},
      {"a finger that rests a fifth of a second", "1 down 540,960\n13 up 540,960",
       "began updated held lasting released"},
      {"a finger that moves a quarter of a second", DragForFrames(15), "began updated tap released"},
      {"a finger that moves half a second", DragForFrames(30), "began updated lasting released"},
      {"a finger taps, and meanwhile a second one comes and goes",
       "1 down 500,900\n3 down 700,900 finger=1\n5 up 700,900 finger=1\n7 up 500,900",
       "began updated held two-fingers swap tap released"},
      {"the back key", "1 key Escape", "back"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(PlayTouches(c.script), c.gestures);
  }
}

// The event "released" comes whenever a finger is lifted, even during a pause.
TEST_F(TouchInput, StaysPausedUntilEachRequesterHasUnpausedOrIsGone) {
  SmoothOrbitCamera& orbit = *world.Place("Island +SmoothOrbitCamera").Get<SmoothOrbitCamera>();
  CameraService& cameras = *world.Place("Cameras +CameraService").Get<CameraService>();
  ServiceLocator::SetCameraService(&cameras);
  cameras.SetOrbitCamera(&orbit);
  const auto cameraIsUsable = [&] { return orbit.Usable() && orbit.UserZoom() && orbit.IsEnabled(); };

  auto dialog = std::make_unique<Engine::Tracked>();
  const Engine::Tracked rack;
  input.Pause(dialog.get(), {.ui = true, .cameraMovement = true, .gestures = true});
  input.Pause(&rack, {.gestures = true});
  EXPECT_FALSE(cameraIsUsable());
  EXPECT_EQ(PlayTouches("1 tap 540,960\n5 key Escape"), "released")
      << "neither the tap nor the back key (Escape) may be reported";
  input.UnPause(&rack);
  EXPECT_TRUE(input.IsPaused());
  dialog.reset();
  EXPECT_EQ(PlayTouches("2 tap 540,960"), "began updated tap released")
      << "a destroyed requester must no longer pause";
  EXPECT_TRUE(cameraIsUsable());

  input.Pause(&rack, {});  // even a pause of nothing else pauses the camera
  EXPECT_FALSE(orbit.Usable());
  EXPECT_EQ(PlayTouches("1 tap 540,960"), "began updated tap released")
      << "a pause of the camera alone must not block taps";
}

TEST_F(TouchInput, ButtonsWorkAgainWhenNobodyPausesThemAnyMore) {
  const Engine::Tracked petShop, flight, rack;
  input.Pause(&petShop, {.cameraMovement = true});  // stays, but doesn't concern the buttons
  input.Pause(&flight, {.ui = true});
  input.Pause(&rack, {.ui = true});
  input.UnPause(&flight);
  EXPECT_FALSE(Engine::UIEvents::Enabled());
  input.UnPause(&rack);
  EXPECT_TRUE(Engine::UIEvents::Enabled()) << "buttons must work again, or the shop can't be closed";
}

// The event "released" comes whenever a finger is lifted, even during a pause.
TEST_F(TouchInput, ATouchThatEndsDuringAPauseIsNotReportedAsATap) {
  const Engine::Tracked rack;
  EXPECT_EQ(PlayTouches("1 down 540,960\n2 move 550,960\n3 move 560,960", 3), "began updated");
  input.Pause(&rack, {.gestures = true});
  EXPECT_EQ(PlayTouches("1 up 560,960", 3), "released") << "without \"tap\"";

  input.UnPause(&rack);
  EXPECT_EQ(PlayTouches("1 tap 540,960"), "began updated tap released")
      << "the next touch must be a tap again";
}

TEST_F(TouchInput, ReportsNothingWhileTheLoadingScreenCoversTheGame) {
  ServiceLocator::SetLoadingScreen(&loadingScreen);
  loadingScreen.active = true;
  // In frame 1 a tap, in frame 5 the back key, and from frame 9 on a finger that stays on the screen.
  EXPECT_EQ(PlayTouches("1 tap 540,960\n5 key Escape\n9 down 540,960", /*frames=*/20), "");
  loadingScreen.active = false;
  EXPECT_EQ(PlayTouches("1 up 540,960"), "tap released")
      << "of a touch that began behind the loading screen, only the end may be reported";
}

// The event "released" comes whenever a finger is lifted, even during a pause.
TEST_F(TouchInput, ReportsNoTapsWhileTheSpinnerIsShown) {
  ServiceLocator::SetLoadingScreen(&loadingScreen);
  loadingScreen.spinner = true;
  EXPECT_EQ(PlayTouches("1 tap 540,960"), "released");
}

}  // namespace
}  // namespace QIV::Input
