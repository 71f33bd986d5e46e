/*
 * Checks a posted bundle in full, then logs its events one by one and keeps the rest in memory
 * without the API key. Addresses::Analytics creates the server through Instance, but only if
 * neither the setting nor the argument gives an address. The EmbeddedServer hands its calls to
 * Track, which answers 404, 400 or 200.
 */
#include "platform/analytics/tracking_server.h"

#include <algorithm>
#include <nlohmann/json.hpp>

#include "engine/base/state.h"
#include "platform/service_settings.h"

namespace Platform {

namespace {
constexpr std::size_t maxBundles = 100;

// For a value that isn't an object, find returns end. So a body that is an array or failed to
// parse leads to a 400, not an exception.
bool HasText(const Engine::Json& object, const char* key) {
  const auto found = object.find(key);
  return found != object.end() && found->is_string() && !found->get_ref<const std::string&>().empty();
}

/// `bundle` is the body of a request: facts about the device, and a list of events.
bool IsWellFormed(const Engine::Json& bundle) {
  for (const char* key : {"api_key", "app_ver", "device_tag", "device_type", "os", "os_ver"})
    if (!HasText(bundle, key)) return false;
  const auto events = bundle.find("events");
  // An empty list passes, as all_of is true for it.
  return events != bundle.end() && events->is_array() &&
         std::all_of(events->begin(), events->end(), [](const Engine::Json& event) {
           return HasText(event, "type") && HasText(event, "event_datetime");
         });
}
}  // namespace

std::string Addresses::Analytics(std::string_view configured) {
  std::string address = ServiceSettings::Text("analytics_address", configured);
  if (!address.empty()) return address;
  return std::string(TrackingServer::Instance().address);  // the first call starts the server
}

TrackingServer& TrackingServer::Instance() { return Engine::State::Get<TrackingServer>(); }

// The header declares `server` last, so the bundles and the log that Track uses are built before
// it.
TrackingServer::TrackingServer()
    : server(
          Service::Analytics, std::string(address) + '/',
          [this](const Engine::HttpCall& call) { return Track(call); }, EmbeddedServer::Thread::Main) {}

/// Stores the events of a request.
Engine::HttpReply TrackingServer::Track(const Engine::HttpCall& call) {
  if (!call.body || call.address.find("/1/track?") == std::string::npos)
    return Engine::HttpReply::WithStatus(404);
  Engine::Json bundle = Engine::Json::parse(*call.body, nullptr, /*allow_exceptions=*/false);
  // One bad event rejects the whole bundle, before anything is logged.
  if (!IsWellFormed(bundle)) return Engine::HttpReply::WithStatus(400);

  for (const Engine::Json& event : bundle["events"]) serviceLog.Write(event.dump());
  bundle.erase("api_key");  // secret
  bundles.push_back(bundle.dump());
  // The 101st bundle pushes out the first.
  if (bundles.size() > maxBundles) bundles.pop_front();
  return Engine::HttpReply::WithStatus(200);
}

}  // namespace Platform
