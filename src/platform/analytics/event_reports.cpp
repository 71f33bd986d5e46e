/*
 * Writes game events as single lines of text to a log, where a real crash reporter would receive
 * them. Each method builds its line from its arguments alone, so the calls can come in any order,
 * and a level's end needs no start before it.
 */
#include "platform/analytics/event_reports.h"

#include "engine/describe/description.h"
#include "platform/service_log.h"

namespace Platform {

namespace {
class EventReportFile : public IEventReports {
 public:
  void LogCustom(std::string_view name, const std::vector<Attribute>& attributes) override {
    std::string entry(name);
    for (const auto& [key, value] : attributes) entry += ", " + key + '=' + value;
    serviceLog.Write(entry);
  }
  void LogLevelStart(std::string_view level) override {
    serviceLog.Write("level start " + std::string(level));
  }
  // Leaves out what is unknown: with a score of 12.5 and no result, the line is "level end 7,
  // score 12.5".
  void LogLevelEnd(std::string_view level, std::optional<double> score, std::optional<bool> won) override {
    std::string entry = "level end " + std::string(level);
    if (score) entry += ", score " + Engine::ToJsonText(*score);
    // The first test asks whether the result is known, the second reads it, so a lost level isn't
    // mistaken for an unknown result.
    if (won) entry += *won ? ", won" : ", lost";
    serviceLog.Write(entry);
  }
  void LogShare(std::string_view method, std::string_view contentType) override {
    serviceLog.Write("share " + std::string(contentType) + " by " + std::string(method));
  }

 private:
  ServiceLog serviceLog{"event_reports.txt"};
};
}  // namespace

std::unique_ptr<IEventReports> IEventReports::Embedded() { return std::make_unique<EventReportFile>(); }

}  // namespace Platform
