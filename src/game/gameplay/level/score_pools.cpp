#include "game/gameplay/level/score_pools.h"

namespace QIV::Gameplay {

void ScorePoolItem::Describe(Engine::Description<ScorePoolItem>& d) {
  d.Base<ScenePoolItem>().Fields<&ScorePoolItem::label>();
}

void ScoreSwipePoolItem::Describe(Engine::Description<ScoreSwipePoolItem>& d) {
  d.Base<ScenePoolItem>().Fields<&ScoreSwipePoolItem::timeTilDespawn>();
}

void ScorePool::Describe(Engine::Description<ScorePool>& d) { d.Base<ScenePool>(); }

void ScoreSwipePool::Describe(Engine::Description<ScoreSwipePool>& d) { d.Base<ScenePool>(); }

ENGINE_REGISTER(ScorePoolItem, ScoreSwipePoolItem, ScorePool, ScoreSwipePool);

// Darkens the bubble's colour for the outline, so that the cream digits stand out.
static constexpr Engine::Colour outlineTint{0.62f, 0.42f, 0.5f};

/// The number's outline takes the colour of the bubble that earned it.
void ScorePoolItem::Show(int score, Engine::Colour bubbleColour, float seconds) {
  text.Overwrite(score).Draw(*label);
  label->SetEdge(bubbleColour * outlineTint);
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
