// Where the game's servers are.
#pragma once
#include <string>

namespace Platform::Addresses {

// Each is a setting (service_settings.h). Without it the embedded server is started, and its address within
// the process is the answer. None ends with a slash.

/// "backend_address"; requests go to "/Client/<Operation>".
std::string Backend();
/// "level_server_address"; requests go to "/qiv/levels/…".
std::string LevelServer();
/// "tuning_address"; the file is "/tuning.json".
std::string Tuning();

/// All three at one address, as ./dev backend offers them. Throws unless it is one of http or https.
void UseServer(const std::string& address);

}  // namespace Platform::Addresses
