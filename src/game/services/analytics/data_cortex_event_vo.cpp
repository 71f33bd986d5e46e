/*
 * Checks one analytics record and turns it into JSON for posting or into a line of text for the
 * log. `eventType` steers this: it selects the extra economy or experiment fields, and the fields
 * that IsMalformed requires. ToJson omits unset fields and still writes a malformed record,
 * logging the gaps of an economy one, so callers have to ask IsMalformed themselves.
 */
#include "game/services/analytics/data_cortex_event_vo.h"

#include <nlohmann/json.hpp>

#include "game/backend/backend_helpers.h"
#include "game/util/log_helper.h"

namespace com::kvib::qiv::action::vo::impl {

namespace {
void AddText(Engine::Json& object, const char* key, const std::string& text) {
  if (!text.empty()) object[key] = text;
}

// An unset number must not touch object[key], as that would create the key with a null value. A
// number that is set to 0 is written.
void AddNumber(Engine::Json& object, const char* key, std::optional<float> number) {
  if (number) Engine::WriteJson(*number, object[key]);
}

/// Adds the fields of an economy record, and logs which ones are missing.
void AddSpending(Engine::Json& object, const DataCortexEventVO& record) {
  const auto warn = [](std::string_view header, std::string_view body) {
    lib::util::LogHelper::Log(header, body, Engine::LogKind::Warning);
  };
  AddText(object, "spend_currency", record.spendCurrency);
  if (record.spendCurrency.empty()) warn("malformed event", "no currency in economy event");
  AddText(object, "spend_type", record.spendType);
  if (record.spendType.empty()) warn("malformed event", "no spend type in economy event");

  // An amount of 0 is written, with a warning. An amount of 5 is written if the currency or the
  // type is known, and left out if both are empty.
  if (record.spendAmount == 0)
    warn("economy event with 0 spend", "no spend amount in economy event");
  else if (record.spendCurrency.empty() && record.spendType.empty())
    // Leaves out the amount, as nobody could tell what was spent.
    return warn("malformed event", "spend amount but no currency/type in economy event");
  object["spend_amount"] = record.spendAmount;
}

std::string ToText(std::optional<float> number) { return number ? Engine::ToJsonText(*number) : ""; }
}  // namespace

void DataCortexEventVO::Describe(Engine::Description<DataCortexEventVO>& d) {
  using E = DataCortexEventVO;
  d.Fields<&E::appVersion, &E::event_index, &E::eventType, &E::eventTime, &E::onlineStatus, &E::kingdom,
           &E::phylum, &E::className, &E::order, &E::family, &E::genus, &E::species, &E::float1, &E::float2,
           &E::float3, &E::float4, &E::spendAmount, &E::spendCurrency, &E::spendType, &E::experimentName,
           &E::experimentVariant, &E::userTag, &E::sessionId>();
}

// The status belongs to the moment of the time stamp, so both are replaced together.
void DataCortexEventVO::StampTime() {
  eventTime = Vexo::BackendHelpers::GetIso8601TimeStamp();
  onlineStatus = Vexo::BackendHelpers::GetOnlineStatus();
}

bool DataCortexEventVO::IsMalformed() const {
  if (eventType == "dau" || eventType == "event") return eventTime.empty();
  // A missing `spendType` does not count as malformed; AddSpending just warns of it.
  if (eventType == "economy") return eventTime.empty() || spendCurrency.empty();
  if (eventType == "experiment")
    return eventTime.empty() || experimentName.empty() || experimentVariant.empty();
  // Accepts "install" and unknown types without checking a field.
  return false;
}

// `event_index`, `appVersion`, `userTag` and `sessionId` are not written here; the bundle states
// version, player and session once for its records.
Engine::Json DataCortexEventVO::ToJson(bool addTime) const {
  Engine::Json object{{"type", eventType}};
  if (addTime) AddText(object, "event_datetime", eventTime);
  AddText(object, "online_status", onlineStatus);
  AddText(object, "kingdom", kingdom);
  AddText(object, "phylum", phylum);
  AddText(object, "class", className);
  AddText(object, "order", order);
  AddText(object, "family", family);
  AddText(object, "genus", genus);
  AddText(object, "species", species);
  AddNumber(object, "float1", float1);
  AddNumber(object, "float2", float2);
  AddNumber(object, "float3", float3);
  AddNumber(object, "float4", float4);
  // Logs its warnings on each call, so turning a record into JSON for a report repeats them.
  if (eventType == "economy") AddSpending(object, *this);
  if (eventType == "experiment") {
    AddText(object, "experiment_name", experimentName);
    AddText(object, "variant_name", experimentVariant);
  }
  return object;
}

// Unlike ToJson, shows empty fields too, so a gap is visible in the log.
std::string DataCortexEventVO::ToString() const {
  std::string text = "index: " + event_index + " | event: " + eventType + " | time: " + eventTime +
                     " | online: " + onlineStatus + " | kingdom: " + kingdom + " | phylum: " + phylum +
                     " | class: " + className + " | order: " + order + " | family: " + family +
                     " | genus: " + genus + " | species: " + species + " | f1: " + ToText(float1) +
                     " | f2: " + ToText(float2) + " | f3: " + ToText(float3) + " | f4: " + ToText(float4);
  if (eventType == "experiment") text += " | name: " + experimentName + " | variant: " + experimentVariant;
  if (eventType == "economy")
    text += " | spendAmount: " + std::to_string(spendAmount) + " | spendCurrency: " + spendCurrency +
            " | spendType: " + spendType;
  return text;
}

}  // namespace com::kvib::qiv::action::vo::impl
