// Real clocks. For game time, see Frame.
#pragma once
#include <cstdint>
#include <optional>
#include <string>

namespace Engine {

/// May be read from any thread.
class Clock {
 public:
  /// Time since the program started, including time in the background.
  static double SecondsSinceStart();
  /// Like SecondsSinceStart, but Skip and Simulation don't affect it. For measurements and time-outs, not for
  /// the game's logic.
  static double RealSeconds();
  /// Time since the device was switched on, including its sleep.
  static std::int64_t BootMilliseconds();
  /// Differs after every boot; empty where the system provides none.
  static std::string BootId();
  /// UTC since 1970 by the device's clock, which may be set wrong.
  static std::int64_t UtcMilliseconds();
  /// Like UtcMilliseconds, but without the error of SetDeviceError. The embedded time server sends this time.
  static std::int64_t TrueUtcMilliseconds();
  /// UTC from a time server. It advances with BootMilliseconds, so changing the device's clock doesn't affect
  /// it. Until SetServerUtc is called, this is TrueUtcMilliseconds.
  static std::int64_t ServerUtcMilliseconds();
  static void SetServerUtc(std::int64_t milliseconds);
  /// How far local time is ahead of UTC at that moment.
  static std::int64_t LocalOffsetSeconds(std::int64_t utcSeconds);

  /// Simulates that time passes: all clocks except RealSeconds jump forward by the same time.
  static void Skip(double seconds);
  /// Simulates a wrong clock or a restart of the device: adds these errors to UtcMilliseconds and
  /// BootMilliseconds.
  static void SetDeviceError(std::int64_t utcMilliseconds, std::int64_t bootMilliseconds);

  /// For Simulation: sets UTC to this date and SecondsSinceStart to 0. From then on, all clocks except
  /// RealSeconds only advance when Advance or Skip is called. Without a date they run by themselves again.
  static void FollowFrames(std::optional<std::int64_t> utcMilliseconds);
  /// Called once a frame, for clocks that follow the frames.
  static void Advance(double seconds);
};

}  // namespace Engine
