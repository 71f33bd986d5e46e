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

class Curtain : public testing::Test {
 protected:
  Curtain() {
    world.Place("Clocks +TimeManager");
    world.Place("Curtain +LoadingScreen spinner=Spinner +Animator machine=Curtain\n  Spinner off\n");
  }
  LoadingScreen::Action Say(const char* word) {
    return [this, word] { said += word; };
  }
  /// Returns how many frames pass until the curtain has this state.
  int Until(States state) {
    for (int i = 1; i < 100; ++i) {
      world.Step();
      if (LoadingScreen::State() == state) return i;
    }
    return -1;
  }
  Engine::TestWorld world{{{"Curtain.tree", curtain}}};
  std::string said;
};

TEST_F(Curtain, RunsAllCallbacksBehindItAndOpensByTheFramesOfTheFirst) {
  LoadingScreen::Show(Say("a"), 3);
  world.Step();
  LoadingScreen::Show(Say("b"), 5);
  EXPECT_NE(Until(States::Waiting), -1);
  EXPECT_EQ(said, "ab");
  EXPECT_EQ(Until(States::Hide), 4);
  LoadingScreen::Show(Say("c"));  // while it opens
  EXPECT_NE(Until(States::Waiting), -1);
  EXPECT_EQ(said, "abc");
  LoadingScreen::Show([&] { LoadingScreen::Show(Say("e"), 0), said += "d"; }, -1);  // while it is closed
  world.Step();
  world.Step();
  EXPECT_EQ(said, "abcde");
  EXPECT_NE(Until(States::Idle), -1);
}

TEST_F(Curtain, WaitsForHideWheneverThatComes) {
  LoadingScreen::Show(Say("a"), -1);
  EXPECT_NE(Until(States::Waiting), -1);
  EXPECT_EQ(Until(States::Hide), -1);
  LoadingScreen::Hide(0);
  EXPECT_EQ(Until(States::Hide), 1);
  EXPECT_NE(Until(States::Idle), -1);

  LoadingScreen::Show(Say("b"), -1);
  LoadingScreen::Hide(1);  // before the curtain has closed
  EXPECT_NE(Until(States::Idle), -1);
  Engine::Log::Quiet(true);
  LoadingScreen::Show([] { throw std::runtime_error("no such level"); }, -1);
  LoadingScreen::Show(Say("c"));
  EXPECT_NE(Until(States::Idle), -1) << "the curtain must open although the callback has failed";
  EXPECT_EQ(said, "abc");
}

TEST_F(Curtain, LosesNoCallbackInAnyOrder) {
  Engine::Random random;
  random.Seed(5);
  Engine::Log::Quiet(true);
  int asked = 0, ran = 0;
  for (int i = 0; i < 20'000; ++i) {
    const int frames = random.Int(-1, 4);
    switch (random.Int(0, 8)) {
      case 0: ++asked, LoadingScreen::Show([&] { ++ran; }, frames); break;
      case 1:
        ++asked;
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
  EXPECT_EQ(ran, asked);
}

TEST_F(Curtain, TheSpinnerGivesUpAndMayStartAnew) {
  LoadingScreen::ShowSpinner([this] { LoadingScreen::ShowSpinner(Say("second"), 1), said += "first "; }, 1);
  EXPECT_TRUE(LoadingScreen::IsLoadingScreenOrSpinnerActive());
  EXPECT_FALSE(LoadingScreen::IsActive());
  world.Play(1.2);
  EXPECT_EQ(said, "first ");
  EXPECT_TRUE(LoadingScreen::IsSpinnerActive());
  world.Play(1);
  EXPECT_EQ(said, "first second");
  EXPECT_FALSE(LoadingScreen::IsSpinnerActive());
}

TEST_F(Curtain, TheSpinnerStaysForTheLastWait) {
  auto purchase = LoadingScreen::HoldSpinner(5), link = LoadingScreen::HoldSpinner(1, Say("given up"));
  LoadingScreen::HideSpinner();  // an answer to something else
  world.Step(1.2);
  world.Step(0);
  EXPECT_EQ(said, "given up");
  EXPECT_TRUE(LoadingScreen::IsSpinnerActive());
  purchase = {};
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

TEST(LoadingScreenProgress, RunsPartsInTurnAndTriesAgainWhatFailed) {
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
  EXPECT_THROW(LoadingScreenProgress::Show(callback, {{0.5f, &a}, {0.4f, &b}}), std::logic_error);
  world.Step();
  EXPECT_EQ(LoadingScreenProgress::State(), LoadingScreenProgress::States::Show)
      << "the loading screen must cover the game from the start";

  LoadingScreenProgress::Show(callback, {{0.25f, &a}, {0.75f, &b}});
  world.Step();
  EXPECT_EQ(a.started, 1);
  EXPECT_EQ(b.started, 0);
  a.SetProgress(0.5f);
  world.Step();
  EXPECT_EQ(text("Percent"), "12%");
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
