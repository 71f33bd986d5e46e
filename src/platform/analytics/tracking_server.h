// The embedded analytics service: takes bundles of records over HTTP within the process.
#pragma once
#include <deque>

#include "engine/describe/json.h"
#include "platform/embedded_server.h"
#include "platform/service_log.h"

namespace Platform {

namespace Addresses {
/// The setting "analytics_address", else `configured`, else that of the embedded server, which is started
/// then.
std::string Analytics(std::string_view configured = {});
}  // namespace Addresses

/// Answers POST /ORGANISATION/1/track, with the Faults of Service::Analytics, and writes a line for each
/// record to analytics_records.txt.
class TrackingServer {
 public:
  static constexpr std::string_view address = "http://analytics.invalid";
  static TrackingServer& Instance();

  TrackingServer();
  /// The JSON of the newest bundles that it has accepted, without their key, oldest first.
  const std::deque<std::string>& Bundles() const { return bundles; }

 private:
  Engine::HttpReply Track(const Engine::HttpCall& call);

  std::deque<std::string> bundles;
  ServiceLog serviceLog{"analytics_records.txt"};
  EmbeddedServer server;
};

}  // namespace Platform
