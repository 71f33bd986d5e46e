// Calls the backend in the name of a friend who is only a character of the game.
#pragma once
#include <string>

namespace Platform {

/// Logs in to the account that is linked to the social id, and runs a backend function there. Creates the
/// account if it is missing. Returns before the answers arrive, and reports no failures.
void RunAsFriend(const std::string& socialId, const std::string& function, const std::string& parametersJson);

}  // namespace Platform
