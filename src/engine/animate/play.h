// Plays a clip, once or in a loop, and calls its events on the way.
#pragma once
#include "engine/animate/clip_binding.h"

namespace Engine {

struct ClipPlay {
  const Clip* clip = nullptr;
  bool loop = false;
  double time = 0;  // seconds; goes on growing while the clip loops

  float TimeInClip() const;

  /// Advances to `to` and calls the events on the way. Returns false if an event has destroyed `player` (the
  /// animator or skeleton) or changed its `revision`.
  bool Advance(double to, ClipBinding& binding, const Tracked& player, const std::uint32_t& revision);

  /// Set by the first Advance. Later calls skip events at exactly `time`, which have been called already.
  bool begun = false;
};

}  // namespace Engine
