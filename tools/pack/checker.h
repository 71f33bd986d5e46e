// Checkers: the programs that will read the new bundles check them.
#pragma once
#include <string>
#include <vector>

namespace Pack {

/// Runs "PROGRAM --check FOLDER"; the program prints what is wrong and ends with 0 when nothing is. It isn't
/// asked again about the same bundles: `work` is where it is remembered.
bool FindsSound(const std::string& program, const std::string& folder,
                const std::vector<std::string>& bundles, const std::string& work);

}  // namespace Pack
