#include "game/player/economy/lives_service.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/scene_object.h"
#include "engine/ui/text.h"
#include "game/backend/actions/currency_actions.h"
#include "game/backend/actions/player_data_actions.h"
#include "game/backend/queue/action_factory.h"
#include "game/backend/queue/action_service.h"
#include "game/core/app.h"
#include "game/core/service_locator.h"
#include "game/core/time/date_utilities.h"
#include "game/core/time/time_provider_service.h"
#include "game/player/records/game_data.h"
#include "game/player/user_service/user_service.h"
#include "game/services/messages/message_service.h"
#include "game/services/notifications/notification_service.h"
#include "game/services/social/facebook_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/util/script_localization.h"
#include "game/util/time_helper.h"

namespace com::kvib::qiv::service {

using Engine::Listen;
using lib::time::TimeProviderService;
using QIV::Backend::UserService;
using std::chrono::seconds;

namespace {
constexpr int secondsPerDay = 86400;
constexpr float acceptLivesTimeout = 10;  // seconds
/// The year 9980, in seconds since 1900. Timestamps from the cache are clamped to this limit.
constexpr std::int64_t latestTimestamp = 255'000'000'000;

bool IsSetLivesActionQueued() { return ActionService::Instance().IsInQueue<action::PlayFabSetLivesAction>(); }
}  // namespace

void LivesService::Initialize() {
  if (initialized) return;
  initialized = true;
  lib::facebook::FacebookService::Instance().OnAppRequestProcessed.RegisterListener(
      Listen<&LivesService::OnAppRequestProcessed>(this));
  auto& inventory = InventoryService::Instance();
  inventory.OnInventoryUpdated.RegisterListener(Listen<&LivesService::InventoryUpdated>(this));
  inventory.OnInventoryCacheToDisk.RegisterListener(Listen<&LivesService::OnInventoryCacheToDisk>(this));
  Vexo::App::OnApplicationPauseEvent().RegisterListener(Listen<&LivesService::ApplicationPause>(this));
}

bool LivesService::HasUnlimitedLives() const { return UserService::Instance().HasUnlimitedLivesAvailable(); }

int LivesService::RechargeRateInSeconds() const {
  const auto* details = InventoryService::Instance().GetVirtualCurrencyDetails(CurrencyCode);
  if (!details || details->RechargeRate < 1) return rechargeRateInSecondsFallback;
  return std::max(1, secondsPerDay / details->RechargeRate);
}

double LivesService::NextLifeGainInSeconds() const {
  return std::chrono::duration<double>(nextLifeGain - QIV::ServerNow()).count();
}

// First adds the lives that have recharged in the meantime, as the backend receives the new total and not
// `amount`.
void LivesService::AddLives(int amount, bool updateExistingPlayFabSetLivesAction) {
  if (HasUnlimitedLives()) return;
  AddRechargedLives();
  const auto total = std::clamp<std::int64_t>(std::int64_t{Lives.Value()} + amount, 0, maxLives);
  SetLives(static_cast<int>(total), {.skipPlayFabUpdate = updateExistingPlayFabSetLivesAction});
  if (updateExistingPlayFabSetLivesAction && IsSetLivesActionQueued()) SendLivesToBackend();
}

void LivesService::ConsumeLives(int amount) { AddLives(-amount); }

/// The backend gets the time of the last change with the life. So it ignores the life if it knows of a newer
/// change.
void LivesService::ReturnLife() {
  if (HasUnlimitedLives()) return;
  AddRechargedLives();
  SetLivesKeepingChangeTime(Lives.Value() + 1);
  SendLivesToBackend();
}

void LivesService::SetLives(int amount, SetOptions options) {
  const int newLives = std::clamp(amount, 0, maxLives);
  // The inventory contains the backend's countdown to the next life.
  const bool useBackendsCountdown = options.calculateNextLifeGainThroughInventory;
  SetNextLifeGain(newLives, useBackendsCountdown);
  // The backend has its own number of lives. It compares the times, and keeps the newer number.
  lastChangeAt = Vexo::DateUtilities::GetCurrentTimestamp();
  Lives.Set(newLives);
  InventoryService::Instance().CacheToDiskDeferred();
  if (!options.skipPlayFabUpdate) SendLivesToBackend();
}

/// Sets the time when the next life will have recharged. Called before `Lives` changes to `newLives`.
void LivesService::SetNextLifeGain(int newLives, bool useBackendsCountdown) {
  const int oldLives = Lives.Value();
  const Vexo::DateTime now = QIV::ServerNow();
  const seconds timePerLife(RechargeRateInSeconds());
  const vo::CurrencyVO* currency = InventoryService::Instance().GetCurrency(CurrencyCode);
  if (useBackendsCountdown && currency)
    nextLifeGain = now + seconds(currency->SecondsToRecharge);
  else if (oldLives == maxLives && newLives < maxLives)  // the first life begins to recharge
    nextLifeGain = now + timePerLife;
  else if (newLives == maxLives)  // no life has to recharge, so the time is in the past
    nextLifeGain = now - seconds(1);
  else if (nextLifeGain < now && oldLives < newLives)  // lives have recharged: wait for the one after them
    nextLifeGain += timePerLife * (newLives - oldLives);
}

void LivesService::RecalculateLives(bool calculateLocalOnly) {
  if (!calculateLocalOnly && CopyLivesFromInventory()) return;
  if (HasUnlimitedLives()) return;
  const bool haveLivesRecharged = AddRechargedLives();
  if (haveLivesRecharged) SendLivesToBackend();
}

/// Sets `Lives` to the backend's number, which the inventory contains. Returns false, and changes nothing, if
/// that is unknown or out of date.
bool LivesService::CopyLivesFromInventory() {
  const int backendsLives = InventoryService::Instance().GetCurrencyAmount(CurrencyCode);  // -1 if unknown
  // While a PlayFabSetLivesAction is queued, the backend doesn't know the newest number yet.
  if (backendsLives < 0 || IsSetLivesActionQueued()) return false;
  SetLives(backendsLives, {.skipPlayFabUpdate = true, .calculateNextLifeGainThroughInventory = true});
  return true;
}

/// Adds the recharged lives locally, and returns whether there were any. Returns false until the number of
/// lives is known.
bool LivesService::AddRechargedLives() {
  if (!Lives.HasValue() || Lives.Value() >= maxLives) return false;
  LimitWaitForNextLife();  // a wrong clock may have made the wait too long
  const double secondsOverdue = -NextLifeGainInSeconds();
  if (secondsOverdue <= 0) return false;  // the next life hasn't recharged yet
  // One life was due at that time, and one more has recharged in each period since.
  const double rechargedLives = std::floor(secondsOverdue / RechargeRateInSeconds()) + 1;
  const double newTotal = std::min<double>(Lives.Value() + rechargedLives, maxLives);
  SetLivesKeepingChangeTime(static_cast<int>(newTotal));  // also sets when the next life is due
  return true;
}

/// For lives that have recharged or are returned: they don't count as a change by the player. Otherwise, they
/// could replace a newer number on the backend that comes from another device.
void LivesService::SetLivesKeepingChangeTime(int amount) {
  const std::int64_t changeTime = lastChangeAt;
  SetLives(amount, {.skipPlayFabUpdate = true});
  lastChangeAt = changeTime;
}

/// Limits the wait to one recharge period: nextLifeGain may have been set while the clock was wrong.
void LivesService::LimitWaitForNextLife() {
  nextLifeGain = std::min(nextLifeGain, QIV::ServerNow() + seconds(RechargeRateInSeconds()));
}

void LivesService::SendLivesToBackend() {
  ActionService::Instance().ExecuteImmediate(
      util::ActionFactory::CreateActionForVO(action::vo::PlayFabSetLivesVO{Lives.Value(), lastChangeAt}));
}

/// Takes the lives from the new inventory.
void LivesService::InventoryUpdated(InventoryService::Update update) {
  if (update.itemUpdateOnly) return;
  const vo::CurrencyVO* currency = InventoryService::Instance().GetCurrency(CurrencyCode);
  if (currency && currency->RechargeMax > 0) maxLives = currency->RechargeMax;
  if (currency && update.updatedFromCache) RestoreLives(*currency);
  RecalculateLives(/*calculateLocalOnly=*/update.updatedFromCache);
}

/// Restores what OnInventoryCacheToDisk has stored in the inventory's cache.
void LivesService::RestoreLives(const vo::CurrencyVO& cached) {
  const std::int64_t timestamp = std::clamp<std::int64_t>(cached.NextGainTimestamp, 0, latestTimestamp);
  nextLifeGain = Vexo::DateUtilities::ConvertFromUnixTimestamp(
      Vexo::DateUtilities::CheckTimestampAndAdjustForNewTimeProvider(timestamp, /*isUtc=*/true));
  lastChangeAt = cached.CountedAt;
  Lives.Set(std::clamp(cached.Amount, 0, maxLives));
}

/// Adds the current lives to the inventory before it is written to its cache file.
void LivesService::OnInventoryCacheToDisk() {
  vo::CurrencyVO* currency = InventoryService::Instance().GetCurrency(CurrencyCode);
  if (!currency || !Lives.HasValue()) return;
  // Round up, so that no life recharges here earlier than on the backend.
  currency->NextGainTimestamp =
      Vexo::DateUtilities::ConvertToUnixTimestamp(std::chrono::ceil<seconds>(nextLifeGain));
  currency->CountedAt = lastChangeAt;
  currency->Amount = Lives.Value();
}

void LivesService::ApplicationPause(bool pause) {
  if (!pause) return RecalculateLives(/*calculateLocalOnly=*/true);
  // A wrong clock may have made the wait for the next life too long. Correct this now, so that the life can
  // recharge during the pause.
  LimitWaitForNextLife();
  ScheduleFullLivesNotification();
}

void LivesService::DrawTimer(Engine::Text& text, Engine::SceneObject* unlimitedSymbol) {
  const auto setText = [&](const std::string& value) {
    if (text.Value() != value) text.Set(value);
  };
  const auto showCountdown = [&](double secondsLeft) {
    setText(lib::util::TimeHelper::FormatDuration(static_cast<std::int64_t>(secondsLeft)));
  };
  RecalculateLives(/*calculateLocalOnly=*/true);
  const bool isUnlimited = HasUnlimitedLives();
  if (isUnlimited)
    showCountdown(std::chrono::duration<double>(UserService::Instance().TimeLeftForUnlimitedLives()).count());
  else if (IsAtMaxLives())
    setText(Loc::ScriptLocalization::Misc::Full());
  else
    showCountdown(NextLifeGainInSeconds());
  if (unlimitedSymbol && unlimitedSymbol->ActiveSelf() != isUnlimited)
    unlimitedSymbol->SetActive(isUnlimited);
}

/// Schedules a notification for the time when all lives have recharged. Players who have many lives now, or
/// who have finished all levels, get none.
void LivesService::ScheduleFullLivesNotification() {
  auto* notifications = QIV::ServiceLocator::GetNotificationService();
  if (!notifications || !QIV::ServiceLocator::GetGameService() || !Lives.HasValue()) return;
  if (UserService::Instance().ReachedEndOfLevelContent()) return;
  const int missingLives = maxLives - Lives.Value();
  if (missingLives < 1 ||
      Lives.Value() >= QIV::GameData::Instance().ScheduleFullLivesLocalNotificationIfUnderThisAmount())
    return;
  // The wait for the next life, and a whole recharge period for each of the others.
  const seconds untilFull = seconds(static_cast<std::int64_t>(NextLifeGainInSeconds())) +
                            seconds(RechargeRateInSeconds()) * (missingLives - 1);
  notifications->ScheduleLocalNotification(TimeProviderService::Instance().DeviceTimeIn(untilFull),
                                           Loc::ScriptLocalization::Notifications::FullLives());
}

void LivesService::OnAppRequestProcessed(const std::string& requestId, const vo::FbAppRequestVO& request) {
  if (request.type != FB_APP_REQUEST_TYPE) return;
  lib::facebook::FacebookService::Instance().DeleteAppRequest(requestId);
  // Facebook can report a request again before it is deleted.
  if (std::ranges::count(sendLivesAppInviteProccessdForRequests, requestId) > 0) return;
  sendLivesAppInviteProccessdForRequests.push_back(requestId);
  SendLives({request.pfId});  // the friend's PlayFab id
}

void LivesService::AcceptAndSendLivesBack(std::function<void()> onDone) {
  using lib::message::MessageService;
  AddRechargedLives();
  // Each message brings one life.
  auto messages = MessageService::Instance().GetMessages(MessageService::MessageType::SendLives);
  const auto missingLives = static_cast<std::size_t>(std::max(0, maxLives - Lives.Value()));
  messages.resize(std::min(messages.size(), missingLives));
  if (messages.empty()) return;

  std::vector<std::string> senderIds;
  for (const auto* message : messages)
    if (const auto* sender = message->Payload<vo::message::SendLivesMessagePayloadVO>())
      senderIds.push_back(sender->playfabId);
  // Write the lives and the removal of their messages to the queue file together, as the game can be killed
  // between two writes.
  const ActionService::Batch wholeGift;
  // The spinner shows until the callback that holds it is called and deleted.
  const auto sendLivesBack = [this, senderIds, onDone = std::move(onDone),
                              spinner = Vexo::LoadingScreen::HoldSpinner(acceptLivesTimeout)] {
    if (!senderIds.empty()) SendLives(senderIds);
    if (onDone) onDone();
  };
  MessageService::Instance().Remove(messages, sendLivesBack);
  SetLives(Lives.Value() + static_cast<int>(messages.size()));  // without waiting for the answer
}

void LivesService::SendLives(std::vector<std::string> playfabIds) {
  ActionService::Instance().ExecuteImmediate(
      util::ActionFactory::CreateActionForVO(action::vo::PlayFabSendLivesVO{std::move(playfabIds)}));
}

}  // namespace com::kvib::qiv::service
