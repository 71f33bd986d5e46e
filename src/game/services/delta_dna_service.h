// Starts the analytics client when it is known who plays.
#pragma once
#include "game/core/singleton.h"
#include "platform/analytics/analytics.h"

namespace com::kvib::lib::deltadna {

class DeltaDNAService : public Vexo::Singleton<DeltaDNAService> {
 public:
  /// Only the first call counts. A player whom the backend knows from an earlier run starts the client at
  /// once.
  void Initialize(const Platform::IAnalytics::Configuration& clientConfiguration);
  /// The backend has told who the player is.
  void PlayerIsKnown(const std::string& playerId);
  void Destroy();

 private:
  bool initialized = false;
  Platform::IAnalytics::Configuration configuration;
};

}  // namespace com::kvib::lib::deltadna
