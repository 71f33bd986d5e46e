// Starts the analytics client when the player's id is known.
#pragma once
#include "game/core/singleton.h"
#include "platform/analytics/analytics.h"

namespace com::kvib::lib::deltadna {

namespace DeltaDNATrackingConstants {
constexpr const char* EVENT_GAME_STARTED = "gameStarted";
}

class DeltaDNAService : public Vexo::Singleton<DeltaDNAService> {
 public:
  /// Only the first call counts. Starts the client immediately if the player's id is stored from an earlier
  /// run, else when the backend has provided it.
  void Initialize(const Platform::IAnalytics::Configuration& clientConfiguration);
  /// Before the client has started, this logs an error and drops the event.
  void RecordEvent(const Platform::IAnalytics::Event& event);
  void Destroy();

 private:
  void StartClient(const std::string& playerId);

  bool initialized = false;
  Platform::IAnalytics::Configuration configuration;
};

}  // namespace com::kvib::lib::deltadna

namespace QIV {
using com::kvib::lib::deltadna::DeltaDNAService;
}
