// The score of the running level, with its pop-ups and words of praise.
#pragma once
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/contracts/i_rack.h"
#include "game/gameplay/contracts/i_score.h"
#include "game/gameplay/contracts/score_information.h"
#include "game/gameplay/level/score_pools.h"

namespace QIV::Gameplay {

class ScoreData : public Engine::Resource {
 public:
  static void Describe(Engine::Description<ScoreData>& d);

  int scoreForMatch = 10, scoreForDrop = 20, scoreForDestroyingBubble = 10;  // for each bubble
  int scoreForBounce = 5, scoreForFiringSpecialPower = 50, scoreForSacrifice = 0;
  int scoreForRemaining = 100;            // for each bubble that is left when the level is won
  std::vector<float> multiplierForCombo;  // for matches; the index is the length of the combo chain
  float timeTillScoreIsDespawned = 1;     // seconds until a score pop-up disappears
  int maxAmountOfScoreBillboardsToShow = 40;
  std::vector<BubbleType> bubblesWhichDontGiveScore;

  int ScoreForRemaining() const { return scoreForRemaining; }
  bool GivesScore(BubbleType type) const;
  /// Chains that are longer than the list multiplierForCombo use its last entry.
  float MultiplierForCombo(int comboChainLength) const;
  int PointsFor(ScoreReason reason) const;
};

/// Counts the points for matches and bounces when their turn is over, and all other points immediately.
/// Points pop up where bubbles vanish, and combos and great matches are praised.
class Score : public Vexo::SceneBehaviour, public IScore {
 public:
  static void Describe(Engine::Description<Score>& d);

  void Inject(IGameplayService& gameplayService);
  void ResetScore();
  void SetScore(BubbleType type, int amount);
  /// Shows the points for the remaining bubbles, one after the other above `at`. The score in the HUD
  /// includes these points, but CurrentScore doesn't.
  void ShowBonus(int remainingBubbles, Engine::Vec3 at);

  EventList<int>& OnScoreUpdated() override { return onScoreUpdated; }
  int CurrentScore() const override { return score.Value(); }
  const QIV::Gameplay::ScoreData& ScoreData() const { return *scoreData; }

  void Update() override;

 private:
  struct DelayedScoreInformation {
    Engine::Vec3 position{0};
    Engine::Colour color;
    int scoreToShow = 0;
    float delayAmount = 0;
  };
  void Add(int points) { score.Set(score.Value() + points); }
  void ReportScore(int newScore) { onScoreUpdated.CallListeners(newScore); }
  void RememberMatch(BubbleType type, int count);
  void AddPointsForDrop(BubbleType type, int count);
  void AddPointsForDestruction(BubbleType type);
  void AddPointsForShotOfThree();
  void AddPointsForSacrifice();
  void AddPointsOfTurn(const ResolvedTurn& turn);
  std::optional<std::size_t> FindPraise(int comboChainLength) const;
  void Praise(int comboChainLength);
  void QueuePopUps(const std::vector<UIScoreInformation>& earned);
  void ShowNextBonus();
  void ShowQueuedPopUps();

  // ---- set up by content
  Engine::Asset<QIV::Gameplay::ScoreData> scoreData;
  Engine::Ref<ScorePool> scorePool;
  std::vector<Engine::Ref<ScoreSwipePool>> swipeScorePools;  // for chains of 1 to 4, and for great matches
  std::vector<Engine::Ref<Engine::SceneObject>> swipeScorePositions;
  std::vector<Engine::Vec2> bonusPositions;  // ShowBonus shows its numbers at these offsets
  Engine::Colour bonusColour;

  Vexo::Fresh<int> score{0};
  int matchLength = -1;   // of this turn's last match; -1: none
  int lastPosition = -1;  // of the last praise, as an index into swipeScorePositions
  std::vector<DelayedScoreInformation> queuedPopUps;
  float secondsSinceFirstPopUp = 0;  // counted from when it was queued
  struct {
    int bubbles = 0, shown = 0;
    float seconds = 0;
    Engine::Vec3 at{0};
  } bonus;
  EventList<int> onScoreUpdated{1};
};

}  // namespace QIV::Gameplay
