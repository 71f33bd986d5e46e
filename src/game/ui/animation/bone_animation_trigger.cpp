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
  StopRoutine(currentlyScheduledIdle);
}

// Plays the clips that don't loop, one after another. Then repeats the last of those that loop.
Engine::Routine PoolItemAnimationTrigger::ProcessAnimationQueue() {
  StopRoutine(currentlyScheduledIdle);  // may still repeat a clip
  const AnimationSettings* lastLoop = nullptr;
  for (auto& settings : animationsPlayedOnSpawn) {
    if (settings.loop) {
      lastLoop = &settings;
      continue;
    }
    // Despite its name, this also holds a clip that plays once, so that Despawned can stop it.
    currentlyScheduledIdle =
        StartRoutine(PlayOffsetAnimation(settings.name, settings.offset, settings.speed));
    co_await Engine::Ended(currentlyScheduledIdle);
  }
  if (lastLoop)
    Repeat(lastLoop->name, lastLoop->speed, lastLoop->minTimeInBetweenLoops, lastLoop->maxTimeInBetweenLoops);
}
