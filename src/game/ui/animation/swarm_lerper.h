// Flies objects to a target, either straight or with an outward burst at first.
#pragma once
#include "engine/base/curve.h"
#include "game/core/pools/pool.h"
#include "game/core/time/duration.h"

namespace Vexo {

/// With a burst, an object flies outward first. These curves blend the burst into the flight to the target.
/// Their x-axis goes from 0 at the start of the flight to 1 at its end.
struct SwarmAnimationValues {
  static void Describe(Engine::Description<SwarmAnimationValues>& d) {
    d.Fields<&SwarmAnimationValues::transitionTowardsTargetOverTime,
             &SwarmAnimationValues::transitionTowardsBurstTargetOverTime,
             &SwarmAnimationValues::initialBurstInfluenceOverTime,
             &SwarmAnimationValues::initialBurstStrength>();
  }
  Engine::Curve transitionTowardsTargetOverTime{{{0, 0}, {1, 1}}};
  Engine::Curve transitionTowardsBurstTargetOverTime{{{0, 0}, {0.2f, 1}}};
  Engine::Curve initialBurstInfluenceOverTime{{{0, 1}, {1, 0}}};
  float initialBurstStrength = 0.5f;  // how far the burst flies, in units
};

struct SwarmLerperAnimationSettings {
  static void Describe(Engine::Description<SwarmLerperAnimationSettings>& d);
  Engine::Curve lerpingAnimation{{{0, 0}, {1, 1}}};  // of flights without a burst
  SwarmAnimationValues swarmAnimationValues;
  DurationAnimation lerpingDuration;
  Engine::Ref<Engine::SceneObject> target, uiTarget;  // uiTarget is used if target is null
  bool burst = true;
  float degreesOfDeviationForDirectedBursts = 90;
};

/// Despawning the swarm ends all flights without calling OnTransformReachedTarget.
class SwarmLerperAnimation : public PoolSystem::ScenePoolItem {
 public:
  enum class State { Uninitalized, Idle, Lerping, Deactivated };
  static void Describe(Engine::Description<SwarmLerperAnimation>& d);

  /// Called with the object that has arrived, and with its two references from AddToSwarmAndLerp.
  EventList<Engine::SceneObject*, Engine::Tracked*, Engine::Tracked*> OnTransformReachedTarget{2};

  State CurrentState() const { return currentState; }
  int FlyingCount() const { return lerperPool.ActiveItemCount(); }
  const SwarmLerperAnimationSettings& Settings() const { return lerperSettings; }

  void Activate();
  void Deactivate(bool fireReachedTargetEventForStillActiveSwarmElements);
  virtual void Clear() { Deactivate(false); }
  /// Replaces the settings, and ends all flights without calling OnTransformReachedTarget. Does nothing
  /// before the swarm is initialised.
  void SwitchSettings(const SwarmLerperAnimationSettings& settings);

  /// Flies the object to its target. With a burst, the object first flies in a random direction. `target` is
  /// only used if the settings have no target.
  void AddToSwarmAndLerp(Engine::SceneObject* object, Engine::Tracked* reference1 = nullptr,
                         Engine::Tracked* reference2 = nullptr, Engine::SceneObject* target = nullptr);
  /// Like the function above, but a burst deviates from the given direction by up to `degreesOfDeviation`; -1
  /// takes the settings' value.
  void AddToSwarmAndLerp(Engine::SceneObject* object, Engine::Tracked* reference1,
                         Engine::Tracked* reference2, Engine::SceneObject* target,
                         Engine::Vec2 burstDirection, float degreesOfDeviation = -1);
  void DespawnFromSwarm(int index, bool fireReachedTargetEvent);

  void Created() override;
  void Update() override;

 private:
  struct LerpingTransform : PoolSystem::PoolItem {
    Engine::Ref<Engine::Tracked> reference1, reference2;
    Engine::Ref<Engine::SceneObject> object, target;
    DurationAnimation duration;
    Engine::Vec3 startPosition{0}, initialBurstTarget{0};
    bool burst = false;
  };
  void InitializeIfNotYetIninialized();
  LerpingTransform* AddElement(Engine::SceneObject* object, Engine::Tracked* reference1,
                               Engine::Tracked* reference2, Engine::SceneObject* target);
  void StartBurst(LerpingTransform& element, float minDegrees, float maxDegrees) const;
  void MoveElement(LerpingTransform& element, Engine::Vec3 targetPosition) const;
  void StopOnDespawn() { Clear(); }

  SwarmLerperAnimationSettings lerperSettings;
  PoolSystem::Pool<LerpingTransform> lerperPool;
  State currentState = State::Uninitalized;
};

}  // namespace Vexo
