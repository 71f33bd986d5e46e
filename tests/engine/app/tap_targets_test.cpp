#include "engine/app/tap_targets.h"

#include <gtest/gtest.h>

#include "engine/app/app.h"
#include "engine/app/test_world.h"
#include "engine/input/input_script.h"
#include "engine/system/clock.h"
#include "engine/ui/control.h"
#include "engine/ui/ui_events.h"

namespace Engine {
namespace {

class TapTargetsOfAScreen : public testing::Test, public Tracked {
 protected:
  TapTargetsOfAScreen() {
    world.Place("Camera tag=MainCamera pos=0,0,-10 +Camera");
    world.Place("World\n  Pet pos=0,-4 +Collider\n  Hidden pos=0,0 +Collider\n  Far pos=90,0 +Collider");
    world.Step();
  }
  /// Returns the paths of all targets.
  static std::string AllTargets() {
    std::string all;
    for (const TapTarget& target : TapTargets::All()) all += target.path + ' ';
    return all;
  }
  Listener<> CountClicks() { return Listen<&TapTargetsOfAScreen::Clicked>(this); }
  void Clicked() { ++clicks; }

  TestWorld world;
  SceneObject& screen = world.Place(R"(UI at=fill +Canvas +HitTest
  Below size=200,200 +Button
  Half pos=400,0 size=400,200 +Button
  Popup size=900,400 +Image
    Row size=10,10
      Ok size=100,100 pos=-200,0 +Button
    Grey size=100,100 +Button interactable=no
  Outside pos=2000,0 size=100,100 +Button
  Later off pos=0,600 size=100,100 +Button)");
  int clicks = 0;
};

// On the screen are a Popup with the buttons Ok and Grey, which is disabled, the button Half, which the popup
// covers in part, and the button Below, which it covers. Behind the screen are the colliders Pet and,
// covered, Hidden.
TEST_F(TapTargetsOfAScreen, AreTheControlsAndCollidersThatAFingerReaches) {
  EXPECT_EQ(AllTargets(), "UI/Half UI/Popup/Row/Ok World/Pet ");
  // The popup is 900 wide, and has its middle at x = 540.
  EXPECT_GT(TapTargets::Find("Half")->pixel.x, 540 + 450)
      << "the tap must hit the part that the popup doesn't cover";
  EXPECT_TRUE(TapTargets::Find("UI/Popup/Ok")) << "a path may leave out parents, such as Row";
  EXPECT_FALSE(TapTargets::Find("Popup/UI/Ok")) << "the parents in a path must be in the right order";
  EXPECT_FALSE(TapTargets::Find("Below"));

  UIEvents::SetEnabled(false);
  EXPECT_EQ(AllTargets(), "World/Pet ") << "no control can be tapped now";
  UIEvents::SetModal(screen.Find("Popup"));
  EXPECT_EQ(AllTargets(), "UI/Popup/Row/Ok World/Pet ") << "a modal window can be tapped in spite of that";
}

TEST_F(TapTargetsOfAScreen, AreWaitedForByScriptsWhichThenDelayTheirLaterLines) {
  SceneObject& later = *screen.Find("Later");
  later.Get<Button>()->OnClick.Add(CountClicks());
  // Each line begins with the number of its frame. The button Later appears only after 2 s, and Nothing
  // never. "away 1000" simulates 1000 s in the background.
  InputScript::Start("script", "1 tap Later\n60 away 1000\n61 wait Nothing");
  const std::int64_t began = Clock::UtcMilliseconds();
  world.Play(2);
  later.SetActive(true);
  world.Play(0.5);
  EXPECT_EQ(clicks, 1);
  EXPECT_LT(Clock::UtcMilliseconds() - began, 3000) << "the line \"60 away 1000\" must be delayed, too";
  world.Play(1);
  EXPECT_GT(Clock::UtcMilliseconds() - began, 1'000'000);
  Log::Quiet(true);
  world.Play(61, 0.1);
  EXPECT_EQ(App::ExitCode(), 1) << "a script that waits in vain for a minute must end the program";
}

}  // namespace
}  // namespace Engine
