#include "game/gameplay/bubbles/components/boss.h"

#include "engine/base/memory.h"
#include "engine/base/random.h"
#include "game/debug/rack_judge.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

/// Turns the drawing of a rack into one for a level file, which has neither the walls of bosses (W) nor the
/// fields that are covered by big bubbles (+).
std::string WithoutWalls(std::string drawing) {
  std::ranges::replace_if(
      drawing, [](char c) { return c == 'W' || c == '+'; }, '.');
  return drawing;
}

// In each rack, two bosses hang one above the other. When the level begins, each builds a wall (W), which
// stands `r` rows above him. The level is won when both are defeated ("boss 2"). One shot of his colour
// defeats the lower boss. The cases differ in his kind: the big bosses B and C cover the fields with a "+".
TEST(Boss, WhenHeIsDefeatedHisWallAndAllThatHangsOnItGo) {
  const std::string kinds = R"(level 1 boss 2
def W BouncyBarrierBubble
def A BossBubbleR1 Staging r=2 FakeColor c=Red
def S BossSpawnerBubbleR1 Staging r=4 FakeColor c=Red
def B BossBubbleR2 Staging r=4 FakeColor c=Red
def C BossBubbleR3 Staging r=4 FakeColor c=Red
)";
  const std::string upperBossWithWall = R"(
        1 1 2 2 3 3 4 4 1 1 2
        W W W W W W W W W W
        . . . . 2 . . . . . .
        . . . . A . . . . .
        . . . . . 3 . . . . .)";
  const struct {
    const char* lowerBossWithWall;
    PlayedLevel::Place besideHim;
  } cases[] = {{R"(
        W W W W W W W W W W
        . . . . . 2 2 . . . .
        . . . . . A . . . .)",
                {6, 7}},
               {R"(
        W W W W W W W W W W
        . . . . . 2 2 . . . .
        . . . . . 2 . . . .
        . . . . . 2 . . . . .
        . . . . . S . . . .)",
                {6, 9}},
               {R"(
        W W W W W W W W W W
        . . . . . 2 2 . . . .
        . . . . . 2 . . . .
        . . . . . + + . . . .
        . . . . + B + . . .
        . . . . . + + . . . .)",
                {5, 11}},
               {R"(
        W W W W W W W W W W
        . . . . . 2 2 . . . .
        . . . . + + + . . .
        . . . . + + + + . . .
        . . . + + C + + . .
        . . . . + + + + . . .
        . . . . + + + . . .)",
                {5, 12}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.lowerBossWithWall);
    const std::string rack = upperBossWithWall + c.lowerBossWithWall;
    PlayedLevel level(kinds, WithoutWalls(rack));
    EXPECT_EQ(level.DrawRack(), Rows(rack));
    EXPECT_EQ(level.Service().Rack().TopRowToShow(), 5) << "the view must begin at the lower boss's wall";

    level.ShootColourTo(/*Red, as he is*/ 1, c.besideHim);
    EXPECT_EQ(level.DrawRack(), Rows(upperBossWithWall));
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
constexpr PlayedLevel::Place leftOfBoss{3, 3}, rightOfBoss{5, 3}, belowBoss{4, 4};

RackHexField& FieldOfBoss(const PlayedLevel& level) { return level.Field(4, 3); }
/// Returns the colour that defeats the boss.
BubbleColor ColourOfBoss(const PlayedLevel& level) {
  return FieldOfBoss(level).CurrentBubble()->GetBubbleComponent<IShowsAnotherColor>()->CurrentColor();
}
/// Returns the number of the boss's colour, from 1 to 4.
int ColourNumberOfBoss(const PlayedLevel& level) {
  return static_cast<int>(level.Service().ColorTypeConverter().Convert(ColourOfBoss(level)));
}
void ShootInColourOfBoss(PlayedLevel& level, PlayedLevel::Place to) {
  level.ShootColourTo(ColourNumberOfBoss(level), to);
}
void ShootInAnotherColourThanTheBoss(PlayedLevel& level, PlayedLevel::Place to) {
  level.ShootColourTo(ColourNumberOfBoss(level) % 4 + 1, to);
}
/// Recolours a bubble in the launcher: 0 is the loaded one, 1 the one that is loaded next.
void SetColourInLauncher(PlayedLevel& level, std::size_t slot, int colour) {
  auto& holder = level.Service().LauncherOfLevel().BubbleHolder();
  const auto type = static_cast<BubbleType>(colour);
  dynamic_cast<IColoredBubble&>(*holder.Slots()[slot].Bubble())
      .SwitchColor(level.Service().ColorTypeConverter().Convert(type), type);
}

// The launcher holds two bubbles: the blue one, which hits the boss, and a green one, which is shot next.
TEST(Boss, TakesTheColourOfTheNextShotWhenABubbleOfAnotherColourHitsHim) {
  PlayedLevel level(redBoss, rackWithBoss);
  EXPECT_EQ(ColourOfBoss(level), BubbleColor::Red);
  SetColourInLauncher(level, /*slot=*/1, /*Green*/ 3);
  level.ShootColourTo(/*Blue*/ 2, leftOfBoss);
  EXPECT_EQ(ColourOfBoss(level), BubbleColor::Green);
}

// A bubble of his colour defeats the boss. Any other hit changes his colour to that of the next shot.
TEST(Boss, CantBeDefeatedInTheTurnInWhichHeHasChangedHisColour) {
  PlayedLevel level(redBoss, rackWithBoss);
  SetColourInLauncher(level, /*slot=*/0, /*Yellow*/ 4);  // of the next shot
  EXPECT_FALSE(FieldOfBoss(level).DestroyBubble(/*triggerMatchedParticles=*/false));
  EXPECT_EQ(ColourOfBoss(level), BubbleColor::Yellow) << "the hit must change his colour";

  level.ShootColourTo(/*Yellow*/ 4, rightOfBoss);  // still in the same turn
  EXPECT_FALSE(level.Over());
  EXPECT_EQ(ColourOfBoss(level), BubbleColor::Yellow);

  level.ShootColourTo(/*Yellow*/ 4, belowBoss);  // in the next turn
  EXPECT_EQ(level.Service().State(), GameplayService::States::Won);
}

// The first shot pops the yellow bubbles (4) that hold the boss (B). His wall (W) stands two rows above him.
// A boss may float, but AllBubblesAreHeld checks that no other bubble does.
TEST(Boss, FloatsWhenNothingHoldsHimAndCanStillBeDefeated) {
  PlayedLevel level(redBoss, R"(
    1 1 2 2 3 3 4 4 1 1 2
     . . . . . . . . . .
    . . . . 4 4 . . . . .
     . . . . B . . . . .)");
  level.ShootColourTo(4, leftOfBoss);
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    1 1 2 2 3 3 4 4 1 1 2
    W W W W W W W W W W
    . . . . . . . . . . .
    . . . . B . . . . .)"));
  EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));

  ShootInAnotherColourThanTheBoss(level, belowBoss);
  EXPECT_FALSE(level.Field(4, 4).CurrentBubble()) << "a floating boss must not hold other bubbles";
  EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));

  ShootInColourOfBoss(level, belowBoss);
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
  level.ShootColourTo(/*Red, as he is*/ 1, leftOfBoss);
  const Engine::SceneObject& boss = FieldOfBoss(level).CurrentBubble()->BubbleObject();
  EXPECT_EQ(boss.Child("Face")->Get<Engine::Animator>()->State().name, "Hurt");
  EXPECT_FALSE(level.Over());
  EXPECT_EQ(FieldOfBoss(level).CurrentBubbleType(), BubbleType::BossBubbleR1);
  FieldOfBoss(level).CurrentBubble()->GetBubbleComponent<ProtectionForTests>()->SetEnabled(false);
  ShootInColourOfBoss(level, belowBoss);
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
    EXPECT_TRUE(FieldOfBoss(level).CurrentBubble());
    level.Start(redBoss, rackWithBoss);
  };
  level.ShootColourTo(/*Red, as he is*/ 1, leftOfBoss);
  ASSERT_TRUE(hasLeftLevel);
  level.world.Play(100);
  EXPECT_FALSE(level.Over());
  level.ShootColourTo(/*Red, as he is*/ 1, leftOfBoss);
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
