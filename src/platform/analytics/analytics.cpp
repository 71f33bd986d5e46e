/*
 * Stands in for an analytics service by writing each call as a line of text to a log. Only Start
 * and Stop change the `started` flag, and Record works without it.
 */
#include "platform/analytics/analytics.h"

#include "platform/service_log.h"

namespace Platform {

namespace {
class AnalyticsFile : public IAnalytics {
 public:
  bool HasStarted() const override { return started; }
  void Start(const Configuration& configuration, const std::string& playerId) override {
    started = true;
    serviceLog.Write((configuration.live ? "starts live for player " : "starts for player ") + playerId);
  }
  void Record(const Event& event) override {
    std::string entry = "event " + event.name;
    // Keeps the order of the parameters and any duplicate keys: "event win, level=3, stars=2".
    for (const auto& [key, value] : event.parameters) entry += ", " + key + '=' + value;
    serviceLog.Write(entry);
  }
  void Stop() override {
    // A Stop without a Start, or a second one, writes nothing.
    if (started) serviceLog.Write("stops");
    started = false;
  }

 private:
  ServiceLog serviceLog{"analytics.txt"};
  bool started = false;
};
}  // namespace

std::unique_ptr<IAnalytics> IAnalytics::Embedded() { return std::make_unique<AnalyticsFile>(); }

}  // namespace Platform
