// Where the game's servers are.
#pragma once
#include <string>

namespace Platform::Addresses {

// Each address comes from a setting (service_settings.h). If the setting is missing, the function starts an
// embedded server, which only this process can reach, and returns its address. No address ends with a slash.

/// The address from the setting "backend_address". Requests go to "/Client/<Operation>".
std::string Backend();
/// The address from the setting "level_server_address". Requests go to "/qiv/levels/…".
std::string LevelServer();
/// The address from the setting "tuning_address". Requests go to "/tuning.json".
std::string Tuning();

/// Sets all three addresses to one server, such as the one that ./dev backend starts. Throws unless the
/// address is http or https.
void UseServer(const std::string& address);

}  // namespace Platform::Addresses
