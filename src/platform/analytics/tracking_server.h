// The embedded analytics service: takes bundles of records over HTTP within the process.
#pragma once
#include <deque>

#include "engine/describe/json.h"
#include "platform/embedded_server.h"
#include "platform/service_log.h"

namespace Platform {

namespace Addresses {
/// The address of the analytics service: the setting "analytics_address", else `configured`, else the
/// embedded server's, which is then started.
std::string Analytics(std::string_view configured = {});
}  // namespace Addresses

/// Answers POST /ORGANISATION/1/track, and writes a line for each record to analytics_records.txt. The Faults
/// of Service::Analytics apply.
class TrackingServer {
 public:
  static constexpr std::string_view address = "http://analytics.invalid";
  static TrackingServer& Instance();

  TrackingServer();
  /// The latest bundles that were accepted, oldest first, as JSON without their API key.
  const std::deque<std::string>& Bundles() const { return bundles; }

 private:
  Engine::HttpReply Track(const Engine::HttpCall& call);

  std::deque<std::string> bundles;
  ServiceLog serviceLog{"analytics_records.txt"};
  EmbeddedServer server;
};

}  // namespace Platform
