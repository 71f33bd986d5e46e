#include "game/gameplay/bubbles/components/boss.h"

#include "engine/base/memory.h"
#include "engine/base/random.h"
#include "game/debug/rack_judge.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

/// Returns the colour that defeats the boss.
BubbleColor ColourOfBoss(PlayedLevel& level, PlayedLevel::Place boss) {
  return level.Field(boss.column, boss.row)
      .CurrentBubble()
      ->GetBubbleComponent<IShowsAnotherColor>()
      ->CurrentColor();
}
/// Shoots a bubble of the boss's colour.
void ShootInColourOfBoss(PlayedLevel& level, PlayedLevel::Place boss, PlayedLevel::Place to) {
  const BubbleType type = level.Service().ColorTypeConverter().Convert(ColourOfBoss(level, boss));
  level.ShootColourTo(static_cast<int>(type), to);
}
/// Sets the colour of the bubble that waits behind the loaded one. It becomes the next shot.
void SetColourOfWaitingBubble(PlayedLevel& level, int colour) {
  auto& holder = level.Service().LauncherOfLevel().BubbleHolder();
  const auto type = static_cast<BubbleType>(colour);
  dynamic_cast<IColoredBubble&>(*holder.Slots()[1].Bubble())
      .SwitchColor(level.Service().ColorTypeConverter().Convert(type), type);
}

// Two bosses hang one above the other. Each has a wall of ten barrier bubbles (W) above him, `Staging r` rows
// away.
TEST(Boss, TakesHisWallAndWhatHangsOnItWithHim) {
  struct Case {
    const char *lowerBoss, *rowsAboveHim, *rowsBelowHim;
    const char* drawnWithHim;  // those rows and his own, with "+" for each field that he covers
    PlayedLevel::Place shot;   // beside him
  };
  const Case cases[] = {
      {"BossBubbleR1",
       ". . . . . 2 . . . .\n. . . . . 2 . . . . .",
       "",
       // Here both bosses are of one kind, so the lower one is drawn with the upper one's letter.
       ". . . . . 2 . . . .\n. . . . . 2 . . . . .\n. . . . . A . . . .",
       {6, 9}},
      {"BossSpawnerBubbleR1",
       ". . . . . 2 . . . .\n. . . . . 2 . . . . .",
       "",
       ". . . . . 2 . . . .\n. . . . . 2 . . . . .\n. . . . . B . . . .",
       {6, 9}},
      {"BossBubbleR2",
       ". . . . . 2 . . . .\n. . . . . . . . . . .",
       ". . . . . . . . . . .",
       ". . . . . 2 . . . .\n. . . . . + + . . . .\n. . . . + B + . . .\n. . . . . + + . . . .",
       {5, 11}},
      {"BossBubbleR3",
       ". . . . . . . . . .\n. . . . . . . . . . .",
       ". . . . . . . . . . .\n. . . . . . . . . .",
       ". . . . + + + . . .\n. . . . + + + + . . .\n. . . + + B + + . .\n. . . . + + + + . . .\n. . . . + + "
       "+ . . .",
       {5, 12}},
  };
  const std::string top = "1 1 2 2 3 3 4 4 1 1 2\n", wall = "W W W W W W W W W W\n",
                    noWallYet = ". . . . . . . . . .\n";
  const std::string upperBoss = ". . . . 2 . . . . . .\n. . . . A . . . . .\n. . . . . 3 . . . . .\n";
  const std::string belowLowerWall = ". . . . . 2 2 . . . .\n";
  for (const Case& c : cases) {
    SCOPED_TRACE(c.lowerBoss);
    PlayedLevel level("level 1 boss 2\ndef W BouncyBarrierBubble\ndef A BossBubbleR1 Staging r=2\ndef B " +
                          std::string(c.lowerBoss) + " Staging r=4 FakeColor c=Red",
                      top + noWallYet + upperBoss + noWallYet + belowLowerWall + c.rowsAboveHim +
                          "\n. . . . . B . . . .\n" + c.rowsBelowHim);
    EXPECT_EQ(level.DrawRack(), Rows(top + wall + upperBoss + wall + belowLowerWall + c.drawnWithHim));
    EXPECT_EQ(level.Service().Rack().TopRowToShow(), 5) << "the view must begin at the lower boss's wall";
    level.ShootColourTo(/*Red, as he is*/ 1, c.shot);
    EXPECT_EQ(level.DrawRack(), Rows(top + wall + upperBoss));
    EXPECT_EQ(level.Service().Rack().TopRowToShow(), 1) << "the view must begin at the upper boss's wall";
    EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
  }
}

/// A red boss (B) with a wall of barrier bubbles (W).
const std::string redBoss =
    "level 1 boss 1\ndef W BouncyBarrierBubble\ndef B BossBubbleR1 Staging r=2 FakeColor c=Red";
const std::string rackWithBoss = R"(
    1 1 2 2 3 3 4 4 1 1 2
     . . . . . . . . . .
    . . . . 4 3 . . . . .
     . . . . B . . . . .)";

TEST(Boss, TakesTheColourOfTheNextShotOnceATurn) {
  PlayedLevel level(redBoss, rackWithBoss);
  const PlayedLevel::Place boss{4, 3};
  EXPECT_EQ(ColourOfBoss(level, boss), BubbleColor::Red);
  // After a shot of another colour, he takes the colour of the next one.
  SetColourOfWaitingBubble(level, 3);
  level.ShootColourTo(2, {3, 3});
  EXPECT_EQ(ColourOfBoss(level, boss), BubbleColor::Green);

  // An attempt to destroy him counts as such a shot, too. After it, he can't be defeated in the same turn.
  SetColourOfWaitingBubble(level, 4);
  level.Service().LauncherOfLevel().BubbleHolder().ExchangeBubble();
  level.PlayUntilReady();
  EXPECT_FALSE(level.Field(4, 3).DestroyBubble(/*triggerMatchedParticles=*/false));
  EXPECT_EQ(ColourOfBoss(level, boss), BubbleColor::Yellow);
  level.ShootColourTo(4, {5, 3});
  EXPECT_EQ(ColourOfBoss(level, boss), BubbleColor::Yellow);
  EXPECT_FALSE(level.Over());
  level.ShootColourTo(4, {4, 4});
  EXPECT_EQ(level.Service().State(), GameplayService::States::Won);
}

// The first shot pops the yellow bubbles (4) that hold the boss (B). His wall (W) stands two rows above him.
TEST(Boss, FloatsWhenNothingHoldsHimAndCanStillBeDefeated) {
  PlayedLevel level(redBoss, R"(
    1 1 2 2 3 3 4 4 1 1 2
     . . . . . . . . . .
    . . . . 4 4 . . . . .
     . . . . B . . . . .)");
  level.ShootColourTo(4, {3, 3});
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    1 1 2 2 3 3 4 4 1 1 2
    W W W W W W W W W W
    . . . . . . . . . . .
    . . . . B . . . . .)"));
  EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
  const int hisColour =
      static_cast<int>(level.Service().ColorTypeConverter().Convert(ColourOfBoss(level, {4, 3})));
  const int otherColour = hisColour % 4 + 1;
  level.ShootColourTo(otherColour, {4, 4});
  EXPECT_FALSE(level.Field(4, 4).CurrentBubble()) << "a floating boss must not hold other bubbles";
  EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
  ShootInColourOfBoss(level, /*boss=*/{4, 3}, /*to=*/{4, 4});
  EXPECT_EQ(level.Service().State(), GameplayService::States::Won);
}

/// Makes its bubble indestructible while enabled.
class ProtectionForTests : public Vexo::SceneBehaviour, public IIndestructibilityBubbleComponent {
 public:
  static void Describe(Engine::Description<ProtectionForTests>& d) { d.Base<Vexo::SceneBehaviour>(); }
  bool IsIndestructible() const override { return IsEnabled(); }
};
ENGINE_REGISTER(ProtectionForTests);

// ProtectionForTests makes the boss indestructible until it is disabled.
TEST(Boss, SurvivesAHitWhileAnotherComponentProtectsHim) {
  PlayedLevel level(
      redBoss, rackWithBoss,
      {{"test/Face.tree", "+Machine\n  trigger Hit\n  state Calm\n    to Hurt when=Hit\n  state Hurt\n"},
       {"gameplay/bubbles/BossBubbleR1.tree", R"(Boss from=gameplay/Boss
  +ProtectionForTests
  +Bubble indestructibilityComponents=[.+BubbleComponentIndestructibility .+ProtectionForTests]
  +BubbleComponentBoss animator=Face hitAnimationTrigger=Hit
  new Face +Animator machine=test/Face
)"}});
  level.ShootColourTo(1, {3, 3});
  const Engine::SceneObject& boss = level.Field(4, 3).CurrentBubble()->BubbleObject();
  EXPECT_EQ(boss.Child("Face")->Get<Engine::Animator>()->State().name, "Hurt");
  EXPECT_FALSE(level.Over());
  EXPECT_EQ(level.Field(4, 3).CurrentBubbleType(), BubbleType::BossBubbleR1);
  level.Field(4, 3).CurrentBubble()->GetBubbleComponent<ProtectionForTests>()->SetEnabled(false);
  ShootInColourOfBoss(level, /*boss=*/{4, 3}, /*to=*/{4, 4});
  EXPECT_EQ(level.Service().State(), GameplayService::States::Won);
}

TEST(Boss, DoesNotEndTheNextLevelIfThisOneIsLeftWhileHeIsBeingDefeated) {
  PlayedLevel level(redBoss, rackWithBoss);
  bool hasLeftLevel = false;
  level.EachFrame = [&] {
    const bool isBeingDefeated =
        level.Service().Rack().CurrentState() == Rack::State::ResolvingBubbleComponents;
    if (hasLeftLevel || !isBeingDefeated) return;
    hasLeftLevel = true;
    level.world.Play(0.3);  // his last animation takes a second
    EXPECT_TRUE(level.Field(4, 3).CurrentBubble());
    level.Start(redBoss, rackWithBoss);
  };
  level.ShootColourTo(/*Red, as he is*/ 1, {3, 3});
  ASSERT_TRUE(hasLeftLevel);
  level.world.Play(100);
  EXPECT_FALSE(level.Over());
  level.ShootColourTo(1, {3, 3});
  EXPECT_EQ(level.Service().State(), GameplayService::States::Won);
}

TEST(Boss, AllocatesNothingWhileHeSpawnsBubbles) {
  const std::string kinds =
      "level 1 boss 2\ndef A BossBubbleR1 Staging r=2\ndef B BossSpawnerBubbleR1 Staging r=4\n"
      "def S Spawner\ndef C CoverBubbleR2Color1";
  const std::string drawing = R"(
    1 1 2 2 3 3 4 4 1 1 2
     . . . . . . . . . .
    . . . . 2 . . . . . .
     . . . . A . . . . .
    . . . . . 3 . . . . .
     . . . . . . . . . .
    1 . . 1 2 2 2 3 . . 4
     . C . 2 1 2 3 . C .
    2 . . S 4 3 S 1 . . 1
     . . . . 3 B . . . .)";
  PlayedLevel level(kinds, drawing);
  const auto countAllocationsInLevel = [&] {
    level.Start(kinds, drawing);
    Engine::Random::Visuals().Seed(3);
    const auto before = Engine::Memory::Allocations();
    for (int i = 0; i < 20 && !level.Over(); ++i) level.ShootSomewhere(/*number=*/i);
    return Engine::Memory::Allocations() - before;
  };
  for (int i = 0; i < 12; ++i) countAllocationsInLevel();  // fills the pools of bubbles and effects
  EXPECT_EQ(std::min({countAllocationsInLevel(), countAllocationsInLevel(), countAllocationsInLevel()}), 0u)
      << "at least one of three levels must allocate nothing; in the others, threads of other tests may";
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
