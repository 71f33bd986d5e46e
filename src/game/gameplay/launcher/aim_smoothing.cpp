#include "game/gameplay/launcher/aim_smoothing.h"

#include "game/core/time/time.h"

namespace QIV::Gameplay {

using Clock = Vexo::Time::GamePlay;

void AimSmoothing::Add(Engine::Vec3 direction, float timespan) {
  const std::uint64_t frame = Engine::Frame::Number();
  if (!samples.empty() && samples.back().frame == frame) return;
  samples.push_back({frame, Clock::Now(), direction});
  std::erase_if(samples,
                [&](const Sample& sample) { return Clock::Now() >= sample.time + double(timespan); });
}

Engine::Vec3 AimSmoothing::Mean(Engine::Vec3 fallback, float timespanToIgnore) const {
  Engine::Vec3 sum{0};
  for (const Sample& sample : samples)
    if (sample.time <= Clock::Now() - double(timespanToIgnore)) sum += sample.direction;
  return glm::normalize(glm::length(sum) > 1e-5f ? sum : fallback);
}

Engine::Vec3 AimSmoothing::MeanForLaunch(Engine::Vec3 fallback, float timespanToIgnore) {
  const Engine::Vec3 mean = Mean(fallback, timespanToIgnore);
  Clear();
  return mean;
}

}  // namespace QIV::Gameplay
