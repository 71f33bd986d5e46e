// A log file for developers. It shows what the game would send to a real service.
#pragma once
#include <string>
#include <string_view>

namespace Platform {

/// The log is in the data folder. Each entry begins with the date and the time. A full log is renamed to end
/// in ".before", and a new one begins.
class ServiceLog {
 public:
  explicit ServiceLog(const std::string& fileName);
  /// Appends an entry. Any thread may call this function, but only one at a time.
  void Write(std::string_view entry) const;

 private:
  std::string path;
};

}  // namespace Platform
