#include "game/player/economy/doobering_service.h"

#include <algorithm>
#include <climits>

#include "engine/base/random.h"
#include "engine/base/stack.h"
#include "engine/describe/json.h"
#include "game/backend/backend_service.h"
#include "game/backend/queue/action_service.h"
#include "game/core/app.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/core/time/date_utilities.h"
#include "game/core/time/time_provider_service.h"
#include "game/player/economy/reward_service.h"
#include "game/player/records/backend_settings.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/notifications/notification_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"
#include "platform/crash_reports.h"

namespace QIV::Backend {

namespace DateUtilities = Vexo::DateUtilities;

namespace {

DooberingSettings& CurrentDooberingSettings() { return BackendSettings::Instance().dooberingSettings; }

/// Null for an item without a daily counter.
int* TodaysCounter(ItemType item) {
  UserService& user = UserService::Instance();
  user.RefreshDayCounters();
  return item == ItemType::Coins ? &user.TodaysCoins : item == ItemType::XP ? &user.TodaysXP : nullptr;
}

/// Whether taps can still bring this item today. Taps bring only coins and XP, so other items return false.
bool IsBelowDailyLimit(const DooberingTapDetails& tap) {
  const int* today = TodaysCounter(tap.item);
  return today && *today < tap.dailyLimit;
}

}  // namespace

void DooberingService::Initialize() {
  Vexo::App::OnApplicationPauseEvent().RegisterListener(
      Engine::Listen<&DooberingService::OnApplicationPause>(this));
}

void DooberingService::SetValues(const PlayFab::GetPlayerCombinedInfoResultPayload& info) {
  const std::string* json = info.FindTitleData(BackendSettings::PlayFabDooberingTitleDataKey);
  if (!json) return;
  try {
    DooberingSettings settings;
    Engine::FromJsonText(settings, *json);
    CurrentDooberingSettings() = std::move(settings);
  } catch (const std::exception& fault) {
    Platform::ReportCrash("Doobering settings JSON exception", fault.what(), Engine::StackOfThrow());
  }
}

std::int64_t DooberingService::NextFeedingTimestamp() {
  return DateUtilities::ConvertToUnixTimestamp(TimeHelper::GetNextDateAfter(
      CurrentDooberingSettings().feedingMoment, TimeProviderService::Instance().DeviceTimeNow()));
}

void DooberingService::TapPet(const Emitter& emitter) {
  for (const DooberingTapDetails& tap : CurrentDooberingSettings().tapChances) {
    if (tap.chance <= 0 || !IsBelowDailyLimit(tap) || Engine::Random::Rules().Float() > tap.chance) continue;
    // Save the daily counters. Otherwise a crash would let the player exceed the daily limit.
    if (Grant(tap.item, tap.minQuantity, tap.maxQuantity, emitter))
      UserService::Instance().SaveUserData({.deferred = true});
  }
}

void DooberingService::FeedPet(const Emitter& emitter) {
  UserService& user = UserService::Instance();
  user.dooberingData.lastGranted = DateUtilities::GetCurrentLocalTimestamp();
  user.dooberingData.nextGrant = NextFeedingTimestamp();

  // Write the grant and the next feeding time to the queue file together, as the game can be killed between
  // two writes.
  const ActionService::Batch wholeFeeding;
  latestGrants.clear();
  const auto* backend = ServiceLocator::GetBackendService();
  if (backend && backend->IsOnlineAndLoggedIn()) {
    const auto& chances = CurrentDooberingSettings().feedingChances;
    DooberingFeedDetails feed;
    if (user.TutorialProgress().IsPetFeedingTapInProgress())
      feed = {.item = ItemType::AimLineExtension, .minQuantity = 1, .maxQuantity = 1};
    else if (!chances.empty())
      feed =
          chances[static_cast<std::size_t>(Engine::Random::Rules().Int(0, static_cast<int>(chances.size())))];
    if (const auto granted = Grant(feed.item, feed.minQuantity, feed.maxQuantity, emitter))
      latestGrants.push_back(*granted);
  }
  user.SaveUserData();
  OnPetFed.CallListeners();
}

void DooberingService::CheckPetFeeding() {
  if (DateUtilities::GetCurrentLocalTimestamp() >= UserService::Instance().dooberingData.nextGrant)
    OnFeedingDue.CallListeners();
}

bool DooberingService::ReachedDailyTapLimits() const {
  return std::ranges::none_of(CurrentDooberingSettings().tapChances, IsBelowDailyLimit);
}

std::optional<Reward> DooberingService::Grant(ItemType item, int minQuantity, int maxQuantity,
                                              const Emitter& emitter) {
  const int end = std::min(maxQuantity, INT_MAX - 1) + 1;
  const Reward reward{item, minQuantity < end ? Engine::Random::Rules().Int(minQuantity, end) : minQuantity};
  if (reward.amount < 1) return {};

  const RewardStatusEnum status = RewardService::GrantReward(reward);
  if (auto* ui = ServiceLocator::GetUIService(); ui && status == RewardStatusEnum::InventoryLimitReached)
    ui->GetUIContainer<ConfirmUI>().ShowItemLimitReached(item, {}, {}, /*confirmOnly*/ true);
  if (status != RewardStatusEnum::RewardGranted) return {};

  DataCortexTrackingService::Instance().SendDooberGrantEconomyEvent(Engine::NamesOf<ItemType>::Name(item),
                                                                    reward.amount);
  if (int* today = TodaysCounter(item)) *today += reward.amount;
  Vexo::Audio::PlaySound(Audio::AudioActionNames::PlayDooberingXPSound);
  if (emitter) emitter(item, reward.amount);
  OnGranted.CallListeners(reward);
  return reward;
}

void DooberingService::OnApplicationPause(bool pause) {
  if (pause) ScheduleFeedPetsNotification();
}

void DooberingService::ScheduleFeedPetsNotification() {
  auto* notifications = ServiceLocator::GetNotificationService();
  const std::int64_t nextGrant = UserService::Instance().dooberingData.nextGrant;
  if (!notifications || !ServiceLocator::GetGameService() ||
      nextGrant <= DateUtilities::GetCurrentLocalTimestamp())
    return;
  notifications->ScheduleLocalNotification(DateUtilities::ConvertFromUnixTimestamp(nextGrant),
                                           Loc::ScriptLocalization::Notifications::PetFeeding());
}

}  // namespace QIV::Backend
