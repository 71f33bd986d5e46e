// Smooths the aim, so that a trembling finger doesn't spoil a shot.
#pragma once
#include <vector>

#include "engine/base/math.h"

namespace QIV::Gameplay {

/// Averages the latest directions, one for each frame. A finger slips as it lifts, so a shot ignores the
/// newest of them.
class AimSmoothing {
 public:
  explicit AimSmoothing(int capacity = 100) { samples.reserve(static_cast<std::size_t>(capacity)); }

  void Add(Engine::Vec3 direction, float secondsToKeep);
  Engine::Vec3 Mean(Engine::Vec3 fallback) const { return Mean(fallback, /*secondsToIgnore=*/0); }
  Engine::Vec3 TakeMeanForLaunch(Engine::Vec3 fallback, float secondsToIgnore);
  void Clear() { samples.clear(); }

 private:
  Engine::Vec3 Mean(Engine::Vec3 fallback, float secondsToIgnore) const;
  struct Sample {
    std::uint64_t frame;
    double time;
    Engine::Vec3 direction;
  };
  std::vector<Sample> samples;
};

}  // namespace QIV::Gameplay
