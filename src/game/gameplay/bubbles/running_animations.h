// Counts the animations for which the next shot waits.
#pragma once

namespace QIV::Gameplay {

class RunningAnimations {
 public:
  enum class Kind { Spawn, ActiveBlocker };
  static void Began(Kind kind);
  static void Ended(Kind kind);
  /// Returns whether any animation is running. If none of a kind has started for a second, all of this kind
  /// count as finished.
  static bool Any();
  /// Called when a new level begins.
  static void Clear();
};

}  // namespace QIV::Gameplay
