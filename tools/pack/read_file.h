#pragma once
#include <string>

namespace Pack {

/// Throws when it can't be read.
std::string ReadFile(const std::string& file);

}  // namespace Pack
