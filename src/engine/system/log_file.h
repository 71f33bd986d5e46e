#pragma once
#include <string>

namespace Engine {

/// From now on, also writes the log to this file, with the call stack of each exception. The file of the last
/// run is kept, with ".before" at the end of its name.
void StartLogFile(const std::string& path);

}  // namespace Engine
