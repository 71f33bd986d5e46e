// The playhead of a clip: calls each of its events exactly once.
#pragma once
#include "engine/animate/puppet.h"

namespace Engine {

struct ClipPlay {
  const Clip* clip = nullptr;
  bool loop = false;
  double time = 0;  // seconds, through all rounds

  float TimeInClip() const;

  /// Advances to `to` and calls the events on the way. They may end this play: then the player is gone or has
  /// another revision, and this returns false.
  bool Advance(double to, Puppet& puppet, const Tracked& player, const std::uint32_t& revision);

  bool begun = false;  // what lies at its very start has been called
};

}  // namespace Engine
