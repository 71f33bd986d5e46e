#include "game/gameplay/bubbles/components/contextual_bubble_ftue_trigger.h"

#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/i_tutorials_in_level.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay {
namespace {

/// Passes calls on to the level, but notes which tutorial steps are triggered.
class Introductions : public IGameplayServiceForBubbles, public ITutorialsInLevel {
 public:
  IGameplayServiceForBubbles* level = nullptr;
  std::vector<int> steps;

  BubbleColorTypeConverter& ColorTypeConverter() override { return level->ColorTypeConverter(); }
  BubbleTemplatesPool& BubblePool() override { return level->BubblePool(); }
  QIV::Gameplay::BubbleManager& BubbleManager() override { return level->BubbleManager(); }
  Vexo::Fresh<int>& CurrentTurn() override { return level->CurrentTurn(); }
  ILauncher* Launcher() override { return level->Launcher(); }
  float MinHeightForDroppingBubbles() const override { return level->MinHeightForDroppingBubbles(); }
  void DrainCharger(float percent) override { level->DrainCharger(percent); }
  IGameplayUI* UI() const override { return nullptr; }
  ITutorialsInLevel* Tutorials() const override { return const_cast<Introductions*>(this); }

  bool IsAnimatedStepInProgress() const override { return false; }
  bool BlocksTouches() const override { return false; }
  bool ObjectiveBannerIsKnown() const override { return true; }
  bool MayQuitLevel() const override { return true; }
  void RackScrolledIn() override {}
  bool ContextualStepsAreQueued() const override { return false; }
  bool ChargeBarIsKnown() const override { return true; }
  void ExplainFullChargeBar() override {}
  bool SwappingIsHeldBack() const override { return false; }
  void TriggerStep(FTUE::FTUEStep step) override { steps.push_back(static_cast<int>(step)); }
};

TEST(ContextualBubbleFTUETrigger, IntroducesWhatHangsInTheRack) {
  const struct {
    BubbleType type;
    int step;  // 0: none
  } cases[] = {
      {BubbleType::Color1, 0},
      {BubbleType::AnimalBubbleR1, 1003},
      {BubbleType::TriangleBubbleFlatTop, 1003},
      {BubbleType::Wheel, 1004},
      {BubbleType::Spawner, 1005},
      {BubbleType::WoodBubbleLevel1, 1008},
      {BubbleType::WoodBubbleLevel2, 1009},
      {BubbleType::CoverBubbleR2Color1, 1011},
      {BubbleType::CoverBubbleR3Color1, 1011},
      {BubbleType::BossBubbleR1, 1012},
      {BubbleType::BossSpawnerBubbleR3, 1012},
      {BubbleType::FireBall, 1014},
      {BubbleType::SpecialPowerFireBall, 0},  // the player has won them already
      {BubbleType::PowerupFireBall, 0},
      {BubbleType::LineBlast, 1015},
      {BubbleType::DeadlyBarrierBubble, 1016},
  };
  Introductions introductions;
  PlayedLevel level("", R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 1 2 2 3 3 4 4 1 1
    . . . . 3 . . . . . .)");
  introductions.level = &level.Service();
  for (const auto& c : cases) {
    SCOPED_TRACE(Engine::NamesOf<BubbleType>::Name(c.type));
    IBubble* bubble = level.Service().BubblePool().GetBubble(c.type).bubble;
    ASSERT_TRUE(bubble);
    introductions.steps.clear();
    bubble->OnInitialized().CallListeners({}, &introductions, &level.Service().Rack());
    EXPECT_EQ(introductions.steps, c.step ? std::vector{c.step} : std::vector<int>());
    bubble->Despawn();
  }
}

}  // namespace
}  // namespace QIV::Gameplay
