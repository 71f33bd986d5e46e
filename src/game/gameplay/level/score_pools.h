// What pops up over the rack: points, and words of praise.
#pragma once
#include "engine/ui/text.h"
#include "game/core/pools/pool.h"
#include "game/core/time/duration.h"
#include "game/util/string_builder.h"

namespace QIV::Gameplay {

class ScorePoolItem : public Vexo::PoolSystem::ScenePoolItem {
 public:
  static void Describe(Engine::Description<ScorePoolItem>& d);
  void Show(int score, Engine::Colour bubbleColour, float seconds);
  void Update() override;

 private:
  Engine::Ref<Engine::Text> label;
  Vexo::GCFree::Strings::StringBuilder text{8};
  // In seconds of gameplay time, set by Show. The initial -1 counts as expired, so Update despawns
  // a new item that was never shown.
  float timeTillDespawn = -1;
};

// Needs no call like ScorePoolItem::Show: Score just spawns it at a position, and the item times
// itself.
class ScoreSwipePoolItem : public Vexo::PoolSystem::ScenePoolItem, public Vexo::PoolSystem::IPoolable {
 public:
  static void Describe(Engine::Description<ScoreSwipePoolItem>& d);
  // Items are reused, so the countdown has to begin again here. Otherwise, a reused item would
  // find its time already over.
  void Spawned() override { timeTilDespawn.Restart(); }
  void Despawned() override {}
  void Update() override;

 private:
  Vexo::DurationGamePlay timeTilDespawn{1.2f};
};

class ScorePool : public Vexo::PoolSystem::ScenePool<ScorePoolItem> {
 public:
  static void Describe(Engine::Description<ScorePool>& d);
};
class ScoreSwipePool : public Vexo::PoolSystem::ScenePool<ScoreSwipePoolItem> {
 public:
  static void Describe(Engine::Description<ScoreSwipePool>& d);
};

}  // namespace QIV::Gameplay
