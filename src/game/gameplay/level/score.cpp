#include "game/gameplay/level/score.h"

#include "engine/base/random.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/contracts/i_rack.h"

namespace QIV::Gameplay {

using Engine::Listen;
ENGINE_REGISTER(ScoreData, Score);

static constexpr int greatMatch = 5;           // a match of this size or more is praised even without a combo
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

int ScoreData::ValueOf(ScoreReason reason) const {
  return reason == ScoreReason::Match     ? scoreForMatch
         : reason == ScoreReason::Destroy ? scoreForDestroyingBubble
                                          : scoreForDrop;
}

void Score::Describe(Engine::Description<Score>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Score::scoreData, &Score::scorePool, &Score::swipeScorePools, &Score::swipeScorePositions,
              &Score::bonusPositions, &Score::bonusColour>();
}

void Score::Inject(IGameplayService& level) {
  waiting.reserve(static_cast<std::size_t>(scoreData->maxAmountOfScoreBillboardsToShow));
  scorePool->Initialize();
  for (auto& pool : swipeScorePools) pool->Initialize();
  score.Get(this, onScoreUpdated.CachedAction_CallListeners());

  level.OnLevelStarted().RegisterListener(Listen<&Score::ResetScore>(this));
  IRackEvents& rack = *level.RackEvents();
  rack.OnBubblesMatched().RegisterListener(Listen<&Score::BubblesMatched>(this));
  rack.OnBubblesDropped().RegisterListener(Listen<&Score::BubblesDropped>(this));
  rack.OnBubbleDestroyed().RegisterListener(Listen<&Score::BubbleDestroyed>(this));
  rack.OnBubblesMatchedAndTurnResolved().RegisterListener(Listen<&Score::TurnResolved>(this));
  rack.OnBubblesTriggeredScore().RegisterListener(Listen<&Score::QueuePopUps>(this));
  ILauncher& launcher = *level.Launcher();
  launcher.OnLaunchedThreeBubbles().RegisterListener(Listen<&Score::LaunchedThreeBubbles>(this));
  launcher.OnSacrifice().RegisterListener(Listen<&Score::BubbleSacrificed>(this));
}

void Score::ResetScore() {
  score.Set(0);
  matchLength = -1;
  waiting.clear();
  bonus = {};
  scorePool->DespawnAll();
  for (auto& pool : swipeScorePools) pool->DespawnAll();
}

// ---- points

void Score::SetScore(BubbleType type, int amount) {
  if (scoreData->GivesScore(type)) score.Set(amount);
}

void Score::BubblesMatched(BubbleType, int count) { matchLength = count; }

void Score::BubblesDropped(BubbleType type, int count) {
  SetScore(type, score.Value() + count * scoreData->scoreForDrop);
}

void Score::BubbleDestroyed(BubbleType type) {
  SetScore(type, score.Value() + scoreData->scoreForDestroyingBubble);
}

void Score::LaunchedThreeBubbles() { Add(scoreData->scoreForFiringSpecialPower); }

void Score::BubbleSacrificed() { Add(scoreData->scoreForSacrifice); }

void Score::TurnResolved(const ResolvedTurn& turn) {
  Add(turn.bounces * scoreData->scoreForBounce);
  if (matchLength < 0) return;  // nothing matched: bubbles were only destroyed
  const auto points = static_cast<float>(matchLength * scoreData->scoreForMatch);
  Add(static_cast<int>(std::ceil(points * scoreData->MultiplierForCombo(turn.comboChainLength))));
  Praise(turn.comboChainLength);
  matchLength = -1;
}

// ---- praise and pop-ups

void Score::Praise(int comboChainLength) {
  std::size_t banner = 4;
  if (comboChainLength >= 1 && comboChainLength <= 4)
    banner = static_cast<std::size_t>(comboChainLength - 1);
  else if (comboChainLength < 0 || matchLength < greatMatch)
    return;
  // Chooses a random position, but not the previous one. The last entry of swipeScorePositions isn't used.
  const int places = static_cast<int>(swipeScorePositions.size()) - 1;
  if (banner >= swipeScorePools.size() || places < 1) return;
  int place = Engine::Random::Visuals().Int(0, places);
  if (place == lastPosition && places > 1) place = (place + 1) % places;
  lastPosition = place;
  const auto& at = swipeScorePositions[static_cast<std::size_t>(place)];
  swipeScorePools[banner]->Spawn(at->GetTransform().Position());
}

void Score::QueuePopUps(const std::vector<UIScoreInformation>& earned) {
  const auto most = static_cast<std::size_t>(scoreData->maxAmountOfScoreBillboardsToShow);
  for (const UIScoreInformation& one : earned)
    if (waiting.size() < most)
      waiting.push_back({one.position, one.color, scoreData->ValueOf(one.reason), one.delay});
}

void Score::ShowBonus(int remainingBubbles, Engine::Vec3 at) {
  bonus = {.bubbles = remainingBubbles, .at = at};
}

void Score::UpdateBonus() {
  if (bonus.shown >= bonus.bubbles || bonusPositions.empty()) return;
  bonus.seconds += Vexo::Time::Animation::DeltaTime();
  if (bonus.seconds * static_cast<float>(bonus.bubbles) < secondsOfBonus * static_cast<float>(bonus.shown))
    return;
  const Engine::Vec2 place = bonusPositions[static_cast<std::size_t>(bonus.shown++) % bonusPositions.size()];
  scorePool->Spawn(&Object(), bonus.at + Engine::Vec3(place, 0))
      .Show(scoreData->scoreForRemaining, bonusColour, scoreData->timeTillScoreIsDespawned);
  onScoreUpdated.CallListeners(score.Value() + bonus.shown * scoreData->scoreForRemaining);
}

void Score::Update() {
  UpdateBonus();
  if (waiting.empty()) {
    timer = 0;
    return;
  }
  timer += Vexo::Time::GamePlay::DeltaTime();
  std::erase_if(waiting, [this](const DelayedScoreInformation& one) {
    if (one.delayAmount > timer) return false;
    scorePool->Spawn(&Object(), one.position)
        .Show(one.scoreToShow, one.color, scoreData->timeTillScoreIsDespawned);
    return true;
  });
}

}  // namespace QIV::Gameplay
