// The log on disk.
#pragma once
#include <string>

namespace Engine {

/// From now on every line of the log also goes into this file, and with the first of each exception the
/// functions it came through. The run before keeps its file, with ".before" at the end of the name.
void KeepLog(const std::string& path);

}  // namespace Engine
