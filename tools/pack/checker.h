// Checks new bundles with a program that will read them, such as the game.
#pragma once
#include <string>
#include <vector>

namespace Pack {

/// Runs "PROGRAM --check FOLDER". The program prints all mistakes, and exits with 0 if there are none. Skips
/// the check if program and bundles are the same as at the last success, which is noted in the folder `work`.
bool PassesCheck(const std::string& program, const std::string& folder,
                 const std::vector<std::string>& bundles, const std::string& work);

}  // namespace Pack
