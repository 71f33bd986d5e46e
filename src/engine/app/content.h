// Opens and checks the packed content.
#pragma once
#include <string>

namespace Engine {

/// Opens the bundles that the game starts with, and that of a developers' tool if named. Throws when one
/// can't be opened.
void OpenContent(const std::string& toolsBundle = {});

/// Throws when an open bundle doesn't have the hash that the packer listed. As hashing takes a moment, each
/// bundle is only checked once after a change.
void CheckOpenContent();

/// Loads all texts in the packed folder as the game would, and prints all mistakes. Returns false if there
/// are any. Checks only `toolsBundle` if it is given, otherwise all bundles except those of tools.
bool CheckContent(const std::string& folder, const std::string& toolsBundle);

}  // namespace Engine
