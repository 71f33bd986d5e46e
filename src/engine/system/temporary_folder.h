// A new, empty folder that goes with its object.
#pragma once
#include <string>

namespace Engine {

class TemporaryFolder {
 public:
  /// Throws when the system has no room for one.
  TemporaryFolder();
  ~TemporaryFolder();
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  /// Without a separator at its end.
  const std::string& Path() const { return path; }

 private:
  std::string path;
};

}  // namespace Engine
