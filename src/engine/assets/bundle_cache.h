// Opens bundles by address. The hash of each bundle is checked only once on a device.
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace Engine {

class Bundle;
class BundleFile;

/// Returned by Bundle::Open, to follow its progress. Destroying it cancels the opening.
class BundleOpening {
 public:
  bool Done() const;
  /// From 0 to 1. Stays below 1 until Done() is true.
  float Progress() const;
  /// Empty when all is well.
  const std::string& Error() const;
  /// The bundle, or null if it isn't open yet or can't be opened.
  Bundle* Get() const;

  struct Job;

 private:
  friend class Bundle;
  std::shared_ptr<Job> job;
};

/// Opens bundles step by step, and remembers which hashes were checked on this device.
class BundleCache {
 public:
  /// Whether the game may start to load bundles: true from the second frame on.
  static bool Ready();
  /// Whether this version of the bundle has been opened on this device before.
  static bool Holds(std::string_view address, std::string_view hash);
  /// Whether an open file has this hash. The hash is checked only once after each change of the file.
  static bool HasHash(const BundleFile& opened, const std::string& file, const std::string& hash);
  /// Free bytes on the disk.
  static std::uint64_t FreeSpace();

  /// Performs the next step of opening bundles. Called once a frame, before scenes are loaded.
  static void Step();
};

}  // namespace Engine
