#pragma once
#include <string>

namespace Pack {

/// Throws if the file can't be read.
std::string ReadFile(const std::string& file);

}  // namespace Pack
