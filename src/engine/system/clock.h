// Real clocks; game time is Frame's.
#pragma once
#include <cstdint>
#include <optional>
#include <string>

namespace Engine {

/// Read from any thread.
class Clock {
 public:
  /// Since the program started, also in the background.
  static double SecondsSinceStart();
  /// The same on the wall, whatever is skipped or simulated: to measure work, never to decide about the game.
  static double RealSeconds();
  /// Since the device was switched on, its sleep included.
  static std::int64_t BootMilliseconds();
  /// Another text each time the device is switched on; empty where the system doesn't tell.
  static std::string BootId();
  /// What the device takes for UTC, counted from 1970.
  static std::int64_t UtcMilliseconds();
  /// The same without the error of SetDeviceError: what a time server on this device tells.
  static std::int64_t TrueUtcMilliseconds();
  /// UTC as a time server has told it, carried on by BootMilliseconds: setting the device's clock doesn't
  /// move it. TrueUtcMilliseconds until SetServerUtc.
  static std::int64_t ServerUtcMilliseconds();
  static void SetServerUtc(std::int64_t milliseconds);
  /// How far local time is ahead of UTC at that moment.
  static std::int64_t LocalOffsetSeconds(std::int64_t utcSeconds);

  /// To try what happens meanwhile: time since boot, UTC and that of a time server jump on together.
  static void Skip(double seconds);
  /// To try a device that is set wrong, or that has just been switched on: by how much its clocks are off.
  static void SetDeviceError(std::int64_t utcMilliseconds, std::int64_t bootMilliseconds);

  /// For Simulation: from this date on, all but RealSeconds move by Advance and Skip alone. None: by
  /// themselves.
  static void FollowFrames(std::optional<std::int64_t> utcMilliseconds);
  /// For the frame.
  static void Advance(double seconds);
};

}  // namespace Engine
