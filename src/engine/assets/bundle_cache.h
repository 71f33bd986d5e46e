// Bundles beside the game's own are opened by address. The hash of each is checked once on every machine.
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
  /// None until it is done, or when it can't be opened.
  Bundle* Get() const;

  struct Job;

 private:
  friend class Bundle;
  std::shared_ptr<Job> job;
};

/// The bundles whose hash this machine has checked.
class BundleCache {
 public:
  /// From the second frame.
  static bool Ready();
  static bool Holds(std::string_view address, std::string_view hash);
  /// Compares an open file with its hash, once after each change of it.
  static bool IsSound(const BundleFile& opened, const std::string& file, const std::string& hash);
  /// Bytes of the disk.
  static std::uint64_t FreeSpace();

  /// Goes on with what is being opened: step 3 of the frame, before the scenes.
  static void Step();
};

}  // namespace Engine
