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

/// How many coins or XP the pets have brought today. Null for all other items, as they aren't counted.
int* TodaysCounter(ItemType item) {
  UserService& user = UserService::Instance();
  user.RefreshDayCounters();
  if (item == ItemType::Coins) return &user.TodaysCoins;
  if (item == ItemType::XP) return &user.TodaysXP;
  return nullptr;
}

/// Whether taps can still bring this item today. Taps bring only coins and XP, so other items return false.
bool IsBelowDailyLimit(const DooberingTapDetails& tapReward) {
  const int* amountToday = TodaysCounter(tapReward.item);
  return amountToday && *amountToday < tapReward.dailyLimit;
}

/// Picks one of the rewards for a feeding at random. In the tutorial, it is always a longer aim line.
DooberingFeedDetails PickFeedingReward() {
  if (UserService::Instance().TutorialProgress().IsPetFeedingTapInProgress())
    return {.item = ItemType::AimLineExtension, .minQuantity = 1, .maxQuantity = 1};
  const std::vector<DooberingFeedDetails>& rewards = CurrentDooberingSettings().feedingChances;
  if (rewards.empty()) return {};
  // Int excludes its upper limit.
  const int picked = Engine::Random::Gameplay().Int(0, static_cast<int>(rewards.size()));
  return rewards[static_cast<std::size_t>(picked)];
}

/// Returns a number from `minimum` to `maximum`, both included.
int RandomQuantity(int minimum, int maximum) {
  const int end = std::min(maximum, INT_MAX - 1) + 1;
  return minimum < end ? Engine::Random::Gameplay().Int(minimum, end) : minimum;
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

/// Each reward has its own chance, so one tap can bring several.
void DooberingService::TapPet(const ShowReward& showReward) {
  for (const DooberingTapDetails& reward : CurrentDooberingSettings().tapChances) {
    if (reward.chance <= 0 || !IsBelowDailyLimit(reward)) continue;
    if (Engine::Random::Gameplay().Float() > reward.chance) continue;
    // Save the daily counters. Otherwise a crash would let the player exceed the daily limit.
    if (GrantRandomQuantity(reward.item, reward.minQuantity, reward.maxQuantity, showReward))
      UserService::Instance().SaveUserData({.deferred = true});
  }
}

/// A fed pet gives the player a small gift, which we call a doober. Offline, the pet gives nothing.
void DooberingService::FeedPet(const ShowReward& showReward) {
  UserService& user = UserService::Instance();
  user.dooberingData.lastGranted = DateUtilities::GetCurrentLocalTimestamp();
  user.dooberingData.nextGrant = NextFeedingTimestamp();

  // Write the grant and the next feeding time to the queue file together, as the game can be killed between
  // two writes.
  const ActionService::Batch wholeFeeding;
  latestGrants.clear();
  const auto* backend = ServiceLocator::GetBackendService();
  if (backend && backend->IsOnlineAndLoggedIn()) {
    const DooberingFeedDetails reward = PickFeedingReward();
    if (const auto granted =
            GrantRandomQuantity(reward.item, reward.minQuantity, reward.maxQuantity, showReward))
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

/// Grants a random quantity of the item, counts it as today's, and shows it. Returns nullopt if nothing was
/// granted, for example because the inventory is full.
std::optional<Reward> DooberingService::GrantRandomQuantity(ItemType item, int minQuantity, int maxQuantity,
                                                            const ShowReward& showReward) {
  const Reward reward{item, RandomQuantity(minQuantity, maxQuantity)};
  if (reward.amount < 1) return {};

  const RewardStatusEnum status = RewardService::GrantReward(reward);
  if (auto* ui = ServiceLocator::GetUIService(); ui && status == RewardStatusEnum::InventoryLimitReached)
    ui->GetUIContainer<ConfirmUI>().ShowItemLimitReached(item, /*confirm=*/{}, /*cancel=*/{},
                                                         /*confirmOnly=*/true);
  if (status != RewardStatusEnum::RewardGranted) return {};

  DataCortexTrackingService::Instance().SendDooberGrantEconomyEvent(Engine::NamesOf<ItemType>::Name(item),
                                                                    reward.amount);
  if (int* amountToday = TodaysCounter(item)) *amountToday += reward.amount;
  Vexo::Audio::PlaySound(Audio::AudioActionNames::PlayDooberingXPSound);
  if (showReward) showReward(item, reward.amount);
  OnGranted.CallListeners(reward);
  return reward;
}

void DooberingService::OnApplicationPause(bool pause) {
  if (pause) ScheduleFeedPetsNotification();
}

/// Schedules a notification for the time when the pets can be fed again.
void DooberingService::ScheduleFeedPetsNotification() {
  auto* notifications = ServiceLocator::GetNotificationService();
  if (!notifications || !ServiceLocator::GetGameService()) return;
  // Both timestamps are in the player's time zone, as the notification's date must be.
  const std::int64_t nextFeeding = UserService::Instance().dooberingData.nextGrant;
  const std::int64_t now = DateUtilities::GetCurrentLocalTimestamp();
  if (nextFeeding <= now) return;
  const Vexo::DateTime feedingDate = DateUtilities::ConvertFromUnixTimestamp(nextFeeding);
  notifications->ScheduleLocalNotification(feedingDate, Loc::ScriptLocalization::Notifications::PetFeeding());
}

}  // namespace QIV::Backend
