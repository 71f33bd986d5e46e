// What a turn is worth, and what pops up for it.
#include "game/gameplay/level/score.h"

#include "../level_for_tests.h"
#include "game/gameplay/launcher/launcher.h"

namespace QIV::Gameplay {
namespace {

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

class ScoredLevel : public LevelForTests {
 public:
  ScoredLevel() { score.Inject(*this); }
  ILauncher* Launcher() override { return &launcher; }
  void EndTurn(int bounces, int combo) {
    rack->OnBubblesMatchedAndTurnResolved().CallListeners({.bounces = bounces, .comboChainLength = combo});
  }
  /// Returns the banner that shows, or -1, and removes it.
  int TakeBanner() {
    int banner = -1;
    for (int i = 0; i < 5; ++i)
      if (auto& pool = *tree.Find("P" + std::to_string(i))->Get<ScoreSwipePool>(); pool.ActiveItemCount()) {
        banner = i;
        pool.DespawnAll();
      }
    return banner;
  }

  Gameplay::Launcher& launcher = *world.Place("Launcher +Launcher").Get<Gameplay::Launcher>();
  Engine::SceneObject& tree = world.Place(scoreTree);
  Gameplay::Score& score = *tree.Get<Gameplay::Score>();
};

// A matched bubble is worth 10, a bounce 5. A combo of two or more matches in a row
// multiplies the score of a match by 1.25.
// A banner praises combos of one to four matches (banners 0 to 3), and otherwise matches of five or more
// bubbles (banner 4).
TEST(Score, AddsTheScoreOfAMatchWhenTheTurnIsOver) {
  ScoredLevel level;
  struct {
    const char* name;
    int matched, bounces, combo, expectedPoints;
    int expectedBanner;  // the index of the praise, or -1 for none
  } cases[] = {{"first match", 3, 0, 1, 30, 0},
               {"bounces first, then rounded up", 3, 3, 2, 15 + 38, 1},
               {"longer chains keep the last multiplier", 4, 0, 7, 50, -1},
               {"a great match without a small chain", 5, 0, 6, 63, 4},
               {"nothing matched: the match before doesn't count again", -1, 1, 4, 5, -1}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    const int before = level.score.CurrentScore();
    if (c.matched > 0) level.rack->OnBubblesMatched().CallListeners(BubbleType::Color1, c.matched);
    EXPECT_EQ(level.score.CurrentScore(), before);
    level.EndTurn(c.bounces, c.combo);
    EXPECT_EQ(level.score.CurrentScore() - before, c.expectedPoints);
    EXPECT_EQ(level.TakeBanner(), c.expectedBanner);
  }
}

TEST(Score, AddsDroppedAndDestroyedBubblesAtOnceAndStartsAtZeroInEachLevel) {
  ScoredLevel level;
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
  level.rack->OnBubblesTriggeredScore().CallListeners({late, now, late, now});
  level.world.Step();
  EXPECT_EQ(numbers.ActiveItemCount(), 1);  // two are delayed, and the fourth isn't shown
  level.world.Play(0.4);
  EXPECT_EQ(numbers.ActiveItemCount(), 3);
  level.world.Play(1.5);
  EXPECT_EQ(numbers.ActiveItemCount(), 0);
}

}  // namespace
}  // namespace QIV::Gameplay
