// One analytics record.
#pragma once
#include <optional>
#include <string>

#include "engine/describe/description.h"

namespace com::kvib::qiv::action::vo::impl {

/// Its described fields are how it is stored in the sender's queue; ToJson is how it is posted.
struct DataCortexEventVO {
  static void Describe(Engine::Description<DataCortexEventVO>& d);

  std::string appVersion{};
  /// Given by the sender; no two of its records have the same.
  std::string event_index{};
  /// "event", "economy", "experiment", "dau" or "install".
  std::string eventType = "event";
  std::string eventTime{}, onlineStatus{};
  /// What happened, from the broadest class to the narrowest.
  std::string kingdom{}, phylum{}, className{}, order{}, family{}, genus{}, species{};
  std::optional<float> float1{}, float2{}, float3{}, float4{};
  // Of economy records:
  int spendAmount = 0;
  std::string spendCurrency{}, spendType{};
  // Of experiment records:
  std::string experimentName{}, experimentVariant{};
  /// Of the player whom it is about, also when another account is logged in before it is posted. Empty: of
  /// the player who is logged in then.
  std::string userTag{}, sessionId{};

  /// Sets the time and the online status to those of now.
  void StampTime();
  const std::string& GetAppVersion() const { return appVersion; }
  void SetAppVersion(std::string_view version) { appVersion = version; }
  /// It lacks something that the analytics service demands of its type.
  bool IsMalformed() const;
  /// What is empty is left out.
  Engine::Json ToJson(bool addTime = true) const;
  /// One line for the log.
  std::string ToString() const;
};

}  // namespace com::kvib::qiv::action::vo::impl
