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

TEST(Boss, TakesHisStageWithHim) {
  struct Case {
    const char *boss, *wall, *above, *below, *standing;
    PlayedLevel::Place shot;
  };
  const Case cases[] = {
      {"147",
       "t257",
       ". . . . . 2 . . . .\n. . . . . 2 . . . . .",
       "",
       ". . . . . 2 . . . .\n. . . . . 2 . . . . .\n. . . . . t147 . . . .",
       {6, 9}},
      {"247",
       "t257",
       ". . . . . 2 . . . .\n. . . . . 2 . . . . .",
       "",
       ". . . . . 2 . . . .\n. . . . . 2 . . . . .\n. . . . . t247 . . . .",
       {6, 9}},
      {"148",
       "t257",
       ". . . . . 2 . . . .\n. . . . . . . . . . .",
       ". . . . . . . . . . .",
       ". . . . . 2 . . . .\n. . . . . + + . . . .\n. . . . + t148 + . . .\n. . . . . + + . . . .",
       {5, 11}},
      {"149",
       "t257",
       ". . . . . . . . . .\n. . . . . . . . . . .",
       ". . . . . . . . . . .\n. . . . . . . . . .",
       ". . . . + + + . . .\n. . . . + + + + . . .\n. . . + + t149 + + . .\n. . . . + + + + . . .\n. . . . + "
       "+ + . . .",
       {5, 12}},
  };
  // Another boss waits above, so that the level goes on.
  const std::string upper = "1 1 2 2 3 3 4 4 1 1 2\n";
  const std::string rest = ". . . . 2 . . . . . .\n. . . . A . . . . .\n. . . . . 3 . . . . .\n";
  for (const Case& c : cases) {
    SCOPED_TRACE(c.boss);
    PlayedLevel level("level 1 boss 2\ndef A 147 Staging r=2\ndef B " + std::string(c.boss) +
                          " Staging r=4 FakeColor c=Red",
                      upper + ". . . . . . . . . .\n" + rest +
                          ". . . . . . . . . .\n. . . . . 2 2 . . . .\n" + c.above +
                          "\n. . . . . B . . . .\n" + c.below);
    auto wall = [](const char* piece, int count) {
      std::string row;
      for (int i = 0; i < count; ++i) row += (i ? " " : "") + std::string(piece);
      return row + "\n";
    };
    std::string next = upper + wall("t257", 10) + rest;
    next.replace(next.find('A'), 1, "t147");
    EXPECT_EQ(level.DrawRack(), Rows(next + wall(c.wall, 10) + ". . . . . 2 2 . . . .\n" + c.standing));
    EXPECT_EQ(level.Service().Rack().TopRowToShow(), 5);
    level.ShootColourTo(1, c.shot);
    EXPECT_EQ(level.DrawRack(), Rows(next));
    EXPECT_EQ(level.Service().Rack().TopRowToShow(), 1);
    EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
  }
}

const std::string kind = "level 1 boss 1\ndef B 147 Staging r=2 FakeColor c=Red";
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
    t257 t257 t257 t257 t257 t257 t257 t257 t257 t257
    . . . . . . . . . . .
    . . . . t147 . . . . .)"));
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
      "level 1 boss 2\ndef A 147 Staging r=2\ndef B 247 Staging r=4\ndef S Spawner\ndef C "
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
