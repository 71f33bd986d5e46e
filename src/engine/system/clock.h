// Times to read, all in 64 bit.
#pragma once
#include <cstdint>

namespace Engine {

class Clock {
 public:
  /// Game time: scaled, and standing still in the background.
  static double Seconds();
  /// The part of it that this frame has brought.
  static double FrameSeconds();
  /// The first frame is 1.
  static std::int64_t Frame();
  static double Scale();
  static void SetScale(double scale);
  /// For the frame: one more, that took so long.
  static void Advance(double seconds);

  // The rest may be read from any thread.

  /// Since the program started, also in the background.
  static double RealSeconds();
  /// Since the device was switched on, its sleep included.
  static std::int64_t BootMilliseconds();
  /// What the device takes for UTC, counted from 1970.
  static std::int64_t UtcMilliseconds();
  /// UTC as a time server has it: no matter how the device is set.
  static std::int64_t TrueUtcMilliseconds();
  /// How far local time is ahead of UTC at that moment.
  static std::int64_t LocalOffsetSeconds(std::int64_t utcSeconds);

  /// To try what happens meanwhile: all three jump on together.
  static void Skip(double seconds);
  /// To try a device that is set wrong, or that has just been switched on: by how much its clocks are off.
  static void SetDeviceError(std::int64_t utcMilliseconds, std::int64_t bootMilliseconds);
};

}  // namespace Engine
