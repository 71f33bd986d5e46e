/*
 * Runs the collection event's schedule, and handles its levels, introductions and phone
 * notifications. DeserializeConfig stores the config, from which ChooseCurrentEvent copies one
 * event. UpdateEventState then compares that copy with the server's time and the player's group
 * and level, and starts the event, ends it or tries to join a group. A routine calls it regularly,
 * and so do changes such as a new inventory or the end of a pause. Other functions read the state
 * it leaves in isRunning and eventTimeLeft. The event can't start before the config, the
 * GameService and the player's group are all known.
 */
#include "game/events/collection/collection_event_service.h"

#include <algorithm>
#include <nlohmann/json.hpp>

#include "engine/system/settings.h"
#include "game/backend/level_lists.h"
#include "game/core/app.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "game/core/time/time_provider_service.h"
#include "game/events/collection/collection_event_theme_config.h"
#include "game/events/collection/collection_event_view_manager.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/user_service/user_service.h"
#include "game/services/messages/message_service.h"
#include "game/services/notifications/notification_service.h"
#include "game/services/social/facebook_service.h"
#include "game/tutorial/steps.h"
#include "game/util/script_localization.h"
#include "game/util/time_helper.h"
#include "platform/crash_reports.h"

namespace com::kvib::qiv::service {

using Engine::Listen, Engine::Settings;
using lib::time::TimeProviderService;
using QIV::ServerNow;
using QIV::Backend::UserService;
using Vexo::WholeSeconds;

namespace {
constexpr int noTimeLeft = -1;  // the event's time left when it is over

// Both the start and the end date count as inside.
bool IsWithinDates(const CollectionEventService::EventVO& event, Vexo::DateTime now) {
  return event.StartDateUtc <= now && now <= event.EndDateUtc;
}
}  // namespace

CollectionEventService::CollectionEventService() = default;
CollectionEventService::~CollectionEventService() = default;

void CollectionEventService::Initialize() {
  using Self = CollectionEventService;
  // A second call would register each listener again and start a second update routine.
  if (initialized) return;
  initialized = true;
  Vexo::App::OnApplicationPauseEvent().RegisterListener(Listen<&Self::OnPauseApplication>(this));
  lib::message::MessageService::Instance().OnMessagesUpdated.RegisterListener(
      Listen<&Self::OnMessagesUpdated>(this));
  lib::facebook::FacebookService::Instance().OnAppRequestProcessed.RegisterListener(
      Listen<&Self::OnAppRequestProcessed>(this));
  InventoryService::Instance().OnInventoryUpdated.RegisterListener(Listen<&Self::InvetoryUpdated>(this));
  CatalogService::Instance().OnCatalogUpdated.RegisterListener(Listen<&Self::PrepareCurrentRewards>(this));
  manager::CollectionEventViewManager::Instance();  // must exist before a login can grant rewards
  stateUpdateRoutine = Vexo::ServiceLocator::GetRoutineService()->StartRoutine(UpdateEventStateRegularly());
}

// ---- the schedule

void CollectionEventService::DeserializeConfig(const std::string& json) {
  if (json.empty())
    return Platform::ReportCrash("Colletion event config exception",
                                 "Colletion event config JSON is null or empty");
  try {
    // Valid JSON can also be an array, a number or null. Those are turned down here, before any
    // field is read.
    if (!Engine::Json::parse(json).is_object()) throw std::runtime_error("expected a JSON object");
    vo::collectionevent::CollectionEventConfigVO newConfig;
    Engine::FromJsonText(newConfig, json);
    // The text is read into a local object first, so an exception during reading leaves the old
    // config untouched.
    config = std::move(newConfig);
    // Must come before UpdateEventState, which would otherwise judge the event copied from the old
    // config.
    ChooseCurrentEvent();
    UpdateEventState();
    LoadAndCacheFacebookInformation();  // the names and pictures of the group's members
  } catch (const std::exception& fault) {
    Platform::ReportCrash("Colletion event config from JSON exception", fault.what(), Engine::StackOfThrow());
  }
}

/// Returns the first match in the list, but never an event without rewards.
const CollectionEventService::EventVO* CollectionEventService::FindEvent(
    const std::function<bool(const EventVO&)>& fits) const {
  // Also guarantees that config has a value before the loop uses it. The returned pointer points
  // into config, so it is valid only until the config is replaced.
  if (!IsFeatureEnabled()) return nullptr;
  for (const EventVO& event : config->collectionEvents)
    if (event.LastReward && fits(event)) return &event;
  return nullptr;
}

// The order of the list decides, as start dates aren't compared with each other. If the list has
// an event starting in 9 days before one starting in 2 days, the first of them is returned.
const CollectionEventService::EventVO* CollectionEventService::NextEvent(Vexo::DateTime now) const {
  return FindEvent([&](const EventVO& event) { return event.StartDateUtc >= now; });
}

void CollectionEventService::ChooseCurrentEvent() {
  const Vexo::DateTime now = ServerNow();
  const EventVO* chosen = FindEvent([&](const EventVO& event) { return IsWithinDates(event, now); });
  if (!chosen) chosen = NextEvent(now);
  // A copy, because the rewards are prepared for this player in it, and because a pointer into
  // config would dangle after the next DeserializeConfig.
  collectionEvent = chosen ? std::optional(*chosen) : std::nullopt;
  PrepareCurrentRewards();
}

Engine::Routine CollectionEventService::UpdateEventStateRegularly() {
  for (;;) {
    // An exception that left the loop would end the coroutine, and the regular checks with it.
    Engine::CatchAndLog(this, [this] { UpdateEventState(); });
    co_await Engine::Seconds(SECONDS_BETWEEN_REGULAR_COLLECTION_EVENT_CHANGE_CHECKS);
  }
}

/// Called once a second, and whenever something has changed.
void CollectionEventService::UpdateEventState() {
  // Whether the player has joined the event and reached the required level. The event may not run yet.
  const bool canTakePart = IsAllowedToPlayWithoutEventRunningCheck();
  // When this is true, collectionEvent has a value, as HasJoinedCurrentEvent has checked it.
  // StartOrEndEventOnTime relies on that.
  if (canTakePart) return StartOrEndEventOnTime();
  if (isRunning) {  // the player can no longer take part, for example after changing to another account
    EndEvent();
    eventTimeLeft = noTimeLeft;
  }
  JoinGroupOfNewEvent();
}

/// Starts the event at its start date, and ends it at its end date.
void CollectionEventService::StartOrEndEventOnTime() {
  const Vexo::DateTime now = ServerNow();
  const bool hasBegun = collectionEvent->StartDateUtc <= now;
  const bool isOver = collectionEvent->EndDateUtc <= now;
  const int secondsLeft = WholeSeconds(collectionEvent->EndDateUtc - now);  // negative after the end
  // Set before the event starts or ends, so that the listeners see the new value. 90 seconds after
  // the end, secondsLeft is -90 and the result is -1.
  eventTimeLeft = std::max(secondsLeft, noTimeLeft);
  // isRunning makes each change happen once, though this check is repeated all the time.
  if (isRunning && isOver)
    EndEvent();  // the player gets the rewards later, in FinishCollectionEventAndGrantRewards
  else if (!isRunning && hasBegun && !isOver)
    StartEvent();
}

/// Joins an event that has just begun, or whose level the player has just reached, without waiting for the
/// next messages from the backend. Tries each event only once.
void CollectionEventService::JoinGroupOfNewEvent() {
  // Until the first messages arrive, a missing group may only mean that the game hasn't heard of
  // it yet.
  const bool hasNoGroup = messagesAreKnown && !PlayersGroup();
  // MayJoin must be asked before the id is read, as it makes sure that there is a current event.
  // TryToJoinCollectionEvent stores the id, so a failed request isn't repeated every second.
  // OnMessagesUpdated doesn't check the id and can try again.
  if (hasNoGroup && MayJoin() && lastTriedEventId != collectionEvent->id) TryToJoinCollectionEvent();
}

void CollectionEventService::EndEvent() {
  // Changed before the listeners run, so IsAllowedToPlay is already false for them.
  isRunning = false;
  OnCollectionEventEnded.CallListeners();
}

void CollectionEventService::StartEvent() {
  // Must come first: the reset, the loading of names and pictures, and the invitations below all
  // do nothing useful while isRunning is false.
  isRunning = true;
  // If the tutorials aren't loaded yet, GameInitializationFinished does this reset later.
  if (tutorialsAreLoaded) ResetCollectionEventOnEventIDChanged();
  LoadAndCacheFacebookInformation();
  OnCollectionEventStarted.CallListeners();
  // OnAppRequestProcessed would put the invitations back into the waiting list if the event
  // weren't running by now.
  AcceptWaitingInvitations();
}

bool CollectionEventService::IsAllowedToPlayWithoutEventRunningCheck() const {
  return QIV::ServiceLocator::GetGameService() && IsFeatureEnabled() && HasJoinedCurrentEvent() &&
         IsMatchingLevelRequirement(UserService::Instance().CurrentLevel);
}

bool CollectionEventService::IsCollectionEventAvailable() const {
  return collectionEvent && IsWithinDates(*collectionEvent, ServerNow());
}

bool CollectionEventService::IsMatchingLevelRequirement(int levelIndex) const {
  // The index counts from 0 and the required level from 1. With availableFromLevel 20, index 19 is
  // enough and index 18 is not. Without a config, no level is enough.
  return config && levelIndex + 1 >= config->availableFromLevel;
}

CollectionEventService::ThemeId CollectionEventService::GetThemeId(bool ignoreActivity) const {
  return collectionEvent && (isRunning || ignoreActivity) ? collectionEvent->ThemeId : ThemeId::None;
}

std::string CollectionEventService::LocalizationPrefix() const {
  return std::string(LOCALIZATION_PREFIX)
      .append(Engine::NamesOf<ThemeId>::Name(GetThemeId(/*ignoreActivity=*/true)));
}

bool CollectionEventService::TryGetActiveEventThemeConfig(
    Engine::Asset<data::CollectionEventThemeConfig>& theme) const {
  // Ignores whether the event runs, so the theme is also found for an event that is still to come.
  // Without one, `theme` is set to null and the result is false.
  const ThemeId id = GetThemeId(/*ignoreActivity=*/true);
  theme = id == ThemeId::None ? nullptr : data::CollectionEventThemeConfig::GetConfigById(id);
  return static_cast<bool>(theme);
}

std::string CollectionEventService::FormatedEventTimeLeft() const {
  return lib::util::TimeHelper::FormatDuration(eventTimeLeft);
}

// ---- levels

int CollectionEventService::LevelIndex() const {
  const int stored = UserService::Instance().CollectionEventLevelIndex;
  // With 5 levels, a stored 4 is kept and a stored 5 is read as 0. The stored number itself stays
  // as it is. Without a current event there is no upper limit to check.
  const bool isTooHigh = collectionEvent && stored >= std::ssize(collectionEvent->levels);
  return stored < 0 || isTooHigh ? 0 : stored;
}

void CollectionEventService::SetLevelIndex(int index) {
  // Stores the index unchecked. LevelIndex corrects it when it is read.
  UserService::Instance().CollectionEventLevelIndex = index;
}

int CollectionEventService::CurrentLevelId() const {
  // LevelIndex returns 0 even for an empty list, where index 0 would be out of range.
  if (!collectionEvent || collectionEvent->levels.empty()) return 0;
  return collectionEvent->levels[static_cast<std::size_t>(LevelIndex())];
}

Engine::Asset<QIV::Backend::AllLevelData> CollectionEventService::LevelData() {
  // Loaded on first use and then kept. After a load that gave null, the next call tries again.
  if (!levelData)
    levelData = Engine::Load<QIV::Backend::AllLevelData>(
        std::string(LEVEL_DATA_RESOURCE_FOLDER).append("/").append(LEVEL_DATA_FILE));
  return levelData;
}

void CollectionEventService::LevelEnded(bool won) {
  if (!won || !collectionEvent) return;
  const int next = LevelIndex() + 1;
  // With 5 levels, a win at index 3 leads to 4, and a win at index 4 leads back to 0.
  SetLevelIndex(next < std::ssize(collectionEvent->levels) ? next : 0);
}

// ---- tutorials

void CollectionEventService::GameInitializationFinished() {
  UpdateEventState();  // earlier checks had no effect without the GameService
  // Set after the check above, so if that check starts the event, the reset is left to the call
  // below. If the event starts later, StartEvent does the reset.
  tutorialsAreLoaded = true;
  ResetCollectionEventOnEventIDChanged();
}

void CollectionEventService::ResetCollectionEventOnEventIDChanged() {
  using QIV::FTUE::FTUEStep;
  // The id is stored at the end, so further calls for the same event change nothing. Clear deletes
  // it, so after a change of account even the same event counts as new.
  if (!isRunning || !collectionEvent || Settings::Text(PLAYER_PREFS_LAST_ID_KEY) == Id()) return;
  for (const FTUEStep step :
       {FTUEStep::ContextualCollectionEventIntroduction, FTUEStep::ContextualCollectionEventShopReward1,
        FTUEStep::ContextualCollectionEventShopReward2, FTUEStep::ContextualCollectionEventShopReward3})
    QIV::FTUE::TutorialSteps::Reset(step);
  Settings::SetInt(PLAYER_PREFS_WELCOME_UI_SHOWN_KEY, 0);
  Settings::SetInt(PLAYER_PREFS_FTUE_UI_SHOWN_KEY, 0);
  Settings::SetText(PLAYER_PREFS_LAST_ID_KEY, Id());
  Settings::Save();
}

void CollectionEventService::SetCollectionEventIntroductionShown() {
  Settings::SetInt(PLAYER_PREFS_WELCOME_UI_SHOWN_KEY, 1);
  // With the id stored, ResetCollectionEventOnEventIDChanged regards the event as known and
  // doesn't set the mark back to 0.
  Settings::SetText(PLAYER_PREFS_LAST_ID_KEY, Id());
  Settings::Save();
}

bool CollectionEventService::HasCollectionEventIntroductionShown() const {
  return Settings::Int(PLAYER_PREFS_WELCOME_UI_SHOWN_KEY) == 1;
}

void CollectionEventService::SetCollectionEventFTUEUIShown() {
  Settings::SetInt(PLAYER_PREFS_FTUE_UI_SHOWN_KEY, 1);
  Settings::Save();
}

bool CollectionEventService::HasCollectionEventFTUEUIShown() const {
  return Settings::Int(PLAYER_PREFS_FTUE_UI_SHOWN_KEY) == 1;
}

// ---- notifications

void CollectionEventService::OnPauseApplication(bool paused) {
  if (paused)
    ScheduleNotifications();
  else
    UpdateEventState();  // an event may have begun or ended meanwhile
}

void CollectionEventService::ScheduleNotifications() const {
  auto* notifications = QIV::ServiceLocator::GetNotificationService();
  // The feature check also guarantees that config has a value for the loop.
  if (!notifications || !IsFeatureEnabled() || !collectionEvent) return;
  for (const auto& notification : config->notifications) {
    if (notification.localizationKey.empty()) continue;
    const int delay = SecondsUntil(notification);
    // Drops the -1 of a notification that must not appear, and also one that would be due right
    // now.
    if (delay < 1) continue;
    const std::string& text =
        Loc::ScriptLocalization::Get(LocalizationPrefix() + '/' + notification.localizationKey);
    // A theme without a text for this key gets no notification.
    if (!text.empty())
      notifications->ScheduleLocalNotification(
          TimeProviderService::Instance().DeviceTimeIn(std::chrono::seconds(delay)), text,
          /*discardAtNight=*/true);
  }
}

/// Returns the seconds until the notification must appear; -1 if it must not appear. It announces either the
/// end of the current event or the start of the next one.
int CollectionEventService::SecondsUntil(
    const vo::collectionevent::CollectionEventNotificationConfigVO& notification) const {
  const int secondsBeforeEnd = notification.notifyBeforeTheEndInSeconds;
  // With 7200 seconds left and 3600 before the end, the notification is due in 3600 seconds. With
  // only 1800 left, that moment has passed, and the start of the next event is considered instead.
  if (eventTimeLeft >= 1 && secondsBeforeEnd != notification.off && eventTimeLeft >= secondsBeforeEnd)
    return WholeSeconds(std::chrono::seconds(std::int64_t{eventTimeLeft} - secondsBeforeEnd));

  const Vexo::DateTime now = ServerNow();
  // Null if no later event has rewards, or if the feature is off.
  const EventVO* nextEvent = NextEvent(now);
  // Read from the settings, as the phone may have closed the game since the last event.
  const bool hasPlayedAnEvent = !Settings::Text(PLAYER_PREFS_LAST_ID_KEY).empty();
  if (nextEvent && !isRunning && hasPlayedAnEvent &&
      notification.notifyBeforeTheStartInSeconds != notification.off)
    return WholeSeconds(nextEvent->StartDateUtc - now);
  return -1;
}

}  // namespace com::kvib::qiv::service
