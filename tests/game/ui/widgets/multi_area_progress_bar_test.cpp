#include "game/ui/widgets/multi_area_progress_bar.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "game/core/time/time.h"

namespace Vexo::UI {
namespace {

class ProgressBar : public testing::Test {
 protected:
  Engine::TestWorld world;
  MultiAreaProgressBar* bar = nullptr;
  Engine::Slider* slider = nullptr;
  std::vector<int> reached;

  struct Ear : Engine::Tracked {
    std::vector<int>* heard = nullptr;
    void Hear(int area) { heard->push_back(area); }
  } ear;

  static constexpr bool animated = true, atOnce = false;
  /// Both return the number of points that the bar moves to.
  int SetPoints(int points, bool animate) { return bar->UpdateBar(points, animate, /*add=*/false); }
  int AddPoints(int points, bool animate) { return bar->UpdateBar(points, animate, /*add=*/true); }
  void MakeBar(const std::string& areas) {
    auto& track =
        world.Place("Track at=fill\n  Bar size=100,10 +Slider\n    +MultiAreaProgressBar slider=." +
                    std::string(" timeInBetweenNewSteps=0.5 speedMultiplier=2\n") +
                    "      progressBarSteps\n" + areas + "  Sparks +ParticleSystem rate=1 looping=yes\n");
    bar = track.Child("Bar")->Get<MultiAreaProgressBar>();
    slider = track.Child("Bar")->Get<Engine::Slider>();
    sparks = track.Child("Sparks")->Get<Engine::ParticleSystem>();
    ear.heard = &reached;
    bar->OnReachedNewArea.RegisterListener(Engine::Listen<&Ear::Hear>(&ear));
    world.Step();
  }
  Engine::ParticleSystem* sparks = nullptr;
};

constexpr const char* threeAreas =
    "        - step=10 targetPercentageInBar=0.5\n"
    "        - step=20 targetPercentageInBar=0.25\n"
    "        - step=30 targetPercentageInBar=0.25\n";

TEST_F(ProgressBar, PausesAtEachFullAreaAndReportsIt) {
  // The areas are full at 10, 20 and 30 points, and fill a half, a quarter and a quarter of the bar.
  MakeBar(threeAreas);
  EXPECT_FALSE(sparks->Playing());
  SetPoints(0, atOnce);
  EXPECT_EQ(SetPoints(25, animated), 25);
  world.Play(0.25);
  EXPECT_NEAR(slider->Value(), 0.25f, 0.05f) << "the bar must be halfway through the first area";
  EXPECT_TRUE(sparks->Playing());
  world.Play(0.35);
  EXPECT_EQ(reached, std::vector{1});
  const float pausedAt = slider->Value();
  world.Play(0.3);
  EXPECT_EQ(slider->Value(), pausedAt) << "the bar must pause for 0.5 s";
  world.Play(3);
  EXPECT_EQ(reached, (std::vector{1, 2}));
  EXPECT_EQ(bar->CurrentDisplayedPointValue(), 25);
  EXPECT_NEAR(slider->Value(), 0.5f + 0.25f + 0.25f * 5 / 10, 0.001f)
      << "two areas must be full, and 5 of the 10 points of the third";
  EXPECT_FALSE(sparks->Playing());

  EXPECT_EQ(AddPoints(10, animated), 35);
  world.Play(3);
  EXPECT_EQ(reached, (std::vector{1, 2, 3}));
  EXPECT_EQ(slider->Value(), 1);
  EXPECT_EQ(bar->CurrentDisplayedPointValue(), 35);
}

TEST_F(ProgressBar, StopsAtThePointsThatItIsGiven) {
  // The areas of `threeAreas` are full at 10, 20 and 30 points, and fill a half, a quarter and a quarter of
  // the bar. The last two cases have other areas: `step` is the number of points at which an area is full,
  // counted from the start of the bar, and `targetPercentageInBar` is the fraction of the bar that it fills.
  const struct {
    const char* name;
    const char* areas;
    int from, to;              // points
    float shown;               // the fraction of the bar that is filled at the end
    std::vector<int> reached;  // the numbers of full areas that are reported on the way
  } cases[] = {{"to the end of the first area", threeAreas, 0, 10, 0.5f, {1}},
               {"to the end of the bar", threeAreas, 25, 30, 1, {3}},
               {"back into the first area", threeAreas, 25, 5, 0.5f * 5 / 10, {}},
               {"no change", threeAreas, 15, 15, 0.5f + 0.25f * 5 / 10, {}},
               {"over an empty area: areas 1 and 2 are both full at 10 points, and only the last is reported",
                "        - step=10 targetPercentageInBar=0.5\n        - step=10 targetPercentageInBar=0.25\n"
                "        - step=20 targetPercentageInBar=0.25\n",
                5,
                15,
                0.5f + 0.25f + 0.25f * 5 / 10,
                {2}},
               {"from a first area without length",
                "        - step=0 targetPercentageInBar=0.5\n        - step=20 targetPercentageInBar=0.5\n",
                0,
                10,
                0.5f + 0.5f * 10 / 20,
                {}}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    reached.clear();
    MakeBar(c.areas);
    SetPoints(c.from, atOnce);
    reached.clear();
    SetPoints(c.to, animated);
    world.Play(5);
    EXPECT_NEAR(slider->Value(), c.shown, 0.001f);
    EXPECT_EQ(reached, c.reached);
    EXPECT_FALSE(sparks->Playing());
  }
}

TEST_F(ProgressBar, InitChangesItsAreasOnlyIfTheirNumberIsRight) {
  // The areas are full at 10, 20 and 30 points, and fill a half, a quarter and a quarter of the bar.
  Engine::Log::Quiet(true);
  MakeBar(threeAreas);
  bar->Init({1, 2, 3, 4});  // four areas: must be ignored
  SetPoints(5, atOnce);
  EXPECT_NEAR(slider->Value(), 0.25f, 0.001f);
  bar->Init({5, 10, 20});  // from now on, 10 points fill the first two areas
  AddPoints(5, atOnce);
  EXPECT_NEAR(slider->Value(), 0.5f + 0.25f, 0.001f) << "5 added points must make 10";
}

TEST_F(ProgressBar, FallsFromFullToALowerValue) {
  // The areas are full at 10, 20 and 30 points, and fill a half, a quarter and a quarter of the bar.
  MakeBar(threeAreas);
  SetPoints(30, atOnce);
  SetPoints(5, animated);
  world.Play(1);
  EXPECT_FLOAT_EQ(bar->CurrentSliderValue(), 0.25f);
}

}  // namespace
}  // namespace Vexo::UI
