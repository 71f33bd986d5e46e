/*
 * Reserves a unique folder under the system's temporary directory.
 */
#include "engine/system/temporary_folder.h"

#include <cstdlib>
#include <filesystem>

#include "engine/base/stack.h"

namespace Engine {

TemporaryFolder::TemporaryFolder() : path(std::filesystem::temp_directory_path() / "data-XXXXXX") {
  // mkdtemp overwrites the six X's in `path`, so Path() gives the final name.
  Require(::mkdtemp(path.data()), "can't create a temporary folder");
}

TemporaryFolder::~TemporaryFolder() {
  std::error_code ignored;
  std::filesystem::remove_all(path, ignored);
}

}  // namespace Engine
