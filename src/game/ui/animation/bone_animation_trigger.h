// Plays a skeleton's clips with random pauses between them.
#pragma once
#include <functional>

#include "engine/animate/skeleton.h"
#include "game/core/pools/pool_item.h"

struct AnimationSettings {
  std::string name;
  bool loop = false;  // if true, repeats with pauses; else plays once
  float minTimeInBetweenLoops = 0, maxTimeInBetweenLoops = 0;
  int weighting = 0;
  float offset = 0;  // seconds of delay, if the clip plays only once
  float speed = 1;   // applies to the whole figure, until the next clip starts

  static void Describe(Engine::Description<AnimationSettings>& d) {
    d.Fields<&AnimationSettings::name, &AnimationSettings::loop, &AnimationSettings::minTimeInBetweenLoops,
             &AnimationSettings::maxTimeInBetweenLoops, &AnimationSettings::weighting,
             &AnimationSettings::offset, &AnimationSettings::speed>();
  }
};

/// Base class with shared routines; callers pass them to StartRoutine.
class BoneAnimationTrigger : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<BoneAnimationTrigger>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&BoneAnimationTrigger::animator>();
  }

  /// Plays the clip at `speed`, but always waits as long as the clip takes at normal speed.
  Engine::Routine PlayOffsetAnimation(std::string name, float offset, float speed,
                                      std::function<void()> onDone = nullptr, bool playIdleAfter = false);
  /// Plays the clip again and again, each time after a random pause. The pause is counted from the clip's
  /// last start, not from its end.
  Engine::Routine ScheduleRepeatingAnimation(std::string name, float speed, float shortestPause,
                                             float longestPause);

 protected:
  virtual void SetupEvents() {}
  virtual void TriggerIdle() {}
  /// Starts ScheduleRepeatingAnimation, and keeps its handle in currentlyScheduledIdle.
  void Repeat(std::string name, float speed, float shortestPause, float longestPause);

  Engine::Ref<Engine::Skeleton> animator;
  Engine::RoutineHandle currentlyScheduledIdle;  // the last routine that was started
};

/// Each time its object leaves the pool, plays all clips that don't loop, one after another. Then repeats the
/// last clip that loops.
class PoolItemAnimationTrigger : public BoneAnimationTrigger {
 public:
  static void Describe(Engine::Description<PoolItemAnimationTrigger>& d) {
    d.Base<BoneAnimationTrigger>()
        .Fields<&PoolItemAnimationTrigger::referencedPoolItem,
                &PoolItemAnimationTrigger::animationsPlayedOnSpawn>();
  }
  void Started() override { SetupEvents(); }

 protected:
  void SetupEvents() override;

 private:
  void Spawned() { StartRoutine(ProcessAnimationQueue()); }
  void Despawned();
  Engine::RoutineHandle PlayOnce(const AnimationSettings& clip);
  void StopCurrentClip() { StopRoutine(currentlyScheduledIdle); }
  Engine::Routine ProcessAnimationQueue();

  Engine::Ref<Vexo::PoolSystem::IPoolItem> referencedPoolItem;
  std::vector<AnimationSettings> animationsPlayedOnSpawn;
};
