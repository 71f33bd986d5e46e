// For developers: reloads content/ while the program runs.
#pragma once
#include <string>

namespace Engine {

/// Packs the content and reopens its bundles. If there are mistakes in it, returns false and keeps the old
/// content. Assets that are already loaded stay as they are.
bool ReloadContent(const std::string& toolsBundle);

}  // namespace Engine
