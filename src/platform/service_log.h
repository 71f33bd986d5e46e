// Logs what the game would send to a real service, in a file that developers can read.
#pragma once
#include <string>
#include <string_view>

namespace Platform {

/// A log in the data folder, with the time before each entry. A full log is renamed to end in ".before", and
/// a new one begins.
class ServiceLog {
 public:
  explicit ServiceLog(const std::string& fileName);
  /// Can be called from any thread, but not from two at once.
  void Write(std::string_view entry) const;

 private:
  std::string path;
};

}  // namespace Platform
