// Lets the programs that will read the new bundles check them.
#pragma once
#include <string>
#include <vector>

namespace Pack {

/// Runs "PROGRAM --check FOLDER", which prints what is wrong and ends with 0 when nothing is. Skips this if
/// program and bundles are the same as at the last success, which is noted in the folder `work`.
bool PassesCheck(const std::string& program, const std::string& folder,
                 const std::vector<std::string>& bundles, const std::string& work);

}  // namespace Pack
