/*
 * Turns game events into analytics records and hands them to DataCortexSendEventService. The
 * public functions fill in the class texts and numbers of a record, and WithProgress adds island
 * and level for some of them. SendEventBatched or SendEventImmediate then completes the record
 * through WithContext and puts it into the queue of the sending service. Player, session and
 * progress are read anew at each call and nothing is kept here in between, so a record describes
 * the moment of the call and not that of the post.
 */
#include "game/services/analytics/data_cortex_tracking_service.h"

#include "engine/system/clock.h"
#include "game/backend/backend_service.h"
#include "game/core/build_info.h"
#include "game/core/service_locator.h"
#include "game/gameplay/contracts/game_mode.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_send_event_service.h"
#include "game/util/string_helper.h"

namespace com::kvib::qiv::service {

using gen::buildsystem::BuildInfo;
using std::string;
using Tracker = DataCortexTrackingService;

namespace {
// Shared by ModeName, the popup records and the gem purchase, so that they can be matched by the
// same text. A change here splits new data from what has been collected before.
constexpr const char* dailyChallengeClass = "DailyChallenge2";

/// Adds the player's island (as `family`) and level (as `genus`).
Tracker::Event WithProgress(Tracker::Event event) {
  // Without a backend the record passes through unchanged. With one, both fields are overwritten,
  // so a function that puts a text of its own into `family`, as SendPageViewEvent does, must not
  // send its record through here.
  if (auto* backend = QIV::ServiceLocator::GetBackendService()) {
    event.family = std::to_string(backend->UserService().CurrentIslandId);
    event.genus = std::to_string(backend->UserService().CurrentLevel);
  }
  return event;
}

/// Adds time, app version, player and session.
Tracker::Event WithContext(Tracker::Event event) {
  // The time has to be taken before queuing, because a record can wait for long: offline, during a
  // level, or in the queue file until the next start of the game.
  event.StampTime();
  // A version that the caller has set is kept. SelectNextBatch bundles only records of the same
  // version, so those queued before an update still go out under the version that made them.
  if (event.GetAppVersion().empty()) event.SetAppVersion(BuildInfo::VersionFormatted);
  const auto& user = QIV::Backend::UserService::Instance();
  // Ties the record to the current player. SelectNextBatch counts a record with an empty tag as
  // belonging to whoever is the player when it is posted, so without this line a record made by
  // player A could be posted as one of player B.
  event.userTag = user.PlayFabUserId();
  event.sessionId = user.SessionId;
  return event;
}

// The name of the enumerator itself becomes the reported text, so renaming a GameplayMode or
// ItemType also changes the analytics data.
template <class Enum>
string NameOf(Enum value) {
  return string(Engine::NamesOf<Enum>::Name(value));
}

/// Daily challenges have a name of their own in analytics.
string ModeName(Tracker::GameplayMode mode) {
  return mode == Tracker::GameplayMode::DailyChallenge ? dailyChallengeClass : NameOf(mode);
}

string WithoutBundleIdentifier(std::string_view text) {
  return lib::util::StringHelper::TruncateApplicationBundleIdentifier(text, BuildInfo::BundleIdentifier);
}

float SecondsSinceStart() { return static_cast<float>(Engine::Clock::SecondsSinceStart()); }

/// Analytics sorts events by `kingdom`, `phylum` and so on, from the broadest class to the narrowest.
Tracker::Event ItemUsageEvent(const char* kingdom, const Tracker::ItemUsage& usage) {
  Tracker::Event event{.kingdom = kingdom,
                       .phylum = NameOf(usage.item),
                       .className = ModeName(usage.gameplayMode),
                       .species = string(usage.levelId),
                       .float2 = usage.leftInInventory,
                       .float4 = usage.used};
  // Set apart from the list above so that `float1` stays empty in other modes. Otherwise the
  // default index 0 would be reported there as if it were a real one.
  if (usage.gameplayMode == Tracker::GameplayMode::DailyChallenge)
    event.float1 = usage.dailyChallengeLevelIndex;
  return WithProgress(std::move(event));
}
}  // namespace

// The record is posted with a later batch: SendBatches wakes after 30 seconds, or after 45 if the
// last reply was a failure. If 1000 records are waiting already, the oldest is dropped for this
// one.
void Tracker::SendEventBatched(Event event) {
  DataCortexSendEventService::Instance().Enqueue(WithContext(std::move(event)));
}

// Skips the wait for the next batch but doesn't guarantee delivery at once. If posting isn't
// possible now, the record stays at the head of the queue and SendBatches tries it again.
void Tracker::SendEventImmediate(Event event) {
  DataCortexSendEventService::Instance().SendImmediate(WithContext(std::move(event)));
}

// ---- sessions

void Tracker::SendAppLaunchedEvent() { SendEventImmediate({.kingdom = "session", .phylum = "app_launch"}); }

// Goes through the queue, unlike the launch and "dau" records, which are posted at once. `family`
// is a fixed text here, so the record carries no island.
void Tracker::SendSessionStartEvent() {
  SendEvent({.kingdom = "session",
             .phylum = "session_start",
             .className = "cold_start",
             .order = "direct",
             .family = "local"});
}

// Differs from SendDauTracking only in `kingdom`, which tells a cold start from a return from the
// background.
void Tracker::SendColdStartDauEvent() {
  SendEventImmediate({.eventType = "dau", .kingdom = "cold_start", .phylum = "direct"});
}

void Tracker::SendDauTracking() {
  SendEventImmediate({.eventType = "dau", .kingdom = "background", .phylum = "direct"});
}

// An empty `deltaTime` leaves `float1` empty, which is not the same as reporting 0 seconds.
void Tracker::SendBackgroundSessionEvent(Text phylum, std::optional<float> deltaTime) {
  SendEvent({.kingdom = "session", .phylum = string(phylum), .className = "background", .float1 = deltaTime});
}

void Tracker::SendSessionStartBackgroundEvent() { SendBackgroundSessionEvent("session_start"); }

// The seconds count from the start of the engine's clock. This class doesn't note when a session
// begins, so after a return from the background the number is not the length of that session
// alone.
void Tracker::SendSessionEndEvent() {
  SendEvent({.kingdom = "session", .phylum = "session_end", .float1 = SecondsSinceStart()});
}

/// An organic install is one that no advertisement has led to.
void Tracker::SendOrganicInstallEvent() {
  Event event{.eventType = "install"};
  // The assignment runs from right to left and gives all seven class fields the same text.
  event.kingdom = event.phylum = event.className = event.order = event.family = event.genus = event.species =
      "organic";
  SendEventImmediate(std::move(event));
}

// These records are identified by `eventType` and the two experiment fields alone; the class
// fields stay empty.
void Tracker::SendExperimentTracking(Text exprName, Text exprVariant) {
  SendEventImmediate({.eventType = "experiment",
                      .experimentName = string(exprName),
                      .experimentVariant = string(exprVariant)});
}

// ---- economy

/// Reports that the player has got or spent something, such as coins. The fields from `kingdom` to `species`
/// say on what occasion, from the broadest class to the narrowest.
void Tracker::SendGameEconomyEvent(const EconomyEvent& economy) {
  // These two may hold the id of a product in the store, which begins with the bundle identifier.
  const string phylum = WithoutBundleIdentifier(economy.phylum);
  const string className = WithoutBundleIdentifier(economy.className);
  // `family` and `genus` are missing from EconomyEvent because WithProgress fills them with island
  // and level. The views are copied into strings here, since the record outlives the call.
  Event event = WithProgress({.eventType = "economy",
                              .kingdom = string(economy.kingdom),
                              .phylum = phylum,
                              .className = className,
                              .order = string(economy.order),
                              .species = string(economy.species),
                              .float1 = economy.float1,  // a further number, such as the local price
                              .spendAmount = economy.spendAmount,
                              .spendCurrency = string(economy.spendCurrency),
                              .spendType = string(economy.spendType)});
  if (economy.sendImmediate)
    SendEventImmediate(std::move(event));
  else
    SendEventBatched(std::move(event));
}

// `sendImmediate` keeps its default, so these grants are queued and don't cause a request each.
void Tracker::SendDooberGrantEconomyEvent(Text spendCurrency, int spendAmount) {
  SendGameEconomyEvent({.spendCurrency = spendCurrency,
                        .spendType = "inflow",
                        .spendAmount = spendAmount,
                        .kingdom = "doober"});
}

void Tracker::SendFacebookAppInviteEvent(int numLivesGranted) {
  SendGameEconomyEvent({.spendCurrency = QIV::ItemTypeStringExtension::ToPlayfabString(QIV::ItemType::Lives),
                        .spendType = "inflow",
                        .spendAmount = numLivesGranted,
                        .kingdom = "facebook",
                        .phylum = "invite"});
}

void Tracker::SendTransactionRestoredEvent(Text className) {
  SendEvent({.kingdom = "transaction", .phylum = "restore", .className = WithoutBundleIdentifier(className)});
}

// Each number can be left empty on its own, and its meaning depends on the `phylum` that the
// caller chooses.
void Tracker::SendPlayerInventoryEvent(Text phylum, std::optional<float> float1, std::optional<float> float2,
                                       std::optional<float> float3) {
  SendEvent(WithProgress({.kingdom = "inventory",
                          .phylum = string(phylum),
                          .float1 = float1,
                          .float2 = float2,
                          .float3 = float3}));
}

// The remaining number is in `float1` here, but in `float2` in the records of ItemUsageEvent.
// Queries on both have to allow for that.
void Tracker::SendItemConsumptionEvent(Text itemId, int remainingItems) {
  SendEvent(
      {.kingdom = "inventory", .phylum = "consumption", .order = string(itemId), .float1 = remainingItems});
}

// ---- levels

void Tracker::SendLevelStartEvent(Text levelUID, GameplayMode gameplayMode, bool isRestart) {
  // The mode is in `phylum` here, while SendLevelEndEvent has the result there and the mode in
  // `className`. A first try leaves `className` empty, so only restarts are marked.
  SendEvent(WithProgress({.kingdom = "level_start",
                          .phylum = NameOf(gameplayMode),
                          .className = isRestart ? "restart" : "",
                          .species = string(levelUID)}));
}

void Tracker::SendLevelEndEvent(const LevelEnd& end) {
  Event event{.kingdom = "level_end",
              .phylum = end.isLevelWon ? "win" : "loss",
              .className = ModeName(end.gameplayMode),
              .species = string(end.levelUID),
              .float1 = end.deltaTime,
              .float2 = end.finalScore,
              .float3 = end.remainingBubbles,
              .float4 = end.desperateBuyCounter};
  // A level has one mode, so at most one of these conditions holds and neither index overwrites
  // the other. In other modes `order` stays empty, while index 0 becomes the text "0" and is still
  // reported.
  if (end.gameplayMode == GameplayMode::CollectionEvent)
    event.order = std::to_string(end.collectionEventLevelIndex);
  if (end.gameplayMode == GameplayMode::DailyChallenge)
    event.order = std::to_string(end.dailyChallengeLevelIndex);
  SendEvent(WithProgress(std::move(event)));
}

void Tracker::SendPowerUpUsage(const ItemUsage& usage) { SendEvent(ItemUsageEvent("powerup_used", usage)); }

// Replaces the number that ItemUsageEvent has copied from `used`: a caller that passes 3 still
// gets a record with 1, and has to call once for each booster.
void Tracker::SendPreGameBoosterUsage(const ItemUsage& usage) {
  Event event = ItemUsageEvent("boosters_used", usage);
  event.float4 = 1;  // how many were used: each booster is reported on its own
  SendEvent(std::move(event));
}

void Tracker::SendLevelFailEvent(Text order, Text family) {
  SendEvent({.kingdom = "page_view",
             .phylum = "level_fail",
             .className = "ad_button_view",
             .order = string(order),
             .family = string(family)});
}

void Tracker::SendPreGameScreenDiamondShopTracking(Text levelId,
                                                   std::optional<int> dailyChallengeLevelIndex) {
  // An empty index stays empty in `float1`, while index 4 becomes 4.0. Outside daily challenges
  // callers can therefore leave it out without reporting a false 0.
  SendEvent(WithProgress({.kingdom = "page_view",
                          .phylum = "pregame_screen",
                          .className = "diamond_shop_icon_clicked",
                          .species = string(levelId),
                          .float1 = dailyChallengeLevelIndex}));
}

// ---- screens

void Tracker::SendPageViewEvent(Text pageName, Text metaData1, Text metaData2) {
  // `className` is skipped, as the details go into `order` and `family`. SendButtonClickEvent has
  // the page in `phylum` too, so views and clicks can be matched by page.
  SendEvent({.kingdom = "page_view",
             .phylum = string(pageName),
             .order = string(metaData1),
             .family = string(metaData2)});
}

void Tracker::SendButtonClickEvent(Text pageName, Text buttonName, Text metaData1) {
  SendEvent({.kingdom = "button_click",
             .phylum = string(pageName),
             .className = string(buttonName),
             .order = string(metaData1)});
}

// The time in `float1` comes from the same clock as in SendSessionEndEvent, so the steps can be
// placed on one time line within a run of the game.
void Tracker::SendFTUEEvent(Text kingdom, Text phylum, Text className, Text order) {
  SendEvent({.kingdom = string(kingdom),
             .phylum = string(phylum),
             .className = string(className),
             .order = string(order),
             .float1 = SecondsSinceStart()});
}

void Tracker::SendFacebookAccountLinkStatusEvent(bool linkPermissionGranted) {
  SendEvent(WithProgress({.kingdom = "page_view",
                          .phylum = "fb_connect",
                          .className = linkPermissionGranted ? "grant" : "deny"}));
}

void Tracker::SendNotificationStatusEvent(Text className) {
  SendEvent(WithProgress(
      {.kingdom = "page_view", .phylum = "push_permission_dialog", .className = string(className)}));
}

void Tracker::SendOutOfLivesEvent(Text className, Text order) {
  SendEvent({.kingdom = "page_view",
             .phylum = "no_more_lives",
             .className = string(className),
             .order = string(order)});
}

void Tracker::SendAskForLivesEvent(Text className, Text order) {
  SendEvent({.kingdom = "page_view",
             .phylum = "ask_for_lives",
             .className = string(className),
             .order = string(order)});
}

// The index is used as it is passed: 2 gives "island_2". It names the upgraded island, which
// needn't be the player's current one.
void Tracker::SendMetaGameUpgradeEvent(int islandIndex, Text className) {
  SendEvent(
      {.kingdom = "meta", .phylum = "island_" + std::to_string(islandIndex), .className = string(className)});
}

void Tracker::SendWhatsNew(Text order) {
  SendEvent(WithProgress({.kingdom = "page_view", .phylum = "whats_new", .order = string(order)}));
}

// The parameters don't follow the order of the fields: `package`, the last, goes into the broadest
// class. All three have the same type, so the compiler can't notice swapped arguments.
void Tracker::SendSpecialOfferEvent(Text action, Text detail, Text package) {
  SendEvent({.kingdom = "special_offers",
             .phylum = string(package),
             .className = string(action),
             .order = string(detail)});
}

// ---- live events

void Tracker::SendDailyChallengeSignPostTracking(Text order) {
  // Level and index keep their empty defaults, so the record has neither `species` nor `float1`.
  SendDailyChallengePopupTracking("daily_challenge_2_icon", order);
}

void Tracker::SendDailyChallengePopupTracking(Text phylum, Text order, Text levelId,
                                              std::optional<int> dailyChallengeLevelIndex) {
  SendEvent(WithProgress({.kingdom = "page_view",
                          .phylum = string(phylum),
                          .className = dailyChallengeClass,
                          .order = string(order),
                          .species = string(levelId),
                          .float1 = dailyChallengeLevelIndex}));
}

/// Reports that the player has paid gems ("hc") for more shots in a daily challenge.
void Tracker::SendDailyChallengeDesperateBuyEconomyTracking(Text levelId, int dailyChallengeLevelIndex,
                                                            int price) {
  // The price is passed as a positive number; "outflow" alone says that it was spent.
  SendGameEconomyEvent({.spendCurrency = "hc",
                        .spendType = "outflow",
                        .spendAmount = price,
                        .kingdom = "very_desperate_buy",
                        .className = dailyChallengeClass,
                        .species = levelId,
                        .float1 = dailyChallengeLevelIndex});
}

void Tracker::SendCollectionEventEvent(Text className, Text order, Text family, Text kingdom) {
  SendEvent({.kingdom = string(kingdom),
             .phylum = "collection_event",
             .className = string(className),
             .order = string(order),
             .family = string(family)});
}

}  // namespace com::kvib::qiv::service
