#include "game/gameplay/level/score_pools.h"

namespace QIV::Gameplay {

ENGINE_REGISTER(ScorePoolItem, ScoreSwipePoolItem, ScorePool, ScoreSwipePool);

static constexpr Engine::Colour deepTone{0.62f, 0.42f, 0.5f};  // of any bubble, so that cream stands out

void ScorePoolItem::Show(int score, Engine::Colour bubble, float seconds) {
  text.Overwrite(score).Draw(*label);
  label->SetEdge(bubble * deepTone);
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
