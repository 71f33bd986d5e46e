// How the game's own characters, who are friends in the embedded social service, act on the backend.
#pragma once
#include <string>

namespace Platform {

/// Runs a function of the backend as the account that is linked to the social id, which is made when there is
/// none. These are two ordinary requests: they end some frames later, and when one fails nothing happens.
void RunAsFriend(const std::string& socialId, const std::string& function, const std::string& parametersJson);

}  // namespace Platform
