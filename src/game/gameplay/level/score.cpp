#include "game/gameplay/level/score.h"

#include "engine/base/random.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/contracts/i_rack.h"

namespace QIV::Gameplay {

using Engine::Listen;
ENGINE_REGISTER(ScoreData, Score);

static constexpr int minGreatMatch = 5;        // a match of this size or more is praised even without a combo
static constexpr float secondsOfBonus = 1.2f;  // about how long the remaining bubbles take to fly up

void ScoreData::Describe(Engine::Description<ScoreData>& d) {
  using S = ScoreData;
  d.Base<Resource>()
      .Fields<&S::scoreForMatch, &S::scoreForDrop, &S::scoreForDestroyingBubble, &S::scoreForBounce,
              &S::scoreForFiringSpecialPower, &S::scoreForSacrifice, &S::scoreForRemaining,
              &S::multiplierForCombo, &S::timeTillScoreIsDespawned, &S::maxAmountOfScoreBillboardsToShow,
              &S::bubblesWhichDontGiveScore>();
}

bool ScoreData::GivesScore(BubbleType type) const {
  return std::find(bubblesWhichDontGiveScore.begin(), bubblesWhichDontGiveScore.end(), type) ==
         bubblesWhichDontGiveScore.end();
}

float ScoreData::MultiplierForCombo(int comboChainLength) const {
  if (multiplierForCombo.empty()) return 1;
  const int last = static_cast<int>(multiplierForCombo.size()) - 1;
  return multiplierForCombo[static_cast<std::size_t>(std::clamp(comboChainLength, 0, last))];
}

int ScoreData::PointsFor(ScoreReason reason) const {
  return reason == ScoreReason::Match     ? scoreForMatch
         : reason == ScoreReason::Destroy ? scoreForDestroyingBubble
                                          : scoreForDrop;
}

void Score::Describe(Engine::Description<Score>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Score::scoreData, &Score::scorePool, &Score::swipeScorePools, &Score::swipeScorePositions,
              &Score::bonusPositions, &Score::bonusColour>();
}

/// Called once, as all levels share this score.
void Score::Inject(IGameplayService& level) {
  queuedPopUps.reserve(static_cast<std::size_t>(scoreData->maxAmountOfScoreBillboardsToShow));
  scorePool->Initialize();
  for (auto& pool : swipeScorePools) pool->Initialize();
  score.Subscribe(this, Listen<&Score::ReportScore>(this));

  level.OnLevelStarted().RegisterListener(Listen<&Score::ResetScore>(this));
  IRackEvents& rack = *level.RackEvents();
  rack.OnBubblesMatched().RegisterListener(Listen<&Score::RememberMatch>(this));
  rack.OnBubblesDropped().RegisterListener(Listen<&Score::AddPointsForDrop>(this));
  rack.OnBubbleDestroyed().RegisterListener(Listen<&Score::AddPointsForDestruction>(this));
  rack.OnBubblesMatchedAndTurnResolved().RegisterListener(Listen<&Score::AddPointsOfTurn>(this));
  rack.OnBubblesTriggeredScore().RegisterListener(Listen<&Score::QueuePopUps>(this));
  ILauncher& launcher = *level.Launcher();
  launcher.OnLaunchedThreeBubbles().RegisterListener(Listen<&Score::AddPointsForShotOfThree>(this));
  launcher.OnSacrifice().RegisterListener(Listen<&Score::AddPointsForSacrifice>(this));
}

void Score::ResetScore() {
  score.Set(0);
  matchLength = -1;  // nothing has matched in this turn
  queuedPopUps.clear();
  bonus = {};
  scorePool->DespawnAll();
  for (auto& pool : swipeScorePools) pool->DespawnAll();
}

// ---- points

/// Does nothing for a kind of bubble that gives no score.
void Score::SetScore(BubbleType type, int amount) {
  if (scoreData->GivesScore(type)) score.Set(amount);
}

/// A match only earns points when its turn is over, because the combo counts, too.
void Score::RememberMatch(BubbleType, int count) { matchLength = count; }

void Score::AddPointsForDrop(BubbleType type, int count) {
  SetScore(type, score.Value() + count * scoreData->scoreForDrop);
}

void Score::AddPointsForDestruction(BubbleType type) {
  SetScore(type, score.Value() + scoreData->scoreForDestroyingBubble);
}

void Score::AddPointsForShotOfThree() { Add(scoreData->scoreForFiringSpecialPower); }

void Score::AddPointsForSacrifice() { Add(scoreData->scoreForSacrifice); }

void Score::AddPointsOfTurn(const ResolvedTurn& turn) {
  Add(turn.bounces * scoreData->scoreForBounce);
  if (matchLength < 0) return;  // nothing matched: bubbles were only destroyed
  const auto points = static_cast<float>(matchLength * scoreData->scoreForMatch);
  Add(static_cast<int>(std::ceil(points * scoreData->MultiplierForCombo(turn.comboChainLength))));
  Praise(turn.comboChainLength);
  matchLength = -1;
}

// ---- praise and pop-ups

/// Returns the index of the pool with the praise for this turn, or nullopt.
std::optional<std::size_t> Score::FindPraise(int comboChainLength) const {
  constexpr std::size_t praiseForGreatMatch = 4;
  if (comboChainLength >= 1 && comboChainLength <= 4) return static_cast<std::size_t>(comboChainLength - 1);
  if (comboChainLength >= 0 && matchLength >= minGreatMatch) return praiseForGreatMatch;
  return {};
}

/// Shows words of praise at a random position, but not at the previous one.
void Score::Praise(int comboChainLength) {
  const std::optional<std::size_t> praise = FindPraise(comboChainLength);
  // By design, the last entry of swipeScorePositions isn't used.
  const int positions = static_cast<int>(swipeScorePositions.size()) - 1;
  if (!praise || *praise >= swipeScorePools.size() || positions < 1) return;
  int position = Engine::Random::Visuals().Int(0, positions);  // less than `positions`
  while (position == lastPosition && positions > 1) position = Engine::Random::Visuals().Int(0, positions);
  lastPosition = position;
  const auto& place = swipeScorePositions[static_cast<std::size_t>(position)];
  swipeScorePools[*praise]->Spawn(place->GetTransform().Position());
}

void Score::QueuePopUps(const std::vector<UIScoreInformation>& earned) {
  const auto maxPopUps = static_cast<std::size_t>(scoreData->maxAmountOfScoreBillboardsToShow);
  for (const UIScoreInformation& points : earned)
    if (queuedPopUps.size() < maxPopUps)
      queuedPopUps.push_back({.position = points.position,
                              .color = points.color,
                              .scoreToShow = scoreData->PointsFor(points.reason),
                              .delayAmount = points.delay});
}

void Score::ShowBonus(int remainingBubbles, Engine::Vec3 at) {
  bonus = {.bubbles = remainingBubbles, .at = at};
}

/// Shows the points for the next remaining bubble when it is due. They are spread evenly over secondsOfBonus.
void Score::ShowNextBonus() {
  if (bonus.shown >= bonus.bubbles || bonusPositions.empty()) return;
  bonus.seconds += Vexo::Time::Animation::DeltaTime();
  // Whether seconds / secondsOfBonus has reached shown / bubbles, written without divisions.
  const bool isDue =
      bonus.seconds * static_cast<float>(bonus.bubbles) >= secondsOfBonus * static_cast<float>(bonus.shown);
  if (!isDue) return;
  const Engine::Vec2 offset = bonusPositions[static_cast<std::size_t>(bonus.shown) % bonusPositions.size()];
  ++bonus.shown;
  scorePool->Spawn(&Object(), bonus.at + Engine::Vec3(offset, 0))
      .Show(scoreData->scoreForRemaining, bonusColour, scoreData->timeTillScoreIsDespawned);
  // Only the score in the HUD grows: CurrentScore() doesn't include the bonus.
  onScoreUpdated.CallListeners(score.Value() + bonus.shown * scoreData->scoreForRemaining);
}

void Score::Update() {
  ShowNextBonus();
  ShowQueuedPopUps();
}

void Score::ShowQueuedPopUps() {
  if (queuedPopUps.empty()) {
    secondsSinceFirstPopUp = 0;
    return;
  }
  secondsSinceFirstPopUp += Vexo::Time::GamePlay::DeltaTime();
  std::erase_if(queuedPopUps, [this](const DelayedScoreInformation& popUp) {
    const bool isDue = popUp.delayAmount <= secondsSinceFirstPopUp;
    if (isDue)
      scorePool->Spawn(&Object(), popUp.position)
          .Show(popUp.scoreToShow, popUp.color, scoreData->timeTillScoreIsDespawned);
    return isDue;
  });
}

}  // namespace QIV::Gameplay
