// A lock for files that several programs use.
#pragma once
#include <string>

namespace Engine {

/// A second FileTurn for the same file waits until the first is destroyed or its program has ended. If the
/// file can't be created, nobody waits.
class FileTurn {
 public:
  explicit FileTurn(const std::string& file);
  ~FileTurn();
  FileTurn(const FileTurn&) = delete;
  FileTurn& operator=(const FileTurn&) = delete;

 private:
  int handle;
};

}  // namespace Engine
