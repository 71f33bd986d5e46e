/*
 * Feeds raw events into Input::Take() and checks what the game sees of them frame by frame. Events
 * only wait until the next Input::Step(), which turns them into touches with one phase for each
 * finger, and into the state of keys and mouse buttons. Most checks compare the short text that
 * TouchesInNextFrame() makes of a frame, so each of its calls moves time on. The last test lets a
 * script supply the events instead, and records them.
 */
#include "engine/input/input.h"

#include <gtest/gtest.h>

#include "engine/describe/tree.h"
#include "engine/input/input_script.h"
#include "engine/scene/frame.h"

namespace Engine {
namespace {

using Kind = InputEvent::Kind;

/// Runs a frame, and returns every finger with its phase: "0:Began 1:Moved".
std::string TouchesInNextFrame() {
  Engine::Frame::Advance(1 / 60.);
  // Applies the waiting events. The loop below keeps the order of Input::Touches(), and that order
  // is part of what the tests compare.
  Input::Step();
  static constexpr const char* names[] = {"Began", "Moved", "Stationary", "Ended", "Canceled"};
  std::string text;
  for (const Touch& t : Input::Touches())
    text += (text.empty() ? "" : " ") + std::to_string(t.finger) + ':' + names[static_cast<int>(t.phase)];
  return text;
}

TEST(Input, NoTouchIsLostWhenSeveralComeInOneFrame) {
  // Finger 0 taps and comes down again, and finger 1 comes down, all before the first frame. A frame reports
  // only one phase of each finger, so the later events of finger 0 wait for the next frames.
  Input::Take({Kind::TouchDown, 0, {10, 10}});
  Input::Take({Kind::TouchUp, 0, {12, 10}});
  Input::Take({Kind::TouchDown, 0, {50, 50}});
  Input::Take({Kind::TouchDown, 1, {90, 90}});
  EXPECT_EQ(TouchesInNextFrame(), "0:Began 1:Began");
  // Finger 0 went up before the first frame, but its end is reported only now, and its second
  // touch one frame later still.
  EXPECT_EQ(TouchesInNextFrame(), "0:Ended 1:Stationary");
  // The finger came down at 10,10 and went up at 12,10.
  EXPECT_EQ(Input::Touches()[0].movement, Vec2(2, 0));
  // The first touch of finger 0 has left the list, so its new one is added behind finger 1.
  EXPECT_EQ(TouchesInNextFrame(), "1:Stationary 0:Began");
  Input::Take({Kind::TouchMove, 0, {51, 50}});
  // Both moves fall into the same frame and are merged: from 50,50 to 55,53 is a movement of 5,3.
  Input::Take({Kind::TouchMove, 0, {55, 53}});
  EXPECT_EQ(TouchesInNextFrame(), "1:Stationary 0:Moved");
  EXPECT_EQ(Input::Touches()[1].movement, Vec2(5, 3));
  EXPECT_EQ(TouchesInNextFrame(), "1:Stationary 0:Stationary");
}

TEST(Input, WithoutMultiTouchOnlyTheEarliestFingerCounts) {
  // Finger 1 comes first, so it is the one that stays, though its number is higher.
  Input::Take({Kind::TouchDown, 1, {90, 90}});
  Input::Take({Kind::TouchDown, 0, {50, 50}});
  EXPECT_EQ(TouchesInNextFrame(), "1:Began 0:Began");

  Input::SetMultiTouch(false);
  // The later finger is cancelled rather than ended, so the game does not take it for a completed
  // tap.
  EXPECT_EQ(TouchesInNextFrame(), "1:Stationary 0:Canceled");
  Input::Take({Kind::TouchDown, 2, {51, 50}});
  EXPECT_EQ(TouchesInNextFrame(), "1:Stationary") << "another finger must be ignored now";

  Input::ReleaseAll();
  EXPECT_EQ(TouchesInNextFrame(), "1:Canceled");
  // A cancelled touch is reported for one frame and is then gone.
  EXPECT_EQ(TouchesInNextFrame(), "");
}

TEST(Input, TheMouseIsAFingerAndCtrlAddsAnother) {
  Input::Take({Kind::MouseMove, 0, {100, 100}});
  // Without a pressed button, the mouse touches nothing.
  EXPECT_EQ(TouchesInNextFrame(), "");
  Input::Take({Kind::MouseDown, 0, {100, 100}});
  EXPECT_EQ(TouchesInNextFrame(), "1000:Began") << "the mouse counts as finger 1000";
  EXPECT_TRUE(Input::MouseWentDown(0));
  // Ctrl is pressed while the mouse is already down, so the second finger begins later than the
  // first.
  Input::Take({Kind::KeyDown, static_cast<int>(Key::Ctrl), {}});
  EXPECT_EQ(TouchesInNextFrame(), "1000:Stationary 1001:Began");
  Input::Take({Kind::MouseMove, 0, {110, 100}});
  EXPECT_EQ(TouchesInNextFrame(), "1000:Moved 1001:Moved");
  // Mirroring 110,100 gives 1080 - 110 = 970 and 1920 - 100 = 1820.
  EXPECT_EQ(Input::Touches()[1].position, Vec2(970, 1820))
      << "the other finger must mirror the mouse at the middle of the screen, which is 1080 x 1920";
  Input::Take({Kind::MouseUp, 0, {110, 100}});
  EXPECT_EQ(TouchesInNextFrame(), "1000:Ended 1001:Ended");
  Input::Take({Kind::MouseDown, 1, {110, 100}});
  EXPECT_EQ(TouchesInNextFrame(), "") << "the right mouse button must not act as a finger";
}

TEST(Input, AScriptActsLikeFingersAndKeysAndCanBeRecorded) {
  // Each line begins with the number of its frame, counted from the start of the script. Nothing
  // happens in frame 4.
  const std::string text = "1 down 540,200\n2 move 540,300\n3 up 540,300\n5 press Escape\n6 release Escape\n";
  InputScript::Record();
  InputScript::Start("test", text);
  EXPECT_EQ(TouchesInNextFrame(), "0:Began");
  EXPECT_EQ(Input::Touches()[0].position, Vec2(540, 200));
  EXPECT_EQ(TouchesInNextFrame(), "0:Moved");
  EXPECT_EQ(TouchesInNextFrame(), "0:Ended");
  EXPECT_EQ(TouchesInNextFrame(), "");
  // This is frame 5, in which Escape goes down. The next call runs frame 6, which releases it and
  // ends the script.
  TouchesInNextFrame();
  EXPECT_TRUE(Input::WentDown(Key::Escape) && Input::Held(Key::Escape));
  TouchesInNextFrame();
  EXPECT_FALSE(Input::Held(Key::Escape));
  EXPECT_FALSE(InputScript::Running());
  // The recording counts frames just like the script, so it gives the same text again and can be
  // played back.
  EXPECT_EQ(InputScript::Recorded(), text);

  // A tap goes down in its own frame and up in the next, and so does a key. Two commands may share
  // a frame.
  InputScript::Start("test", "1 tap 5,5\n1 key Escape");
  EXPECT_EQ(TouchesInNextFrame(), "0:Began");
  EXPECT_EQ(TouchesInNextFrame(), "0:Ended");
  EXPECT_FALSE(Input::Held(Key::Escape));
  try {
    InputScript::Start("taps.txt", "1 tap 5,5\n2 poke 5,5");
    // Reached only if the wrong command was accepted.
    ADD_FAILURE();
  } catch (const ContentError& e) {
    EXPECT_STREQ(e.what(), "taps.txt:2: unknown command \"poke\"");
  }
}

}  // namespace
}  // namespace Engine
