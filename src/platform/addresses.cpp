/*
 * Decides for each service whether the game talks to a configured server or to one embedded in the
 * process. The public functions read their setting at each call, and the first call that finds
 * none starts the embedded server. UseServer writes the same settings, so it affects later calls,
 * but not addresses that callers have already fetched.
 */
#include "platform/addresses.h"

#include <stdexcept>

#include "engine/base/state.h"
#include "engine/system/files.h"
#include "platform/backend/embedded_backend.h"
#include "platform/embedded_server.h"
#include "platform/level_server/embedded_level_server.h"
#include "platform/service_settings.h"

namespace Platform::Addresses {

namespace {

// Domains that don't exist. The embedded servers answer requests to them within the process.
constexpr const char* embeddedBackendAddress = "http://backend.invalid";
constexpr const char* embeddedLevelServerAddress = "http://levels.invalid";

// The order of the members matters: the server's callback uses the backend, which must be created
// before the server and destroyed after it. The callback holds `this`, so the object must stay at
// its place in memory.
struct RunningBackend {
  EmbeddedBackend backend{EmbeddedBackend::Options::For(Engine::Files::SharedFolder())};
  EmbeddedServer server{Service::Backend, std::string(embeddedBackendAddress) + '/',
                        [this](const Engine::HttpCall& call) { return backend.Answer(call); }};
};

// Answers for levels and for tuning, since both functions below look up this type. If both
// settings are missing, they share one server. The members need the same order as in
// RunningBackend.
struct RunningLevelServer {
  EmbeddedLevelServer levels{EmbeddedLevelServer::Options::For(Engine::Files::SharedFolder())};
  EmbeddedServer server{Service::LevelServer, std::string(embeddedLevelServerAddress) + '/',
                        [this](const Engine::HttpCall& call) { return levels.Answer(call); }};
};

/// Returns the address from the setting. If there is none, starts the embedded server.
template <class RunningServer>
std::string FindOrStartServer(std::string_view setting, const char* embeddedAddress) {
  // Removes all slashes from the end, because callers append paths that begin with one. A setting
  // of nothing but slashes therefore counts as missing.
  std::string address = ServiceSettings::Text(setting);
  while (address.ends_with('/')) address.pop_back();
  if (!address.empty()) return address;
  Engine::State::Get<RunningServer>();  // the first call creates the server, which then keeps running
  return embeddedAddress;
}

}  // namespace

std::string Backend() { return FindOrStartServer<RunningBackend>("backend_address", embeddedBackendAddress); }

std::string LevelServer() {
  return FindOrStartServer<RunningLevelServer>("level_server_address", embeddedLevelServerAddress);
}

std::string Tuning() {
  return FindOrStartServer<RunningLevelServer>("tuning_address", embeddedLevelServerAddress);
}

// Checks the address before the first Set, so a refused one leaves all three settings as they
// were. The check is case-sensitive and also refuses an empty text, so this function can't switch
// back to the embedded servers.
void UseServer(const std::string& address) {
  if (!address.starts_with("http://") && !address.starts_with("https://"))
    throw std::invalid_argument("expected an address that begins with http:// or https://, got \"" + address +
                                '"');
  for (const char* setting : {"backend_address", "level_server_address", "tuning_address"})
    ServiceSettings::Set(setting, address);
}

}  // namespace Platform::Addresses
