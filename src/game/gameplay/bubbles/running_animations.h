// Counts the animations for which the next shot waits.
#pragma once

namespace QIV::Gameplay {

class RunningAnimations {
 public:
  enum class Kind { Spawn, ActiveBlocker };
  static void Began(Kind kind);
  static void Ended(Kind kind);
  /// One that never tells its end counts for a second after the last of its kind began.
  static bool Any();
  /// A new level begins.
  static void Clear();
};

}  // namespace QIV::Gameplay
