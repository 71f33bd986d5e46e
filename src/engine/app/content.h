// Opens and checks the packed content.
#pragma once
#include <string>

namespace Engine {

/// Opens the bundles that the game starts with and, for a developers' tool, the tool's own bundle. Throws
/// when a bundle can't be opened.
void OpenContent(const std::string& toolsBundle = {});

/// Throws when an open bundle doesn't have the hash that the packer listed. As hashing takes a moment, each
/// bundle is only checked once after a change.
void CheckOpenContent();

/// Loads all text files of the packed bundles in `folder` as the game would, and prints all mistakes. Returns
/// false if there are any. Checks only `toolsBundle` if it is given, otherwise all but the bundles of tools.
bool CheckContent(const std::string& folder, const std::string& toolsBundle);

}  // namespace Engine
