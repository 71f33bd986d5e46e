// Analytics records to be posted together, with the facts about game and device that they share.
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
  /// Creates a bundle without records.
  static DataCortexBundleVO CreateFor(const QIV::Backend::UserData& user);

  bool ContainsEvents() const { return !events.empty(); }
  bool IsEventLimitReached() const { return events.size() >= DC_BUNDLE_EVENT_LIMIT; }
  bool IsSameSession(std::string_view id) const { return !sessionId.empty() && sessionId == id; }
  /// Adds records that all have the same app version and player. Copies both from the first record into the
  /// bundle.
  void AddEvents(const std::vector<DataCortexEventVO>& newEvents);
  /// Fills empty fields about the device and the player from the player's record, or else with "default".
  void LastChanceToSetMissingData(const QIV::Backend::UserData* user);
  /// Logs and returns the removed records.
  std::vector<DataCortexEventVO> RemoveMalformedEvents();

  /// Returns the JSON to post. If there are no records or a required field is empty, reports the mistake and
  /// returns nullopt.
  std::optional<std::string> ToJson() const;
  /// For logs and reports.
  std::string ToJsonWithoutKey() const;
  /// The call that posts this JSON to the analytics service.
  static Engine::HttpCall MakeTrackingCall(std::string json);

  std::string apiKey{};  // a secret, so it is not stored with the other fields
  std::string appVersion{}, serverVersion{}, configVersion{}, sessionId{};
  std::vector<DataCortexEventVO> events{};
  std::string userTag{}, facebookTag{}, googleTag{}, deviceTag{}, deviceType{}, os{}, osVersion{};
  std::string country{}, geoIpAddess{};
  std::string lastSendAttemptTime{};  // ISO 8601; empty before the first attempt
  int numberOfSendAttempts = 0;
};

}  // namespace com::kvib::qiv::action::vo::impl
