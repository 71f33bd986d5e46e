// Game events that a crash reporter shows beside its reports.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "platform/provided.h"

namespace Platform {

class IEventReports {
 public:
  struct Attribute {
    std::string key, value;
  };
  virtual ~IEventReports() = default;
  virtual void LogCustom(std::string_view name, const std::vector<Attribute>& attributes) = 0;
  virtual void LogLevelStart(std::string_view level) = 0;
  virtual void LogLevelEnd(std::string_view level, std::optional<double> score, std::optional<bool> won) = 0;
  virtual void LogShare(std::string_view method, std::string_view contentType) = 0;

  /// Writes the events to event_reports.txt.
  static std::unique_ptr<IEventReports> Embedded();
};

}  // namespace Platform
