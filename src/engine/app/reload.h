// For developers: reloads content/ while the program runs.
#pragma once
#include <string>

namespace Engine {

/// Packs the content and opens it anew; false when a mistake keeps the old one in place. What is loaded
/// already stays as it is.
bool PackAgain(const std::string& toolsBundle);

}  // namespace Engine
