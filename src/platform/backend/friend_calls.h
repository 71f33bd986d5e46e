// Acts on the backend for the game's characters, who are friends in the embedded social network.
#pragma once
#include <string>

namespace Platform {

/// Runs a backend function as the account that is linked to the social id, and makes the account if there is
/// none. Sends two ordinary requests, which end some frames later. When one fails, nothing happens.
void RunAsFriend(const std::string& socialId, const std::string& function, const std::string& parametersJson);

}  // namespace Platform
