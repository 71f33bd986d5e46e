/*
 * Writes attribution calls to a log instead of sending them. It keeps no state between calls, so
 * Track works before Start, and the offline setting only changes the text of the start entry.
 */
#include "platform/analytics/attribution.h"

#include "engine/base/log.h"
#include "engine/describe/description.h"
#include "platform/service_log.h"

namespace Platform {

namespace {
class AttributionFile : public IAttribution {
 public:
  void Start(const Configuration& configuration) override {
    std::string entry = configuration.production ? "starts for players" : "starts in the sandbox";
    if (configuration.offline) entry += ", offline";
    serviceLog.Write(entry);
    if (configuration.toOurLog) Engine::Log::Info("attribution " + entry);
  }
  void Track(const Event& event) override {
    // An event without a token is dropped with an error and doesn't reach the file.
    if (event.token.empty()) return Engine::Log::Error("an attribution event needs a token");
    std::string entry = "event " + event.token;
    // An event with revenue reads "event abc, revenue 1.5 EUR".
    if (event.revenue)
      entry += ", revenue " + Engine::ToJsonText(event.revenue->amount) + ' ' + event.revenue->currency;
    serviceLog.Write(entry);
  }

 private:
  ServiceLog serviceLog{"attribution.txt"};
};
}  // namespace

std::unique_ptr<IAttribution> IAttribution::Embedded() { return std::make_unique<AttributionFile>(); }

}  // namespace Platform
