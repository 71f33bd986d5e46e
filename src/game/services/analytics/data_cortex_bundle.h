// The older form of analytics records, grouped by session. Nothing makes, stores or sends them any more.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "game/backend/backend_helpers.h"

namespace QIV::Backend {

struct DataCortexEvent {
  // Lets the unique_ptrs in DataCortexSessions delete derived records through this base.
  virtual ~DataCortexEvent() = default;

  std::string kingdom, phylum, className, order, family, genus, species;
  std::optional<float> float1, float2, float3, float4;
  std::string eventType;
  // This default and the next are evaluated when the record is constructed, so they describe that
  // moment and not the time of sending.
  std::string eventTime = Vexo::BackendHelpers::GetIso8601TimeStamp();
  std::string onlineStatus{Vexo::BackendHelpers::GetOnlineStatus()};
};

struct DataCortexEconomyEvent : DataCortexEvent {
  // Set in the body because a constructor can't name a member of its base class in its initializer
  // list.
  DataCortexEconomyEvent() { eventType = "economy"; }

  int spendAmount = 0;
  std::string spendCurrency, spendType;
};

struct DataCortexSessions {
  std::string sessionId;
  // Pointers keep the extra fields of derived records. They also make sessions and bundles movable
  // but not copyable.
  std::vector<std::unique_ptr<DataCortexEvent>> events;
};

struct DataCortexBundle {
  std::string apiKey, appVersion, serverVersion, configVersion;
  std::string userTag, facebookTag, twitterTag, googleTag, gameCenterTag, deviceTag;
  std::string deviceType, os, osVersion, browser, browserVersion, country, geoIpAddess;
  std::vector<DataCortexSessions> sessionEvents;
  std::string sessionId;
};

}  // namespace QIV::Backend
