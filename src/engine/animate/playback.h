// Plays a clip, once or in a loop, and calls its events on the way.
#pragma once
#include <functional>

#include "engine/animate/clip_binding.h"

namespace Engine {

struct ClipPlayback {
  const Clip* clip = nullptr;
  bool loop = false;
  double time = 0;  // seconds; goes on growing while the clip loops

  /// The time since the clip has started its present round.
  float TimeInClip() const;

  /// Advances to `newTime` and calls the events on the way. An event may end the clip, for example by playing
  /// another one. `isStillPlaying` is asked after each event. As soon as it returns false, so does Advance.
  bool Advance(double newTime, ClipBinding& binding, const std::function<bool()>& isStillPlaying);

  /// Set by the first Advance. Later calls skip events at exactly `time`, which have been called already.
  bool hasBegun = false;
};

}  // namespace Engine
