#include "game/gameplay/bubbles/components/boss.h"

#include "engine/base/memory.h"
#include "engine/base/random.h"
#include "game/debug/rack_judge.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

BubbleColor ShownBy(PlayedLevel& level, PlayedLevel::Place boss) {
  return level.Field(boss.column, boss.row)
      .CurrentBubble()
      ->GetBubbleComponent<IShowsAnotherColor>()
      ->CurrentColor();
}
/// Sets the colour of the bubble that is shot after the next one.
void SetSecondColour(PlayedLevel& level, int slot) {
  auto& holder = level.Service().LauncherOfLevel().BubbleHolder();
  const auto type = static_cast<BubbleType>(slot);
  dynamic_cast<IColoredBubble&>(*holder.Slots()[1].Bubble())
      .SwitchColor(level.Service().ColorTypeConverter().Convert(type), type);
}

// Two bosses hang one above the other. Each has a wall of ten barrier bubbles (W) some rows above him.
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

const std::string kind =
    "level 1 boss 1\ndef W BouncyBarrierBubble\ndef B BossBubbleR1 Staging r=2 FakeColor c=Red";
const std::string rack = R"(
    1 1 2 2 3 3 4 4 1 1 2
     . . . . . . . . . .
    . . . . 4 3 . . . . .
     . . . . B . . . . .)";

TEST(Boss, TakesTheColourOfTheNextShotOnceATurn) {
  PlayedLevel level(kind, rack);
  const PlayedLevel::Place boss{4, 3};
  EXPECT_EQ(ShownBy(level, boss), BubbleColor::Red);
  SetSecondColour(level, 3);
  level.ShootColourTo(2, {3, 3});
  EXPECT_EQ(ShownBy(level, boss), BubbleColor::Green);

  // An attempt to destroy him counts as a hit, after which he can't be defeated in that turn.
  SetSecondColour(level, 4);
  level.Service().LauncherOfLevel().BubbleHolder().ExchangeBubble();
  level.PlayUntilReady();
  EXPECT_FALSE(level.Field(4, 3).DestroyBubble(false));
  EXPECT_EQ(ShownBy(level, boss), BubbleColor::Yellow);
  level.ShootColourTo(4, {5, 3});
  EXPECT_EQ(ShownBy(level, boss), BubbleColor::Yellow);
  EXPECT_FALSE(level.Over());
  level.ShootColourTo(4, {4, 4});
  EXPECT_EQ(level.Service().State(), GameplayService::States::Won);
}

TEST(Boss, FloatsAndCanStillBeBeaten) {
  PlayedLevel level(kind, R"(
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
  const int colour = static_cast<int>(level.Service().ColorTypeConverter().Convert(ShownBy(level, {4, 3})));
  level.ShootColourTo(colour % 4 + 1, {4, 4});
  EXPECT_FALSE(level.Field(4, 4).CurrentBubble()) << "a floating boss must not hold other bubbles";
  EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
  level.ShootColourTo(static_cast<int>(level.Service().ColorTypeConverter().Convert(ShownBy(level, {4, 3}))),
                      {4, 4});
  EXPECT_EQ(level.Service().State(), GameplayService::States::Won);
}

/// Makes its bubble indestructible while enabled.
class Charm : public Vexo::SceneBehaviour, public IIndestructibilityBubbleComponent {
 public:
  static void Describe(Engine::Description<Charm>& d) { d.Base<Vexo::SceneBehaviour>(); }
  bool IsIndestructible() const override { return IsEnabled(); }
};
ENGINE_REGISTER(Charm);

TEST(Boss, StaysWhenSomethingElseProtectsHim) {
  PlayedLevel level(
      kind, rack,
      {{"test/Face.tree", "+Machine\n  trigger Hit\n  state Calm\n    to Hurt when=Hit\n  state Hurt\n"},
       {"gameplay/bubbles/BossBubbleR1.tree", R"(Boss from=gameplay/Boss
  +Charm
  +Bubble indestructibilityComponents=[.+BubbleComponentIndestructibility .+Charm]
  +BubbleComponentBoss animator=Face hitAnimationTrigger=Hit
  new Face +Animator machine=test/Face
)"}});
  level.ShootColourTo(1, {3, 3});
  const Engine::SceneObject& boss = level.Field(4, 3).CurrentBubble()->BubbleObject();
  EXPECT_EQ(boss.Child("Face")->Get<Engine::Animator>()->State().name, "Hurt");
  EXPECT_FALSE(level.Over());
  EXPECT_EQ(level.Field(4, 3).CurrentBubbleType(), BubbleType::BossBubbleR1);
  level.Field(4, 3).CurrentBubble()->GetBubbleComponent<Charm>()->SetEnabled(false);
  level.ShootColourTo(static_cast<int>(level.Service().ColorTypeConverter().Convert(ShownBy(level, {4, 3}))),
                      {4, 4});
  EXPECT_EQ(level.Service().State(), GameplayService::States::Won);
}

TEST(Boss, IsGoneWithALevelThatIsLeftWhileHeSuffers) {
  PlayedLevel level(kind, rack);
  int turns = 0;
  level.EachFrame = [&] {
    if (turns || level.Service().Rack().CurrentState() != Rack::State::ResolvingBubbleComponents) return;
    ++turns;
    level.world.Play(20);
    level.Start(kind, rack);
  };
  level.ShootColourTo(1, {3, 3});
  ASSERT_EQ(turns, 1);
  level.world.Play(100);
  EXPECT_FALSE(level.Over());
  level.ShootColourTo(1, {3, 3});
  EXPECT_EQ(level.Service().State(), GameplayService::States::Won);
}

TEST(Boss, AsksForNoMemoryWhileHeBlowsBubbles) {
  const std::string kinds =
      "level 1 boss 2\ndef A BossBubbleR1 Staging r=2\ndef B BossSpawnerBubbleR1 Staging r=4\ndef S "
      "Spawner\ndef C "
      "CoverBubbleR2Color1";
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
  auto play = [&] {
    level.Start(kinds, drawing);
    Engine::Random::Visuals().Seed(3);
    const auto before = Engine::Memory::Allocations();
    for (int i = 0; i < 20 && !level.Over(); ++i)
      level.ShootColourAtAngle(1 + i % 4, static_cast<float>(i * 37 % 80 - 40));
    return Engine::Memory::Allocations() - before;
  };
  for (int i = 0; i < 12; ++i) play();
  EXPECT_EQ(std::min({play(), play(), play()}), 0u);
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
