// The client of an analytics service. The game starts it when the player's id is known.
#pragma once
#include <string>
#include <vector>

#include "engine/describe/description.h"
#include "platform/provided.h"

namespace Platform {

class IAnalytics {
 public:
  struct Configuration {
    static void Describe(Engine::Description<Configuration>& d) {
      d.Fields<&Configuration::developmentKey, &Configuration::liveKey, &Configuration::collectAddress>();
    }
    std::string developmentKey, liveKey;
    std::string collectAddress;
    bool live = false;        // uses liveKey
    bool onlyErrors = false;  // limits what the service's client logs
  };
  struct Event {
    std::string name{};
    std::vector<std::pair<std::string, std::string>> parameters{};
  };
  virtual ~IAnalytics() = default;
  virtual bool HasStarted() const = 0;
  /// `playerId` is the player's id on the backend.
  virtual void Start(const Configuration& configuration, const std::string& playerId) = 0;
  virtual void Record(const Event& event) = 0;
  virtual void Stop() = 0;

  /// Writes the events to analytics.txt.
  static std::unique_ptr<IAnalytics> Embedded();
};

}  // namespace Platform
