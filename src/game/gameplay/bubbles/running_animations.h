// Counts the animations for which the next shot waits.
#pragma once

namespace QIV::Gameplay {

class RunningAnimations {
 public:
  enum class Kind { Spawn, ActiveBlocker };
  static void Began(Kind kind);
  static void Ended(Kind kind);
  /// Returns whether any animation is running. Some never report their end, so all animations of one kind
  /// count as finished one second after the latest start.
  static bool Any();
  /// Called when a new level begins.
  static void Clear();
};

}  // namespace QIV::Gameplay
