// Where a clip is, so that each of its events comes exactly once.
#pragma once
#include "engine/animate/puppet.h"

namespace Engine {

struct ClipPlay {
  const Clip* clip = nullptr;
  bool loop = false;
  double time = 0;  // seconds, through all rounds

  float TimeInClip() const;

  /// Goes on to `to` and calls what lies on the way. Those who are called may end this play: then the player
  /// is gone or its revision another one, and this gives back false.
  bool Advance(double to, Puppet& puppet, const Tracked& player, const std::uint32_t& revision);

  bool begun = false;  // what lies at its very start has been called
};

}  // namespace Engine
