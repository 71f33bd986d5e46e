/*
 * Turns game events into calls on the platform's event reporter. Purchases, ads and general events
 * pass through LogCustom as a name with a single key and value, while level and share events have
 * reporter calls of their own. Each of these paths fetches the reporter through Reports(), and a
 * null result drops the event.
 */
#include "game/services/analytics/fabric_helper.h"

#include "game/core/build_info.h"
#include "game/player/records/ad_user_data.h"
#include "platform/analytics/event_reports.h"

namespace Vexo::Utilities::FabricHelper {

namespace {
/// Null outside Store builds.
Platform::IEventReports* Reports() {
  if (QIV::BuildInfo::Environment() != QIV::BuildEnvironment::Store) return nullptr;
  return &Platform::Provided<Platform::IEventReports>::Get();
}

void LogCustom(std::string_view name, std::string_view key, std::string_view value) {
  if (auto* reports = Reports()) reports->LogCustom(name, {{std::string(key), std::string(value)}});
}
}  // namespace

// Items and pets share the key "ItemId", so only the event name tells them apart.
void LogItemPurchase(std::string_view itemId) { LogCustom("Purchase: Items", "ItemId", itemId); }
void LogPetPurchase(std::string_view petId) { LogCustom("Purchase: Pets", "ItemId", petId); }
void LogCustomEvent(std::string_view eventId) { LogCustom("Events", "EventId", eventId); }

void LogAdEvent(QIV::AdId adId) { LogCustom("Ads", "AdId", Engine::NamesOf<QIV::AdId>::Name(adId)); }

void LogLevelStart(std::string_view levelId) {
  if (auto* reports = Reports()) reports->LogLevelStart(levelId);
}

void LogLevelEnd(std::string_view levelId, int finalScore, bool won) {
  if (auto* reports = Reports()) reports->LogLevelEnd(levelId, finalScore, won);
}

void LogShare(std::string_view method, std::string_view contentType) {
  if (auto* reports = Reports()) reports->LogShare(method, contentType);
}

}  // namespace Vexo::Utilities::FabricHelper
