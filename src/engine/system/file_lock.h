// A lock for files that several programs use.
#pragma once
#include <string>

namespace Engine {

/// A second FileLock for the same file waits until the first is destroyed or its program has ended. If the
/// file can't be created, nobody waits.
class FileLock {
 public:
  explicit FileLock(const std::string& file);
  ~FileLock();
  FileLock(const FileLock&) = delete;
  FileLock& operator=(const FileLock&) = delete;

 private:
  int handle;
};

}  // namespace Engine
