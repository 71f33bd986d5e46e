#include "game/ui/animation/bone_animation_trigger.h"

#include "engine/base/random.h"

ENGINE_REGISTER(BoneAnimationTrigger, PoolItemAnimationTrigger);

Engine::Routine BoneAnimationTrigger::PlayOffsetAnimation(std::string name, float offset, float speed,
                                                          std::function<void()> onDone, bool playIdleAfter) {
  if (offset > 0) co_await Engine::Seconds(offset);
  co_await Engine::NextFrame();
  animator->SetTimeScale(speed);
  const float clipSeconds = animator->Play(name);
  co_await Engine::Seconds(clipSeconds);
  if (onDone) onDone();
  if (playIdleAfter) TriggerIdle();
}

Engine::Routine BoneAnimationTrigger::ScheduleRepeatingAnimation(std::string name, float speed,
                                                                 float shortestPause, float longestPause) {
  co_await Engine::Seconds(Engine::Random::Visuals().Float(shortestPause, longestPause));
  co_await Engine::NextFrame();
  animator->SetTimeScale(speed);
  animator->Play(name);
  Repeat(std::move(name), speed, shortestPause, longestPause);
}

void BoneAnimationTrigger::Repeat(std::string name, float speed, float shortestPause, float longestPause) {
  currentlyScheduledIdle =
      StartRoutine(ScheduleRepeatingAnimation(std::move(name), speed, shortestPause, longestPause));
}

void PoolItemAnimationTrigger::SetupEvents() {
  referencedPoolItem->OnSpawn().RegisterListener(Engine::Listen<&PoolItemAnimationTrigger::Spawned>(this));
  referencedPoolItem->OnDespawned().RegisterListener(
      Engine::Listen<&PoolItemAnimationTrigger::Despawned>(this));
  Spawned();  // the first OnSpawn was called before these listeners were registered
}

void PoolItemAnimationTrigger::Despawned() {
  animator->SetupPose();
  animator->Clear();
  StopCurrentClip();
}

/// Plays the clip, and returns the routine that ends with it.
Engine::RoutineHandle PoolItemAnimationTrigger::PlayOnce(const AnimationSettings& clip) {
  // Despite its name, the field also holds clips that play only once, so that StopCurrentClip can stop them.
  currentlyScheduledIdle = StartRoutine(PlayOffsetAnimation(clip.name, clip.offset, clip.speed));
  return currentlyScheduledIdle;
}

// Plays the clips that don't loop, one after another. Then repeats the last of those that loop.
Engine::Routine PoolItemAnimationTrigger::ProcessAnimationQueue() {
  StopCurrentClip();  // it may still be repeating
  const AnimationSettings* lastLoop = nullptr;
  for (const AnimationSettings& clip : animationsPlayedOnSpawn) {
    if (clip.loop)
      lastLoop = &clip;
    else
      co_await Engine::Ended(PlayOnce(clip));
  }
  if (lastLoop)
    Repeat(lastLoop->name, lastLoop->speed, lastLoop->minTimeInBetweenLoops, lastLoop->maxTimeInBetweenLoops);
}
