// What a turn is worth, and what pops up for it.
#include "game/gameplay/level/score.h"

#include "../level_for_tests.h"
#include "game/gameplay/launcher/launcher.h"

namespace QIV::Gameplay {
namespace {

// The multipliers go by combo length: 1 for length 1, 1.25 for length 2, and longer combos keep
// the last value. The lists name objects further down in this tree, so the order of P0 to P4 has
// to match Praise.
constexpr const char* scoreTree = R"(Score
  +Score scorePool=Numbers swipeScorePools=[P0 P1 P2 P3 P4] swipeScorePositions=[A B C D]
    scoreData
      +ScoreData scoreForMatch=10 scoreForDrop=20 scoreForDestroyingBubble=7 scoreForBounce=5 multiplierForCombo=[1 1 1.25]
        maxAmountOfScoreBillboardsToShow=3 bubblesWhichDontGiveScore=[BlockerBubble]
  A
  B pos=1,0
  C pos=2,0
  D pos=3,0
  Numbers +ScorePool template=Number
    Number off +ScorePoolItem label=. +Text
  P0 +ScoreSwipePool template=W
    W off +ScoreSwipePoolItem
  P1 +ScoreSwipePool template=W
    W off +ScoreSwipePoolItem
  P2 +ScoreSwipePool template=W
    W off +ScoreSwipePoolItem
  P3 +ScoreSwipePool template=W
    W off +ScoreSwipePoolItem
  P4 +ScoreSwipePool template=W
    W off +ScoreSwipePoolItem
)";

/// What a banner can praise, in the order of swipeScorePools.
enum class Praise { None = -1, FirstMatch, SecondMatch, ThirdMatch, FourthMatch, GreatMatch };

// Connects a real Score to the rack of LevelForTests. The tests raise the rack's events themselves
// instead of playing shots, so they can choose any number of bubbles, bounces and matches in a
// combo.
class ScoredLevel : public LevelForTests {
 public:
  // By now launcher, tree and score are initialised, and Launcher() already reaches the override
  // below. During the constructor of the base class it would still return null.
  ScoredLevel() { score.Inject(*this); }
  ILauncher* Launcher() override { return &launcher; }
  // Carries no number of matched bubbles: Score has to remember that from an earlier
  // OnBubblesMatched.
  void EndTurn(int bounces, int combo) {
    rack->OnBubblesMatchedAndTurnResolved().CallListeners({.bounces = bounces, .comboChainLength = combo});
  }
  /// Returns what the banner praises that shows now, and removes the banner.
  Praise TakeBanner() {
    Praise praise = Praise::None;
    // Goes through all pools and empties those in use, so that a banner of one case can't be taken
    // for that of the next.
    for (int i = 0; i < 5; ++i)
      if (auto& pool = *tree.Find("P" + std::to_string(i))->Get<ScoreSwipePool>(); pool.ActiveItemCount()) {
        praise = static_cast<Praise>(i);
        pool.DespawnAll();
      }
    return praise;
  }

  // The order of these members matters: they place objects in the base's world, and score is a
  // component of tree.
  Gameplay::Launcher& launcher = *world.Place("Launcher +Launcher").Get<Gameplay::Launcher>();
  Engine::SceneObject& tree = world.Place(scoreTree);
  Gameplay::Score& score = *tree.Get<Gameplay::Score>();
};

// From the second match of a combo on, matches earn 1.25 times their points.
// A banner praises the first four matches of a combo, and later only matches of five or more bubbles.
TEST(Score, AddsTheScoreOfAMatchWhenTheTurnIsOver) {
  ScoredLevel level;
  constexpr int perBubble = 10, perBounce = 5;
  // Rounds up: 30 points become 37.5 and then 38, and 50 become 62.5 and then 63.
  const auto inCombo = [](int points) {
    return static_cast<int>(std::ceil(static_cast<float>(points) * 1.25f));
  };
  const struct {
    const char* name;
    int matchedBubbles, bounces, comboLength, expectedPoints;
    Praise expectedPraise;
  } cases[] = {{"the first match of a combo", 3, 0, 1, 3 * perBubble, Praise::FirstMatch},
               {"the second match, after bounces", 3, 3, 2, 3 * perBounce + inCombo(3 * perBubble),
                Praise::SecondMatch},
               {"the sixth match, with five bubbles", 5, 0, 6, inCombo(5 * perBubble), Praise::GreatMatch},
               {"the seventh match, with four bubbles", 4, 0, 7, inCombo(4 * perBubble), Praise::None},
               {"no match, only a bounce", 0, 1, 4, perBounce, Praise::None}};
  // All cases share one level, whose score keeps growing, so each is judged by the difference from
  // the score before it.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const int before = level.score.CurrentScore();
    // A turn without a match must not raise this event, not even with a count of 0.
    if (c.matchedBubbles > 0)
      level.rack->OnBubblesMatched().CallListeners(BubbleType::Color1, c.matchedBubbles);
    EXPECT_EQ(level.score.CurrentScore(), before);
    level.EndTurn(c.bounces, c.comboLength);
    // Bounces are outside the multiplier: the second case earns 3 * 5 + 38 = 53, and the last one
    // just 5 although its combo length is 4.
    EXPECT_EQ(level.score.CurrentScore() - before, c.expectedPoints);
    EXPECT_EQ(level.TakeBanner(), c.expectedPraise);
  }
}

TEST(Score, AddsDroppedAndDestroyedBubblesAtOnceAndStartsAtZeroInEachLevel) {
  ScoredLevel level;
  // No turn ends in this test, so these points can't be waiting for the end of one as those of
  // matches do.
  level.rack->OnBubblesDropped().CallListeners(BubbleType::Color2, 1);
  level.rack->OnBubblesDropped().CallListeners(BubbleType::BlockerBubble, 1);
  level.rack->OnBubbleDestroyed().CallListeners(BubbleType::Color2);
  level.rack->OnBubbleDestroyed().CallListeners(BubbleType::BlockerBubble);
  constexpr int forDropped = 20, forDestroyed = 7;  // blockers give nothing
  EXPECT_EQ(level.score.CurrentScore(), forDropped + forDestroyed);

  // SetScore replaces the score, but not for blockers.
  level.score.SetScore(BubbleType::BlockerBubble, 500);
  EXPECT_EQ(level.score.CurrentScore(), forDropped + forDestroyed);
  level.score.SetScore(BubbleType::Color2, 500);
  EXPECT_EQ(level.score.CurrentScore(), 500);
  level.OnLevelStarted().CallListeners();
  EXPECT_EQ(level.score.CurrentScore(), 0);
}

TEST(Score, ShowsNoMoreThanThreeNumbersAndEachAfterItsDelay) {
  ScoredLevel level;
  auto& numbers = *level.tree.Find("Numbers")->Get<ScorePool>();
  const UIScoreInformation late{.position = {}, .color = {}, .reason = ScoreReason::Match, .delay = 0.3f},
      now{.position = {}, .color = {}, .reason = ScoreReason::Drop};
  // The limit counts requests, not visible numbers: the first three are accepted, two of them
  // late. If it counted visible ones, both undelayed numbers would show after the first step.
  level.rack->OnBubblesTriggeredScore().CallListeners({late, now, late, now});
  level.world.Step();
  EXPECT_EQ(numbers.ActiveItemCount(), 1);  // two are delayed, and the fourth isn't shown
  // Longer than the delay of 0.3, but short enough that the number shown first is still there.
  level.world.Play(0.4);
  EXPECT_EQ(numbers.ActiveItemCount(), 3);
  level.world.Play(1.5);
  EXPECT_EQ(numbers.ActiveItemCount(), 0);
}

}  // namespace
}  // namespace QIV::Gameplay
