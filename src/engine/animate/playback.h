// Plays a clip, once or in a loop, and calls its events on the way.
#pragma once
#include "engine/animate/clip_binding.h"

namespace Engine {

struct ClipPlayback {
  const Clip* clip = nullptr;
  bool loop = false;
  double time = 0;  // seconds; goes on growing while the clip loops

  /// The time since the clip has started its present round.
  float TimeInClip() const;

  /// Advances to `newTime` and calls the events on the way. Returns false if an event has destroyed `owner`
  /// (the animator or skeleton) or changed its `revision`.
  bool Advance(double newTime, ClipBinding& binding, const Tracked& owner, const std::uint32_t& revision);

  /// Set by the first Advance. Later calls skip events at exactly `time`, which have been called already.
  bool hasBegun = false;
};

}  // namespace Engine
