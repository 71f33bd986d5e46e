// For work on files that two programs must not do at the same time.
#pragma once
#include <string>

namespace Engine {

/// A second one for the same file waits until the first has gone, also when its program was killed. Where no
/// file can be made, nobody waits.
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
