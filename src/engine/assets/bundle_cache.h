// Opens bundles by address. The hash of each bundle is checked only once on a device.
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace Engine {

class Bundle;
class BundleFile;

/// The handle of a Bundle::Open in progress. Dropping it cancels the opening.
class BundleOpening {
 public:
  bool Done() const;
  /// 1 only at the end.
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

/// The bundles whose hash this device has checked.
class BundleCache {
 public:
  /// Whether the game may start to load bundles: true from the second frame on.
  static bool Ready();
  static bool Holds(std::string_view address, std::string_view hash);
  /// Whether an open file has this hash. The hash is checked only once after each change of the file.
  static bool HasHash(const BundleFile& opened, const std::string& file, const std::string& hash);
  /// Free bytes on the disk.
  static std::uint64_t FreeSpace();

  /// Continues to open bundles. Called once a frame, before scenes are loaded.
  static void Step();
};

}  // namespace Engine
