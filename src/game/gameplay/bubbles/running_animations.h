// Counts the animations for which the next shot waits.
#pragma once

namespace QIV::Gameplay {

class RunningAnimations {
 public:
  enum class Kind { Spawn, ActiveBlocker };
  static void Began(Kind kind);
  static void Ended(Kind kind);
  /// Returns whether any animation is running. One that never reports its end counts until a second after the
  /// last of its kind began.
  static bool Any();
  /// Called when a new level begins.
  static void Clear();
};

}  // namespace QIV::Gameplay
