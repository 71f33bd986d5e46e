// Judges new bundles before anybody plays them.
#pragma once
#include <string>

namespace Engine {

/// Loads every text in the packed folder as play would, and prints all mistakes. A tool for developers looks
/// at its own bundle alone, and the game at all others.
bool CheckContent(const std::string& folder, const std::string& toolsBundle);

}  // namespace Engine
