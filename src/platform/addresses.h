// Where the game's servers are.
#pragma once
#include <string>

namespace Platform::Addresses {

// Each address comes from a setting (service_settings.h). Without it, the function starts an embedded server
// and returns its address, which works only within this process. No address ends with a slash.

/// From the setting "backend_address". Requests go to "/Client/<Operation>".
std::string Backend();
/// From the setting "level_server_address". Requests go to "/qiv/levels/…".
std::string LevelServer();
/// From the setting "tuning_address". The file is "/tuning.json".
std::string Tuning();

/// Uses one server for all three, such as the one that ./dev backend starts. Throws unless the address is
/// http or https.
void UseServer(const std::string& address);

}  // namespace Platform::Addresses
