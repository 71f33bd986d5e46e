// Spawners: they add bubbles during play.
#pragma once
#include "engine/animate/animator.h"
#include "game/core/time/duration.h"
#include "game/gameplay/bubbles/components/bubble_component.h"
#include "game/gameplay/contracts/special_pfx.h"

namespace QIV::Gameplay {
class HexCircle;
}

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentSpawnerData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentSpawnerData>& d) { d.Base<BubbleComponentData>(); }
};

/// While its bubble is on the screen, spawns new bubbles in the free fields around it every few turns. If
/// there aren't enough free fields, it also replaces plain bubbles. The animator's parameter "Stage" counts
/// the turns from 1 to spawnerTurnAmount.
class BubbleComponentSpawner : public BubbleComponent<BubbleComponentSpawnerData> {
 public:
  enum class State { Uninitialized, Initialized, SpawningDelayed };
  static void Describe(Engine::Description<BubbleComponentSpawner>& d);
  void Created() override;

 private:
  void Initialize() override;
  int OrderOnBoss() const override { return 0; }
  void ResolveBubbleComponents(RackHexField* field);
  void SpawnWhenDelayIsOver();
  void AdvanceStage();
  Engine::Routine Spawn();
  void SpawnAround(RackHexField& center);
  int SpawnInRandomFields(HexCircle& fields, int amount,
                          const std::function<bool(const RackHexField&)>& isSuitable);
  void Stop() { currentState = State::Uninitialized; }
  void BubbleIsDestroyed(RackHexField*) { Stop(); }
  void Clear();

  Engine::Ref<Engine::Animator> animator;
  int spawnerTurnAmount = 3;  // spawns after this many turns; never if below 1
  int spawnerAmountOfBubblesToSpawn = 3;
  int spawnerSpawnRadius = 4;  // 2: only the direct neighbours
  float timeBetweenAnimationAndSpawn = 0.5f;
  bool spawnColorsAvailableInThisLevelInsteadOfVisibleOnes = false;
  SpecialPFX pfxForSpawnedBubbles = SpecialPFX::SpawnerOnBubbleSpawn;
  Vexo::DurationGamePlay delayBeforeSpawning{0};  // the turn waits during this time
  std::string spawnBubblesSound;

  int stage = 0, visibleTurns = 0, lastVisibleTurn = -1;
  State currentState = State::Uninitialized;
};

class BubbleComponentSpawnerUnderCoverData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentSpawnerUnderCoverData>& d) {
    d.Base<BubbleComponentData>();
  }
};

/// When a cover is matched or destroyed, spawns bubbles in all fields that it has hidden. A cover that drops
/// spawns none.
class BubbleComponentSpawnerUnderCover : public BubbleComponent<BubbleComponentSpawnerUnderCoverData> {
 public:
  enum class State { Uninitialized, Initialized, Matching, Destroyed, Despawned };
  static void Describe(Engine::Description<BubbleComponentSpawnerUnderCover>& d);
  void Created() override;

 private:
  void Initialize() override { currentState = State::Initialized; }
  int OrderOnCover() const override { return 1; }
  void Matched(IBubble*) { RememberField(bubble->ParentHexField(), State::Matching); }
  void AboutToBeDestroyed(RackHexField* field) { RememberField(field, State::Destroyed); }
  void RememberField(RackHexField* field, State next);
  BubbleType ChooseType() const;
  void SpawnHiddenBubbles(IBubble*);
  void FillCoveredFields();

  int coverRadius = 3;                               // 1: the centre alone
  BubbleType typeToSpawn = BubbleType::RandomColor;  // a random type gets a random colour in each field
  bool spawnColorsAvailableInThisLevelInsteadOfVisibleOnes = false;
  SpecialPFX pfxForSpawnedBubbles = SpecialPFX::SpawnerOnBubbleSpawn;

  State currentState = State::Uninitialized;
  RackHexField* fieldOfCover = nullptr;
};

}  // namespace QIV::Gameplay::BubbleComponents
