// UserService: the daily count of ads, and the reminders to play again.
#include <algorithm>
#include <climits>

#include "engine/system/settings.h"
#include "game/core/service_locator.h"
#include "game/player/user_service/user_service.h"
#include "game/services/ads/ad_service.h"
#include "game/services/notifications/notification_service.h"
#include "game/util/format_term.h"
#include "game/util/script_localization.h"
#include "game/util/time_helper.h"

namespace QIV::Backend {

namespace {
/// Returns the pet that joined the inventory last among those that live on an island.
std::optional<UserData::PetId> LatestPetWithHome() {
  std::optional<UserData::PetId> latest;
  for (const auto& item : InventoryService::Instance().Items()) {
    const auto pet = ItemTypeStringExtension::ToPetId(item.ItemId);
    if (item.IsPet() && UserService::Instance().GetIslandIndexForPet(pet) >= 0) latest = pet;
  }
  return latest;
}
}  // namespace

/// Resets the views first if a new day has begun.
int UserService::GetAdViews(AdId id) {
  RefreshAdViews();
  return GetAdUserDataEntry(id).views;
}

/// Once a day, sets all views to 0.
void UserService::RefreshAdViews() {
  const Vexo::DateTime now = LocalTime(), nextReset = adUserData.NextDataReset();
  const bool isResetDue = nextReset < now;
  const bool isTooFarAhead = nextReset > now + std::chrono::days(1);  // perhaps the clock was wrong
  if (isResetDue || isTooFarAhead) {
    const auto* ads = ServiceLocator::GetAdService();
    constexpr MomentVO midnight;
    const MomentVO timeOfReset = ads && ads->Config() ? ads->Config()->dataResetTime : midnight;
    adUserData.SetNextDataReset(TimeHelper::GetNextDateAfter(timeOfReset, now));
  }
  if (isResetDue)
    for (AdUserDataEntryVO& entry : adUserData.dataEntries) entry.views = 0;
}

/// Returns the seconds until the player may watch this ad again, or -1 if that is allowed now.
int UserService::GetAdCooldown(AdId id, int limitPerDay) {
  if (IsAllowedToWatchAd(id, limitPerDay)) return -1;
  const auto timeLeft =
      std::chrono::duration_cast<std::chrono::seconds>(adUserData.NextDataReset() - LocalTime());
  return static_cast<int>(std::min<std::int64_t>(timeLeft.count(), INT_MAX));
}

/// Adds an entry if the player hasn't watched this ad before.
AdUserDataEntryVO& UserService::GetAdUserDataEntry(AdId id) {
  auto& entries = adUserData.dataEntries;
  const auto found = std::ranges::find(entries, id, &AdUserDataEntryVO::id);
  return found != entries.end() ? *found : entries.emplace_back(AdUserDataEntryVO{.id = id});
}

void UserService::AdWatchFinished(AdId id) {
  ++GetAdUserDataEntry(id).views;
  SaveUserData();
}

/// The first reminder names the pet that was bought last, as long as that has a home. A setting holds this
/// pet, as the inventory may not be loaded yet.
void UserService::ScheduleReturnNotifications() {
  auto pet =
      static_cast<PetId>(Engine::Settings::Int(LatestPurchasedPetPrefsKey, static_cast<int>(fallbackPet)));
  if (const auto& inventory = InventoryService::Instance(); inventory.HasData()) {
    pet = inventory.GetLatestPurchasedPet(pet);
    if (GetIslandIndexForPet(pet) < 0) pet = LatestPetWithHome().value_or(pet);
    Engine::Settings::SetInt(LatestPurchasedPetPrefsKey, static_cast<int>(pet));
  }
  auto* notifications = ServiceLocator::GetNotificationService();
  if (!notifications) return;

  namespace Texts = Loc::ScriptLocalization::Notifications;
  using std::chrono::days;
  const Vexo::DateTime now = LocalTime();
  notifications->ScheduleLocalNotification(
      now + days(3), FormatTerm(Texts::Day3Return(), Data::PetData::PetIdExtension::ToTranslation(pet)));
  notifications->ScheduleLocalNotification(now + days(7), Texts::Day7Return());
  notifications->ScheduleLocalNotification(now + days(14), Texts::Day14Return());
}

}  // namespace QIV::Backend
