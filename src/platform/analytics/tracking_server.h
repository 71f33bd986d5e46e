// The embedded analytics service. It runs inside the game, and receives records as HTTP requests.
#pragma once
#include <deque>

#include "engine/describe/json.h"
#include "platform/embedded_server.h"
#include "platform/service_log.h"

namespace Platform {

namespace Addresses {
/// Returns the address of the analytics service. The setting "analytics_address" comes first, then
/// `configured`. If both are empty, starts the embedded server.
std::string Analytics(std::string_view configured = {});
}  // namespace Addresses

/// Answers POST /ORGANISATION/1/track, and writes a line for each record to analytics_records.txt.
/// Faults::Of(Service::Analytics) can make requests fail.
class TrackingServer {
 public:
  static constexpr std::string_view address = "http://analytics.invalid";
  static TrackingServer& Instance();

  TrackingServer();
  /// The accepted bundles, oldest first, as JSON without their API key. Only the newest ones are kept.
  const std::deque<std::string>& Bundles() const { return bundles; }

 private:
  Engine::HttpReply Track(const Engine::HttpCall& call);

  std::deque<std::string> bundles;
  ServiceLog serviceLog{"analytics_records.txt"};
  EmbeddedServer server;
};

}  // namespace Platform
