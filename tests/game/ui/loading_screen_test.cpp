#include "game/ui/loading_screen.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/base/random.h"
#include "game/core/time/time.h"
#include "game/ui/loading_screen_progress.h"

namespace Vexo {
namespace {

using States = LoadingScreen::States;

const std::string curtain =
    "+Machine\n"
    "  trigger Show\n"
    "  trigger Hide\n"
    "  state Open\n"
    "    to Closing when=Show\n"
    "  state Closing clip=Close\n"
    "    to Opening when=Hide\n"
    "  state Opening clip=Open\n"
    "    to Closing when=Show\n"
    "  clip Close\n"
    "    event 0.1 OnShowDone\n"
    "  clip Open\n"
    "    event 0.1 OnHideDone\n";

class LoadingScreenTest : public testing::Test {
 protected:
  LoadingScreenTest() {
    world.Place("Clocks +TimeManager");
    world.Place("Curtain +LoadingScreen spinner=Spinner +Animator machine=Curtain\n  Spinner off\n");
  }
  LoadingScreen::Action Note(const char* word) {
    return [this, word] { calls += word; };
  }
  static constexpr int never = -1;
  /// Returns how many frames pass until the loading screen has this state, or `never`.
  int FramesUntil(States state) {
    for (int i = 1; i < 100; ++i) {
      world.Step();
      if (LoadingScreen::State() == state) return i;
    }
    return never;
  }
  Engine::TestWorld world{{{"Curtain.tree", curtain}}};
  std::string calls;
};

TEST_F(LoadingScreenTest, RunsAllCallbacksWhileItIsClosed) {
  LoadingScreen::Show(Note("a"), /*waitAfterCallbackExecution=*/3);
  world.Step();
  LoadingScreen::Show(Note("b"), 5);  // while it closes: the 3 frames of the first call apply
  EXPECT_NE(FramesUntil(States::Waiting), never);
  EXPECT_EQ(calls, "ab");
  EXPECT_EQ(FramesUntil(States::Hide), 4) << "it must open after 3 more frames, as the first call says";
  LoadingScreen::Show(Note("c"));  // while it opens
  EXPECT_NE(FramesUntil(States::Waiting), never);
  EXPECT_EQ(calls, "abc");
  LoadingScreen::Show([&] { LoadingScreen::Show(Note("e"), 0), calls += "d"; }, -1);  // while it is closed
  world.Step();
  world.Step();
  EXPECT_EQ(calls, "abcde") << "a callback that is added by another one must run, too";
  EXPECT_NE(FramesUntil(States::Idle), never);
}

TEST_F(LoadingScreenTest, StaysClosedUntilHideIsCalled) {
  constexpr int untilHide = -1;
  LoadingScreen::Show(Note("a"), untilHide);
  EXPECT_NE(FramesUntil(States::Waiting), never);
  EXPECT_EQ(FramesUntil(States::Hide), never);
  LoadingScreen::Hide(/*waitAfterCallbackExecution=*/0);
  EXPECT_EQ(FramesUntil(States::Hide), 1);
  EXPECT_NE(FramesUntil(States::Idle), never);

  LoadingScreen::Show(Note("b"), untilHide);
  LoadingScreen::Hide(/*waitAfterCallbackExecution=*/1);  // before it has closed
  EXPECT_NE(FramesUntil(States::Idle), never);
  Engine::Log::Quiet(true);
  LoadingScreen::Show([] { throw std::runtime_error("no such level"); }, untilHide);
  LoadingScreen::Show(Note("c"));
  EXPECT_NE(FramesUntil(States::Idle), never)
      << "the loading screen must open although the callback has failed";
  EXPECT_EQ(calls, "abc");
}

TEST_F(LoadingScreenTest, RunsEachCallbackOnceAfterRandomCalls) {
  Engine::Random random;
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
              ++ran;
              throw std::runtime_error("broken");
            },
            frames);
        break;
      case 2: LoadingScreen::Show(); break;
      case 3: LoadingScreen::Hide(std::max(frames, 0)); break;
      case 4: LoadingScreen::Hide(); break;
      default: world.Step(); break;
    }
  }
  LoadingScreen::Hide(0);
  for (int i = 0; i < 60 && LoadingScreen::IsActive(); ++i) {
    world.Step();
    if (LoadingScreen::State() == States::Waiting) LoadingScreen::Hide(0);
  }
  EXPECT_EQ(LoadingScreen::State(), States::Idle);
  EXPECT_EQ(ran, callbacks);
}

TEST_F(LoadingScreenTest, AfterItsTimeoutTheSpinnerCanBeShownAgain) {
  const auto showAgain = [this] {
    LoadingScreen::ShowSpinner(/*onTimeout=*/Note("second"), /*timeout=*/1);
    calls += "first ";
  };
  LoadingScreen::ShowSpinner(/*onTimeout=*/showAgain, /*timeout=*/1);
  EXPECT_TRUE(LoadingScreen::IsLoadingScreenOrSpinnerActive());
  EXPECT_FALSE(LoadingScreen::IsActive());
  world.Play(1.2);
  EXPECT_EQ(calls, "first ");
  EXPECT_TRUE(LoadingScreen::IsSpinnerActive());
  world.Play(1);
  EXPECT_EQ(calls, "first second");
  EXPECT_FALSE(LoadingScreen::IsSpinnerActive());
}

TEST_F(LoadingScreenTest, TheSpinnerStaysUntilNobodyHoldsIt) {
  auto purchase = LoadingScreen::HoldSpinner(/*timeout=*/5),
       link = LoadingScreen::HoldSpinner(/*timeout=*/1, /*onTimeout=*/Note("link timed out"));
  LoadingScreen::HideSpinner();  // only ends what ShowSpinner began
  world.Step(1.2);               // longer than the time-out of `link`
  world.Step(0);                 // by now, the time-out has been reported
  EXPECT_EQ(calls, "link timed out");
  EXPECT_TRUE(LoadingScreen::IsSpinnerActive());
  purchase = {};  // no longer holds the spinner
  EXPECT_FALSE(LoadingScreen::IsSpinnerActive());
}

/// Work that the test does by hand.
struct Work : LoadingScreenProgressPart {
  static void Describe(Engine::Description<Work>& d) { d.Base<LoadingScreenProgressPart>(); }
  int started = 0, restarted = 0;
  void StartProgression() override { ++started, SetProgressState(ProgressStates::Progressing); }
  void ProgressionRestarted() override { ++restarted; }
  void Finish() { SetProgress(1), SetProgressState(ProgressStates::Done); }
  void Fail(const char* why) { SetProgressErrorText(why), SetProgressState(ProgressStates::Error); }
};
ENGINE_REGISTER(Work);

TEST(LoadingScreenProgress, RunsItsPartsOneAfterAnotherAndRetriesThoseThatFailed) {
  Engine::TestWorld world(
      {{"Fade.tree",
        "+Machine\n  trigger Show\n  trigger Hide\n  state Shown\n    to Hiding when=Hide\n"
        "  state Hiding clip=Hide\n  clip Hide\n    event 0.1 OnHideDone\n"}});
  auto& screen = world.Place(
      "Loading +Animator machine=Fade\n"
      "  +LoadingScreenProgress progressBar=Bar progressAmount=Percent statusText=Status\n"
      "    statusTextContainer=Status retryButton=Retry\n"
      "  Bar +Slider\n  Percent +Text\n  Status off +Text\n  Retry off\n");
  const auto text = [&](const char* name) { return screen.Child(name)->Get<Engine::Text>()->Value(); };
  auto& a = *world.Place("A +Work").Get<Work>();
  auto& b = *world.Place("B +Work").Get<Work>();
  int done = 0;
  const auto callback = [&] { ++done; };
  EXPECT_THROW(LoadingScreenProgress::Show(callback, {{0.5f, &a}, {0.4f, &b}}), std::logic_error)
      << "the shares of the bar must add up to 1";
  world.Step();
  EXPECT_EQ(LoadingScreenProgress::State(), LoadingScreenProgress::States::Show)
      << "the loading screen must cover the game from the start";

  LoadingScreenProgress::Show(callback, {{0.25f, &a}, {0.75f, &b}});
  world.Step();
  EXPECT_EQ(a.started, 1);
  EXPECT_EQ(b.started, 0);
  a.SetProgress(0.5f);
  world.Step();
  EXPECT_EQ(text("Percent"), "12%") << "half of the first part is 12.5% of all";
  a.Finish();
  b.SetProgress(1);  // reports 100% too early
  world.Step();
  EXPECT_EQ(b.started, 1);
  world.Step();
  EXPECT_EQ(text("Percent"), "100%");
  EXPECT_EQ(done, 0) << "the callback must wait for the second part";

  a.Fail("No bundles");
  b.Fail("No connection");
  world.Step();
  EXPECT_EQ(text("Status"), "No bundles");
  EXPECT_TRUE(screen.Child("Retry")->ActiveSelf());
  screen.Get<LoadingScreenProgress>()->Retry();
  EXPECT_FALSE(screen.Child("Retry")->ActiveSelf());
  EXPECT_EQ(a.restarted + b.restarted, 2);
  a.Finish();
  b.Finish();
  world.Play(0.3);
  EXPECT_EQ(done, 1);
  EXPECT_FALSE(LoadingScreenProgress::IsActive());
}

}  // namespace
}  // namespace Vexo
