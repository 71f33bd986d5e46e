// A run that can be repeated: nothing in it depends on how fast the machine is.
#pragma once
#include <cstdint>
#include <optional>

namespace Engine {

/// Tests, robots and programs without a window run in one. Clocks follow the frames, and what would happen
/// beside the frame (a Worker's job, an HttpRequest, loading) is done before the next one.
///
/// A simulation on the folder of an earlier one goes on from it: its clock never starts before the end of the
/// last, and one seed gives other ids than it did then.
class Simulation {
 public:
  static constexpr std::int64_t defaultDate = 1'803'895'200'000;  // Monday, 1 March 2027, 10:00 UTC

  struct Options {
    std::int64_t utcMilliseconds = defaultDate;
    /// With one, both generators of Random and Crypto::RandomBytes follow it, so all ids and keys do.
    std::optional<std::int32_t> seed = {};
  };
  /// After the data folder is chosen, before anything else. It ends with the engine's state.
  static void Begin(const Options& options);
  /// From any thread.
  static bool Running();

  /// As if the process were killed after so many more files are written or deleted. From then on the data
  /// folder doesn't change, and no request leaves.
  static void Kill(int afterWrites = 0);
  /// From any thread.
  static bool Killed();
  /// For Files: counts one write. False when it comes after the kill.
  static bool AllowsWrite();

  /// From then on no file can be written, until there is room again.
  static void FillDisk(bool full);
  /// From any thread.
  static bool DiskIsFull();
};

}  // namespace Engine
