// What an embedded service would have sent, in a file that a developer can read.
#pragma once
#include <string>
#include <string_view>

namespace Platform {

/// A file of the data folder, with the time before each entry. It never grows beyond a size: then it goes on
/// in a new one, and the last full one stays beside it.
class ServiceLog {
 public:
  explicit ServiceLog(const std::string& fileName);
  /// From any thread, one at a time.
  void Write(std::string_view entry) const;

 private:
  std::string path;
};

}  // namespace Platform
