// A run that can be repeated: nothing in it depends on how fast the machine is.
#pragma once
#include <cstdint>
#include <optional>

namespace Engine {

/// Tests, robots and programs without a window run in a simulation. Clocks follow the frames, and what
/// would run in the background (a Worker's job, an HttpRequest, loading) is done before the next frame.
///
/// If an earlier simulation has used the same data folder, the new one continues it. The clock starts no
/// earlier than the last simulation ended. New ids differ from the earlier ones, even with the same seed.
class Simulation {
 public:
  static constexpr std::int64_t defaultDate = 1'803'895'200'000;  // Monday, 1 March 2027, 10:00 UTC

  struct Options {
    std::int64_t utcMilliseconds = defaultDate;
    /// If set, this determines all values from Random and Crypto::RandomBytes, and so all ids and keys.
    std::optional<std::int32_t> seed = {};
  };
  /// Call this function after choosing the data folder, before anything else. The simulation ends when the
  /// engine's State is destroyed.
  static void Begin(const Options& options);
  /// Can be called from any thread.
  static bool Running();

  /// Simulates that the process is killed after `afterWrites` more files are written or deleted. From then on
  /// the data folder doesn't change, and no request is sent.
  static void Kill(int afterWrites = 0);
  /// Can be called from any thread.
  static bool Killed();
  /// Called by Files before each write or deletion, to count them. Returns false after the simulated
  /// process was killed.
  static bool AllowsWrite();

  static void FillDisk(bool full);
  /// Can be called from any thread.
  static bool DiskIsFull();
};

}  // namespace Engine
