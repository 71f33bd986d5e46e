// TemporaryFolder creates an empty folder, and deletes it in its destructor.
#pragma once
#include <string>

namespace Engine {

class TemporaryFolder {
 public:
  /// Throws when the folder can't be created.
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
