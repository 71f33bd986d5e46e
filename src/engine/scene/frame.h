// The number, time and length of the current frame.
#pragma once
#include <cstdint>

namespace Engine {

class Frame {
 public:
  static std::uint32_t Number();
  /// Seconds of game time since the start; follows the time scale and stands still in the background.
  static double Time();
  /// Length of this frame, scaled; inside a physics step the length of that step.
  static float Delta();
  static float UnscaledDelta();
  static void SetTimeScale(float scale);

  /// Called once a frame, with the frame's unscaled length.
  static void Advance(double seconds);
  /// While a DeltaOverride exists, Delta() returns the length of a physics step.
  class DeltaOverride {
   public:
    explicit DeltaOverride(float step);
    ~DeltaOverride();

   private:
    float previous;
  };
};

}  // namespace Engine
