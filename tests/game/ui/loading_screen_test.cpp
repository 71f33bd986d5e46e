/*
 * Tests a loading screen that runs callbacks while it covers the game, its spinner, and a second
 * loading screen that works through parts with a progress bar. The screens are placed in a test
 * world but controlled through static calls, and they change state as the test steps the world.
 * Callbacks append words to a string or raise a counter, which shows whether, how often and in
 * which order they ran. The parts of the second screen do nothing by themselves: the test sets
 * their progress and state by hand.
 */
#include "game/ui/loading_screen.h"

#include <gtest/gtest.h>

#include "engine/base/random.h"
#include "game/core/time/time.h"
#include "game/ui/loading_screen_progress.h"
#include "loading_screen_for_tests.h"

namespace Vexo {
namespace {

using States = LoadingScreen::States;

class LoadingScreenTest : public testing::Test {
 protected:
  LoadingScreenTest() {
    world.Place("Clocks +TimeManager");
    PlaceLoadingScreen(world);
  }
  // The callback keeps the pointer, not a copy of the word, so the word must outlive it. A string
  // literal does.
  LoadingScreen::Action Note(const char* word) {
    return [this, word] { calls += word; };
  }
  /// What the states mean to the player.
  static constexpr States coversGame = States::Waiting, disappears = States::Hide, isGone = States::Idle;
  static constexpr int untilHideIsCalled = -1;  // instead of a number of frames
  // Has the same value as untilHideIsCalled, but is only a result of FramesUntil, never an
  // argument of Show.
  static constexpr int never = -1;

  /// Returns how many frames pass until the loading screen has this state, or `never`.
  int FramesUntil(States state) {
    // The state is checked after each step, so a state that the screen already has at the call
    // does not count by itself: the smallest result is 1. It gives up after 99 frames, so a screen
    // that is stuck makes the test fail instead of hang.
    for (int i = 1; i < 100; ++i) {
      world.Step();
      if (LoadingScreen::State() == state) return i;
    }
    return never;
  }
  bool PlayUntil(States state) { return FramesUntil(state) != never; }

  Engine::TestWorld world;
  std::string calls;
};

TEST_F(LoadingScreenTest, RunsAllCallbacksWhileItCoversTheGame) {
  LoadingScreen::Show(Note("a"));
  world.Step();
  // The second callback joins the first one. Both must have run by the time the state is seen to
  // be Waiting.
  LoadingScreen::Show(Note("b"));  // while the loading screen appears
  EXPECT_TRUE(PlayUntil(coversGame));
  EXPECT_EQ(calls, "ab");

  EXPECT_TRUE(PlayUntil(disappears));
  LoadingScreen::Show(Note("c"));  // while it disappears
  EXPECT_TRUE(PlayUntil(coversGame));
  EXPECT_EQ(calls, "abc");
}

// The first callback wants the game to stay covered until Hide is called. But it adds a second one, which
// wants the loading screen to disappear at once.
TEST_F(LoadingScreenTest, ACallbackAddedByAnotherRunsAfterItAndDecidesWhenTheScreenDisappears) {
  LoadingScreen::Show();
  EXPECT_TRUE(PlayUntil(coversGame));
  const auto addSecond = [this] {
    // The second callback is added before the word "first " is. If Show ran it at once, the result
    // would be "secondfirst ".
    LoadingScreen::Show(Note("second"), /*waitAfterCallbackExecution=*/0);
    calls += "first ";
  };
  // The game is already covered here, so this callback needs no closing animation before it runs.
  LoadingScreen::Show(addSecond, untilHideIsCalled);
  world.Step();
  world.Step();
  EXPECT_EQ(calls, "first second");
  EXPECT_TRUE(PlayUntil(isGone));
}

TEST_F(LoadingScreenTest, CoversTheGameForAsManyFramesAsTheFirstCallerSays) {
  LoadingScreen::Show(Note("first"), /*waitAfterCallbackExecution=*/3);
  world.Step();
  // The 5 frames of the second caller must have no effect, because the screen is already on its
  // way with the 3 frames of the first.
  LoadingScreen::Show(Note("second"), /*waitAfterCallbackExecution=*/5);
  EXPECT_TRUE(PlayUntil(coversGame));
  // Counting starts after the step that reached Waiting. The next 3 steps leave the game covered,
  // and the fourth changes the state, which gives 4.
  EXPECT_EQ(FramesUntil(disappears), 3 + 1) << "after 3 whole frames, it must disappear";
}

TEST_F(LoadingScreenTest, CanCoverTheGameUntilHideIsCalled) {
  LoadingScreen::Show(Note("a"), untilHideIsCalled);
  EXPECT_TRUE(PlayUntil(coversGame));
  // Nothing has called Hide, so the screen must still cover the game after 99 more frames.
  EXPECT_EQ(FramesUntil(disappears), never);
  LoadingScreen::Hide(/*waitAfterCallbackExecution=*/0);
  EXPECT_EQ(FramesUntil(disappears), 1);
  EXPECT_TRUE(PlayUntil(isGone));

  LoadingScreen::Show(Note("b"), untilHideIsCalled);
  LoadingScreen::Hide(/*waitAfterCallbackExecution=*/1);  // before it covers the game
  EXPECT_TRUE(PlayUntil(isGone));
  EXPECT_EQ(calls, "ab") << "an early call of Hide must not prevent the callback";
}

TEST_F(LoadingScreenTest, DisappearsByItselfIfACallbackFails) {
  Engine::Log::Quiet(true);
  // The failing callback asks to wait for Hide, which nobody calls here. The screen must drop that
  // wait, or it would cover the game forever, and it must still run the callback that comes after
  // the failing one.
  LoadingScreen::Show([] { throw std::runtime_error("no such level"); }, untilHideIsCalled);
  LoadingScreen::Show(Note("next callback"));
  EXPECT_TRUE(PlayUntil(isGone));
  EXPECT_EQ(calls, "next callback");
}

TEST_F(LoadingScreenTest, RunsEachCallbackOnceAfterRandomCalls) {
  Engine::Random random;
  // A fixed seed gives the same calls in each run, so a failure can be repeated.
  random.Seed(5);
  Engine::Log::Quiet(true);
  int callbacks = 0, ran = 0;
  for (int i = 0; i < 20'000; ++i) {
    const int frames = random.Int(-1, 4);  // to wait after the callback. -1: until Hide is called
    switch (random.Int(0, 8)) {
      case 0: ++callbacks, LoadingScreen::Show([&] { ++ran; }, frames); break;
      case 1:
        ++callbacks;
        LoadingScreen::Show(
            [&ran] {
              // Counted before the throw, so a callback that fails still counts as one that ran.
              ++ran;
              throw std::runtime_error("broken");
            },
            frames);
        break;
      case 2: LoadingScreen::Show(); break;
      // Hide gets a number of frames here, so -1, which tells Show to wait for Hide, becomes 0.
      case 3: LoadingScreen::Hide(std::max(frames, 0)); break;
      case 4: LoadingScreen::Hide(); break;
      default: world.Step(); break;
    }
  }
  LoadingScreen::Hide(0);
  // Callbacks that are still waiting may ask for Hide once they have run, so one call before the
  // loop is not enough. Hide is called again whenever the screen waits. The limit of 60 frames
  // ends the loop if the screen never becomes idle.
  for (int i = 0; i < 60 && LoadingScreen::IsActive(); ++i) {
    world.Step();
    if (LoadingScreen::State() == States::Waiting) LoadingScreen::Hide(0);
  }
  EXPECT_EQ(LoadingScreen::State(), States::Idle);
  EXPECT_EQ(ran, callbacks);
}

TEST_F(LoadingScreenTest, AfterItsTimeoutTheSpinnerCanBeShownAgain) {
  const auto showAgain = [this] {
    // Shows the spinner from within its own time-out. If the time-out hid the spinner after this
    // callback instead of before it, the new spinner would be lost at once.
    LoadingScreen::ShowSpinner(/*onTimeout=*/Note("second"), /*timeout=*/1);
    calls += "first ";
  };
  LoadingScreen::ShowSpinner(/*onTimeout=*/showAgain, /*timeout=*/1);
  EXPECT_TRUE(LoadingScreen::IsLoadingScreenOrSpinnerActive());
  EXPECT_FALSE(LoadingScreen::IsActive());
  // Longer than the first time-out of 1, but too short for the second, which only begins when the
  // first is over.
  world.Play(1.2);
  EXPECT_EQ(calls, "first ");
  EXPECT_TRUE(LoadingScreen::IsSpinnerActive());
  world.Play(1);
  EXPECT_EQ(calls, "first second");
  EXPECT_FALSE(LoadingScreen::IsSpinnerActive());
}

TEST_F(LoadingScreenTest, TheSpinnerStaysUntilNobodyHoldsIt) {
  // Two holders with different time-outs: 1.2 seconds are too long for `link` but not for
  // `purchase`, which must keep the spinner visible alone.
  auto purchase = LoadingScreen::HoldSpinner(/*timeout=*/5),
       link = LoadingScreen::HoldSpinner(/*timeout=*/1, /*onTimeout=*/Note("link timed out"));
  LoadingScreen::HideSpinner();  // only ends what ShowSpinner began
  world.Step(1.2);               // longer than the time-out of `link`
  world.Step(0);                 // by now, the time-out has been reported
  EXPECT_EQ(calls, "link timed out");
  EXPECT_TRUE(LoadingScreen::IsSpinnerActive());
  // Assigning an empty hold releases the old one immediately, so no frame is needed before the
  // check.
  purchase = {};  // no longer holds the spinner
  EXPECT_FALSE(LoadingScreen::IsSpinnerActive());
}

/// Work that the test does by hand.
struct Work : LoadingScreenProgressPart {
  static void Describe(Engine::Description<Work>& d) { d.Base<LoadingScreenProgressPart>(); }
  int started = 0, restarted = 0;
  // The part then stays in progress until the test calls Finish or Fail.
  void StartProgression() override { ++started, SetProgressState(ProgressStates::Progressing); }
  void ProgressionRestarted() override { ++restarted; }
  void Finish() { SetProgress(1), SetProgressState(ProgressStates::Done); }
  // The text is set before the state, so it is already there when the state becomes Error.
  void Fail(const char* why) { SetProgressErrorText(why), SetProgressState(ProgressStates::Error); }
};
ENGINE_REGISTER(Work);

class LoadingProgress : public testing::Test {
 protected:
  // The machine begins in Shown, so this screen covers the game from the start. Only hiding has a
  // clip, whose event at 0.1 reports the end.
  Engine::TestWorld world{
      {{"Fade.tree",
        "+Machine\n  trigger Show\n  trigger Hide\n  state Shown\n    to Hiding when=Hide\n"
        "  state Hiding clip=Hide\n  clip Hide\n    event 0.1 OnHideDone\n"}}};
  Engine::SceneObject& screen = world.Place(
      "Loading +Animator machine=Fade\n"
      "  +LoadingScreenProgress progressBar=Bar progressAmount=Percent statusText=Status\n"
      "    statusTextContainer=Status retryButton=Retry\n"
      "  Bar +Slider\n  Percent +Text\n  Status off +Text\n  Retry off\n");
  Work& a = *world.Place("A +Work").Get<Work>();
  Work& b = *world.Place("B +Work").Get<Work>();
  int callbackCalls = 0;

  std::string Text(const char* name) const { return screen.Child(name)->Get<Engine::Text>()->Value(); }
  /// Lets the loading screen run `a` and then `b`. Their shares of the progress bar must add up to 1.
  void Show(float shareOfA, float shareOfB) {
    LoadingScreenProgress::Show([this] { ++callbackCalls; }, {{shareOfA, &a}, {shareOfB, &b}});
  }
};

TEST_F(LoadingProgress, RefusesPartsWhoseSharesOfTheProgressBarDoNotAddUpTo1) {
  // 0.5 + 0.4 is only 0.9, so the bar could never be full.
  EXPECT_THROW(Show(/*shareOfA=*/0.5f, /*shareOfB=*/0.4f), std::logic_error);
  world.Step();
  EXPECT_EQ(LoadingScreenProgress::State(), LoadingScreenProgress::States::Show)
      << "the loading screen must still cover the game";
}

TEST_F(LoadingProgress, RunsItsPartsOneAfterAnotherAndThenTheCallback) {
  Show(/*shareOfA=*/0.25f, /*shareOfB=*/0.75f);
  world.Step();
  EXPECT_EQ(a.started, 1);
  EXPECT_EQ(b.started, 0);

  a.SetProgress(0.5f);
  world.Step();
  EXPECT_EQ(Text("Percent"), "12%") << "half of part A is 12.5% of all";

  a.Finish();
  world.Step();
  EXPECT_EQ(b.started, 1);
  // Part A gives its whole share of 0.25 and part B 1 * 0.75, so the bar is full although B is
  // still in progress.
  b.SetProgress(1);
  world.Step();
  EXPECT_EQ(Text("Percent"), "100%");
  EXPECT_EQ(callbackCalls, 0) << "the callback must wait until part B is done, not only at 100%";

  b.Finish();
  // Long enough for the hiding clip, whose event comes at 0.1.
  world.Play(0.3);
  EXPECT_EQ(callbackCalls, 1);
  EXPECT_FALSE(LoadingScreenProgress::IsActive());
}

TEST_F(LoadingProgress, ShowsTheFirstErrorAndRestartsAllFailedPartsOnRetry) {
  Show(/*shareOfA=*/0.5f, /*shareOfB=*/0.5f);
  world.Step();
  a.Fail("No bundles");
  b.Fail("No connection");  // even before its turn
  world.Step();
  EXPECT_EQ(Text("Status"), "No bundles");
  EXPECT_TRUE(screen.Child("Retry")->ActiveSelf());

  // Retry works at once: the button is hidden and both parts are restarted before another frame
  // passes.
  screen.Get<LoadingScreenProgress>()->Retry();
  EXPECT_FALSE(screen.Child("Retry")->ActiveSelf());
  EXPECT_EQ(a.restarted, 1);
  EXPECT_EQ(b.restarted, 1);

  // Both parts finish without a frame between them, and the callback must still come exactly once.
  a.Finish();
  b.Finish();
  world.Play(0.3);
  EXPECT_EQ(callbackCalls, 1);
  EXPECT_FALSE(LoadingScreenProgress::IsActive());
}

}  // namespace
}  // namespace Vexo
