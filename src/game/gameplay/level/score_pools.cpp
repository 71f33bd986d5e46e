#include "game/gameplay/level/score_pools.h"

namespace QIV::Gameplay {

static const Engine::Registered<ScorePoolItem, ScoreSwipePoolItem, ScorePool, ScoreSwipePool> registered;

void ScorePoolItem::Show(int score, Engine::Colour edge, float seconds) {
  text.Overwrite(score).Draw(*label);
  label->SetEdge(edge);
  timeTillDespawn = seconds;
}

void ScorePoolItem::Update() {
  timeTillDespawn -= Vexo::Time::GamePlay::DeltaTime();
  if (timeTillDespawn <= 0) Despawn();
}

void ScoreSwipePoolItem::Update() {
  if (timeTilDespawn.Ended()) Despawn();
}

}  // namespace QIV::Gameplay
