/*
 * Checks which tutorial step, if any, a bubble triggers when it is initialized. Bubbles come from
 * the pool of a real level, but their event is raised by hand with a substitute for the level's
 * service. This substitute also acts as the tutorials and records the steps, so the test can
 * compare them with the expected one for each kind.
 */
#include "game/gameplay/bubbles/components/contextual_bubble_ftue_trigger.h"

#include "game/core/ids/ftue_step.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/i_tutorials_in_level.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay {
namespace {

/// Passes calls on to the level, but notes which tutorial steps are triggered.
class Introductions : public IGameplayServiceForBubbles, public ITutorialsInLevel {
 public:
  // Not owned. It must be set before a bubble uses this object, as the calls passed on don't check
  // for null.
  IGameplayServiceForBubbles* level = nullptr;
  std::vector<FTUE::FTUEStep> steps;

  BubbleColorTypeConverter& ColorTypeConverter() override { return level->ColorTypeConverter(); }
  BubbleTemplatesPool& BubblePool() override { return level->BubblePool(); }
  QIV::Gameplay::BubbleManager& BubbleManager() override { return level->BubbleManager(); }
  Vexo::Fresh<int>& CurrentTurn() override { return level->CurrentTurn(); }
  ILauncher* Launcher() override { return level->Launcher(); }
  float MinHeightForDroppingBubbles() const override { return level->MinHeightForDroppingBubbles(); }
  void DrainCharger(float percent) override { level->DrainCharger(percent); }
  IGameplayUI* UI() const override { return nullptr; }
  // The getter is const, but its callers need an object that they can change, as a triggered step
  // is added to the list. The cast is allowed because the test's object isn't const itself.
  ITutorialsInLevel* Tutorials() const override { return const_cast<Introductions*>(this); }

  // The fixed answers describe a level in which no step runs, waits or blocks touches, and a
  // player who knows the banner and the charge bar.
  bool IsAnimatedStepInProgress() const override { return false; }
  bool BlocksTouches() const override { return false; }
  bool ObjectiveBannerIsKnown() const override { return true; }
  bool MayQuitLevel() const override { return true; }
  void RackScrolledIn() override {}
  bool ContextualStepsAreQueued() const override { return false; }
  bool ChargeBarIsKnown() const override { return true; }
  void ExplainFullChargeBar() override {}
  bool SwappingIsHeldBack() const override { return false; }
  // Keeps repeats, so a step that is triggered twice fails the comparison.
  void TriggerStep(FTUE::FTUEStep step) override { steps.push_back(step); }
};

TEST(ContextualBubbleFTUETrigger, StartsTheTutorialStepThatIntroducesTheKindOfBubble) {
  using enum FTUE::FTUEStep;
  // None means that no step may be triggered at all, so the list must stay empty. Sizes of one
  // family share a step, as R2 and R3 of the cover bubble do, while the two levels of wood bubbles
  // have one each.
  const struct {
    BubbleType type;
    FTUE::FTUEStep step;
  } cases[] = {
      {BubbleType::Color1, None},
      {BubbleType::AnimalBubbleR1, ContextualIntroToAnimalRescueBubble},
      {BubbleType::TriangleBubbleFlatTop, ContextualIntroToAnimalRescueBubble},
      {BubbleType::Wheel, ContextualIntroToHamsterWheel},
      {BubbleType::Spawner, ContextualIntroToSpawner},
      {BubbleType::WoodBubbleLevel1, ContextualIntroToDestructiveBlockers1Health},
      {BubbleType::WoodBubbleLevel2, ContextualIntroToDestructiveBlockers2Health},
      {BubbleType::CoverBubbleR2Color1, ContextualIntroToMegaBubble},
      {BubbleType::CoverBubbleR3Color1, ContextualIntroToMegaBubble},
      {BubbleType::BossBubbleR1, ContextualIntroToBossBubble},
      {BubbleType::BossSpawnerBubbleR3, ContextualIntroToBossBubble},
      {BubbleType::FireBall, ContextualIntroToFireball},
      {BubbleType::SpecialPowerFireBall, None},  // the player has won them already
      {BubbleType::PowerupFireBall, None},
      {BubbleType::LineBlast, ContextualIntroToLineBlast},
      {BubbleType::DeadlyBarrierBubble, ContextualIntroToHoneyBubble},
  };
  // Declared before the level and so destroyed after it, as the level's bubbles are given a
  // pointer to it.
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
    // One object serves all cases, so steps of the previous kind must go first.
    introductions.steps.clear();
    bubble->OnInitialized().CallListeners({}, &introductions, &level.Service().Rack());
    EXPECT_EQ(introductions.steps, c.step == None ? std::vector<FTUE::FTUEStep>() : std::vector{c.step});
    bubble->Despawn();
  }
}

}  // namespace
}  // namespace QIV::Gameplay
