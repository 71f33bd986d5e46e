// Attribution: which advertisement a player came from.
#pragma once
#include <optional>
#include <string>

#include "platform/provided.h"

namespace Platform {

class IAttribution {
 public:
  struct Configuration {
    std::string appToken;
    bool production = false;  // false: sends to the service's sandbox
    bool onlyErrors = false;  // limits what the service's client logs
    bool toOurLog = false;
    bool offline = false;  // keeps its events and sends none
  };
  struct Revenue {
    double amount = 0;
    std::string currency;
  };
  struct Event {
    std::string token;
    std::optional<Revenue> revenue;
  };
  virtual ~IAttribution() = default;
  virtual void Start(const Configuration& configuration) = 0;
  /// May be called before Start.
  virtual void Track(const Event& event) = 0;

  /// Writes the events to attribution.txt.
  static std::unique_ptr<IAttribution> Embedded();
};

}  // namespace Platform
