// One analytics record.
#pragma once
#include <optional>
#include <string>

#include "engine/describe/description.h"

namespace com::kvib::qiv::action::vo::impl {

/// Describe lists the fields that the queue file stores. ToJson returns what is posted.
struct DataCortexEventVO {
  static void Describe(Engine::Description<DataCortexEventVO>& d);

  std::string appVersion{};
  /// Assigned by the sender, and different for each record.
  std::string event_index{};
  /// "event", "economy", "experiment", "dau" or "install".
  std::string eventType = "event";
  std::string eventTime{}, onlineStatus{};
  /// What happened, from the broadest class to the narrowest.
  std::string kingdom{}, phylum{}, className{}, order{}, family{}, genus{}, species{};
  std::optional<float> float1{}, float2{}, float3{}, float4{};
  // Fields of economy records.
  int spendAmount = 0;
  std::string spendCurrency{}, spendType{};
  // Fields of experiment records.
  std::string experimentName{}, experimentVariant{};
  /// The player's id. Empty for the player who is logged in when the record is posted.
  std::string userTag{}, sessionId{};

  /// Sets `eventTime` and `onlineStatus` to the current values.
  void StampTime();
  const std::string& GetAppVersion() const { return appVersion; }
  void SetAppVersion(std::string_view version) { appVersion = version; }
  /// Whether a field is missing that the analytics service requires for this `eventType`.
  bool IsMalformed() const;
  /// Leaves out empty fields.
  Engine::Json ToJson(bool addTime = true) const;
  /// One line for the log.
  std::string ToString() const;
};

}  // namespace com::kvib::qiv::action::vo::impl
