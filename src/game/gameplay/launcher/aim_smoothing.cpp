#include "game/gameplay/launcher/aim_smoothing.h"

#include "game/core/time/time.h"

namespace QIV::Gameplay {

using Clock = Vexo::Time::GamePlay;

/// Adds at most one direction in each frame, and forgets those that are older than `secondsToKeep`.
void AimSmoothing::Add(Engine::Vec3 direction, float secondsToKeep) {
  const std::uint64_t frame = Engine::Frame::Number();
  if (!samples.empty() && samples.back().frame == frame) return;
  samples.push_back({frame, Clock::Now(), direction});
  std::erase_if(samples,
                [&](const Sample& sample) { return Clock::Now() >= sample.time + double(secondsToKeep); });
}

/// Ignores the directions of the latest `secondsToIgnore`. Returns `fallback` if no others are left.
Engine::Vec3 AimSmoothing::Mean(Engine::Vec3 fallback, float secondsToIgnore) const {
  Engine::Vec3 sum{0};
  for (const Sample& sample : samples)
    if (sample.time <= Clock::Now() - double(secondsToIgnore)) sum += sample.direction;
  return glm::normalize(glm::length(sum) > 1e-5f ? sum : fallback);
}

/// Ignores the latest directions, because the finger slips as it lifts. Then forgets all of them, because the
/// shot ends the gesture.
Engine::Vec3 AimSmoothing::TakeMeanForLaunch(Engine::Vec3 fallback, float secondsToIgnore) {
  const Engine::Vec3 mean = Mean(fallback, secondsToIgnore);
  Clear();
  return mean;
}

}  // namespace QIV::Gameplay
