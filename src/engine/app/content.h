// Opens and checks the packed content.
#pragma once
#include <string>

namespace Engine {

/// Opens the game's own bundle in the package, and that of a tool for developers when it has one. Throws when
/// there is none.
void OpenContent(const std::string& toolsBundle = {});

/// Throws when one of the game's own bundles is not the one that the packer has listed. Reading them whole
/// takes a moment, so that it is done once after each change.
void CheckOpenContent();

/// Loads every text in the packed folder as play would, and prints all mistakes. A tool looks at its own
/// bundle alone, and the game at all others.
bool CheckContent(const std::string& folder, const std::string& toolsBundle);

}  // namespace Engine
