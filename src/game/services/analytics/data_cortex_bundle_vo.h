// Analytics records on their way, with the facts about game and device that hold for all of them.
#pragma once
#include <vector>

#include "engine/system/http.h"
#include "game/services/analytics/data_cortex_event_vo.h"
#include "game/util/date_time.h"

namespace QIV::Backend {
class UserData;
}

namespace com::kvib::qiv::action {
class DataCortexSendAction;
}

namespace com::kvib::qiv::action::vo::impl {

struct DataCortexBundleVO {
  using Action = DataCortexSendAction;
  static constexpr std::size_t DC_BUNDLE_EVENT_LIMIT = 5;
  static void Describe(Engine::Description<DataCortexBundleVO>& d);
  /// Without records.
  static DataCortexBundleVO For(const QIV::Backend::UserData& user);

  bool ContainsEvents() const { return !events.empty(); }
  bool IsEventLimitReached() const { return events.size() >= DC_BUNDLE_EVENT_LIMIT; }
  bool IsSameSession(std::string_view id) const { return !sessionId.empty() && sessionId == id; }
  /// The bundle takes the version of the first one, and its player, if that is another one.
  void AddEvents(const std::vector<DataCortexEventVO>& records);
  /// Fills system, model and player where they are empty: from the record, else with "default".
  void LastChanceToSetMissingData(const QIV::Backend::UserData* user);
  /// Logs them, and gives them back.
  std::vector<DataCortexEventVO> RemoveMalformedEvents();

  /// As it is posted. None, which is reported, without records or without one of the basic facts.
  std::optional<std::string> ToJson() const;
  /// For logs and reports.
  std::string ToJsonWithoutKey() const;
  /// Posts that JSON to the analytics service.
  static Engine::HttpCall TrackingCall(std::string json);

  std::string apiKey{};  // a secret, so it is not stored with the other fields
  std::string appVersion{}, serverVersion{}, configVersion{}, sessionId{};
  std::vector<DataCortexEventVO> events{};
  std::string userTag{}, facebookTag{}, googleTag{}, deviceTag{}, deviceType{}, os{}, osVersion{};
  std::string country{}, geoIpAddess{};
  std::string lastSendAttemptTime{};  // ISO 8601; empty before the first
  int numberOfSendAttempts = 0;
};

}  // namespace com::kvib::qiv::action::vo::impl
