// Tracker, sender and attribution, up to the embedded services.
#include <nlohmann/json.hpp>

#include "engine/system/settings.h"
#include "game/backend/queue/action_factory.h"
#include "game/services/analytics/data_cortex_send_action.h"
#include "game/services/analytics/data_cortex_send_event_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/analytics/event_trigger.h"
#include "game/services/services_game.h"
#include "game/tutorial/data_cortex_flow_element_component.h"
#include "platform/analytics/tracking_server.h"

namespace com::kvib::qiv::service {
namespace {

using action::vo::impl::DataCortexBundleVO, action::vo::impl::DataCortexEventVO;
using Engine::Json, Platform::Faults, Platform::Service;

DataCortexTrackingService& Tracker() { return DataCortexTrackingService::Instance(); }
DataCortexSendEventService& Sender() { return DataCortexSendEventService::Instance(); }
const auto& ReceivedBundles() { return Platform::TrackingServer::Instance().Bundles(); }

std::vector<Json> ReceivedRecords(std::string_view kingdom) {
  std::vector<Json> records;
  for (const std::string& text : ReceivedBundles())
    for (const Json bundle = Json::parse(text); const Json& record : bundle["events"])
      if (record.value("kingdom", "") == kingdom) records.push_back(record);
  return records;
}

void TrackNumbered(int from, int to) {
  for (int i = from; i < to; ++i) Tracker().SendPageViewEvent("page" + std::to_string(i) + '.');
}

/// Plays until all records have been sent.
void SendAllRecords(ServicesGame& game) {
  for (int pass = 0; pass < 10 && !Sender().QueuedEvents().empty(); ++pass) game.Pass(30);
  ASSERT_TRUE(Sender().QueuedEvents().empty());
}

/// Changes to the account of this device id. The data of the old one is forgotten as soon as the login
/// succeeds, before the new data is imported.
void SwitchToAccountOf(const std::string& deviceId) {
  ServicesGame::Backend().SwitchToFacebookAccount(
      {.deviceId = deviceId, .onLoggedIn = [deviceId] { ServicesGame::User().ForgetOldAccount(deviceId); }});
}

// A record without a key that its type needs is malformed. Keys that belong to another type are left out.
TEST(AnalyticsRecord, IsPostedWithOnlyTheKeysThatItsTypeHas) {
  const Engine::State state;
  const struct {
    DataCortexEventVO record;
    const char* json;
    const char* missingKey;  // null if the record is complete
  } cases[] = {
      {{.eventTime = "T", .kingdom = "k", .className = "c", .float1 = 0, .float3 = 0.1f, .spendAmount = 5},
       R"({"type":"event","event_datetime":"T","kingdom":"k","class":"c","float1":0.0,"float3":0.1})",
       nullptr},
      {{.eventType = "economy", .eventTime = "T", .spendCurrency = "GE", .experimentName = "x"},
       R"({"type":"economy","event_datetime":"T","spend_currency":"GE","spend_amount":0})",
       nullptr},
      {{.eventType = "economy", .eventTime = "T", .spendAmount = 5},  // means nothing without a currency
       R"({"type":"economy","event_datetime":"T"})",
       "spend_currency"},
      {{.eventType = "experiment", .eventTime = "T", .experimentName = "x"},
       R"({"type":"experiment","event_datetime":"T","experiment_name":"x"})",
       "variant_name"},
      {{.eventType = "dau"}, R"({"type":"dau"})", "event_datetime"}};
  for (const auto& c : cases) {
    EXPECT_EQ(c.record.ToJson().dump(), c.json);
    EXPECT_EQ(c.record.IsMalformed(), c.missingKey != nullptr) << c.json;
  }
}

// A bundle is what is sent in one request.
TEST(Analytics, SendsNothingDuringALevelAndBundlesOfAtMostTenRecordsAfterIt) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  ASSERT_TRUE(game.EnterLevel());
  const std::size_t sentBefore = ReceivedBundles().size();
  TrackNumbered(0, 15);
  Tracker().SendDauTracking();  // outside a level, this record doesn't wait for a bundle
  game.Pass(95);                // outside a level, a bundle is sent every 30 s
  ASSERT_TRUE(game.WinLevel());
  EXPECT_EQ(ReceivedBundles().size(), sentBefore);

  QIV::ServiceLocator::GetGameService()->StartMetagame(/*levelWon=*/true);
  ASSERT_TRUE(game.Until([] { return !Sender().IsEventSendingPaused(); }));
  SendAllRecords(game);
  ASSERT_GE(ReceivedBundles().size(), sentBefore + 2);
  EXPECT_EQ(Json::parse(ReceivedBundles()[sentBefore])["events"].size(), 10u);
  for (const std::string& bundle : ReceivedBundles()) EXPECT_LE(Json::parse(bundle)["events"].size(), 10u);
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

// The analytics service has its own names for the values of a record.
TEST(Analytics, TheRecordOfALevelsEndHasItsResultAndDuration) {
  constexpr const char *result = "phylum", *mode = "class", *playersLevel = "genus", *playedLevel = "species",
                       *duration = "float1";
  ServicesGame game;
  ASSERT_TRUE(game.Begin("player", /*level=*/10));
  ASSERT_TRUE(game.EnterLevel());
  game.Pass(95);
  ASSERT_TRUE(game.WinLevel());
  QIV::ServiceLocator::GetGameService()->StartMetagame(/*levelWon=*/true);
  ASSERT_TRUE(game.Until([] { return !Sender().IsEventSendingPaused(); }));
  SendAllRecords(game);

  const std::vector<Json> ends = ReceivedRecords("level_end");
  ASSERT_EQ(ends.size(), 1u);
  EXPECT_EQ(ends[0][result], "win");
  EXPECT_EQ(ends[0][mode], "Standard");
  EXPECT_EQ(ends[0][playersLevel], "10");
  EXPECT_EQ(ends[0][playedLevel], ReceivedRecords("level_start").back()[playedLevel]);
  EXPECT_GT(ends[0][duration], 90);
  EXPECT_EQ(ends[0]["online_status"], "online-wifi");
  EXPECT_EQ(game.CountInFile("event_reports.txt", ", won\n"), 1)
      << "a second service, which writes this file, must get the result, too";
}

// 15 records need two posts, and the first two tries fail.
TEST(Analytics, SendsAgain45SecondsAfterAFailureAnd30AfterASuccess) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  SendAllRecords(game);
  TrackNumbered(0, 15);
  constexpr int failures = 2;
  Faults::Of(Service::Analytics).FailNext(failures, 503);
  const auto countPosts = [arrivedBefore = ReceivedBundles().size()] {
    const int failed = failures - Faults::Of(Service::Analytics).Pending();
    const std::size_t arrived = ReceivedBundles().size() - arrivedBefore;
    return static_cast<std::size_t>(failed) + arrived;
  };

  std::vector<double> times;  // of the posts
  for (double now = 0; now < 170; now += 0.25) {
    game.Step(0.25);
    if (countPosts() > times.size()) times.push_back(now);
  }
  ASSERT_EQ(times.size(), 4u);
  EXPECT_NEAR(times[1] - times[0], 45, 1);
  EXPECT_NEAR(times[2] - times[1], 45, 1);
  EXPECT_NEAR(times[3] - times[2], 30, 1);
  game.Quit();
  EXPECT_EQ(game.CountInFile("crash_reports.txt", "HTTP status code: '503'"), 1);  // the next is only counted
}

// The records have the numbers 0 to 20, and number i has the text "page<i>.", so that each can be counted at
// the end. They are sent in bundles of at most ten, every 30 s. Urgent ones are sent immediately.
TEST(Analytics, DeliversEachRecordOnceOverPauseOfflineRestartAndKill) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  const auto trackUrgent = [](const char* text) {
    Tracker().SendGameEconomyEvent({.spendCurrency = "GE", .phylum = text, .sendImmediate = true});
  };

  // The player leaves the game for a minute before the first records are sent.
  TrackNumbered(0, 12);
  Engine::App::SimulateBackground(60);
  game.Pass(31);

  // The game restarts with waiting records, and with an urgent one that the server has refused.
  TrackNumbered(12, 16);
  Faults::Of(Service::Analytics).FailNext(1);
  trackUrgent("page16.");
  game.Step(), game.Step();
  ASSERT_TRUE(game.Restart());

  // The next records are made offline.
  game.SetOnline(false);
  TrackNumbered(17, 20);
  game.Pass(31);  // the loop that sends bundles saves the file, even offline
  game.SetOnline(true);

  // The game is killed before the slow server has answered.
  Faults::Of(Service::Analytics).SetDelay(20);
  trackUrgent("page20.");
  Sender().SaveIfDirty();  // as a level does when it begins
  Engine::Settings::Save();
  game.Kill();
  ASSERT_TRUE(game.Restart());
  SendAllRecords(game);

  for (int i = 0; i <= 20; ++i)
    EXPECT_EQ(game.CountInFile("analytics_records.txt", "\"page" + std::to_string(i) + ".\""), 1) << i;
  EXPECT_EQ(game.CountInFile("analytics_records.txt", R"("session_start","class":"background")"), 1)
      << "the player has come back from the background once";
}

TEST(Analytics, TheOldestRecordsAreDroppedWhenTheQueueIsFull) {
  const Engine::State state;
  const auto& queue = Sender().QueuedEvents();
  for (std::size_t i = 0; i < Sender().MAX_QUEUED_EVENTS + 5; ++i) Sender().Enqueue({.kingdom = "page_view"});
  EXPECT_EQ(queue.front().event_index, "5") << "the records 0 to 4 must be gone";
  // An urgent record goes to the front, and the next one drops the oldest of the others.
  Sender().SendImmediate({.eventType = "install"});
  Sender().Enqueue({.kingdom = "page_view"});
  EXPECT_EQ(queue.size(), Sender().MAX_QUEUED_EVENTS);
  EXPECT_EQ(queue[0].eventType, "install");
  EXPECT_EQ(queue[1].event_index, "7") << "the two new records must have replaced 5 and 6";
}

// A record of an older version can wait since before an update.
TEST(Analytics, RecordsOfDifferentVersionsAreSentApartAndMalformedOnesNotAtAll) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  SendAllRecords(game);
  const std::size_t before = ReceivedBundles().size();
  Tracker().SendEvent({.appVersion = "1.4.1", .kingdom = "old"});
  // This record has an amount without a currency.
  Tracker().SendEvent({.eventType = "economy", .kingdom = "malformed", .spendAmount = 5});
  Tracker().SendEvent({.kingdom = "new"});
  Tracker().SendEvent({.appVersion = "1.4.1", .kingdom = "old"});
  SendAllRecords(game);
  ASSERT_EQ(ReceivedBundles().size(), before + 2);
  EXPECT_EQ(Json::parse(ReceivedBundles()[before])["app_ver"], "1.4.1");
  EXPECT_EQ(Json::parse(ReceivedBundles()[before])["events"].size(), 2u);
  EXPECT_EQ(Json::parse(ReceivedBundles()[before + 1])["app_ver"], "1.07.12");
  EXPECT_EQ(ReceivedRecords("new").size(), 1u);
  EXPECT_TRUE(ReceivedRecords("malformed").empty());
}

// A record waits while the player changes to another account, and while the game restarts. It must still be
// sent with the old player's id and session.
TEST(Analytics, ARecordIsSentInTheNameOfThePlayerWhoCausedIt) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  SendAllRecords(game);
  const std::string oldPlayer = game.User().PlayFabUserId(), oldSession = game.User().SessionId;
  Tracker().SendPageViewEvent("old player's page");

  // The first change of account is refused, and the second one succeeds.
  game.Backend().SwitchToFacebookAccount({.accessToken = "refused"});
  game.Pass(1);
  SwitchToAccountOf("another device");
  ASSERT_TRUE(
      game.Until([&] { return game.User().PlayFabUserId() != oldPlayer && game.User().isCompletelyLoaded; }));
  game.User().SaveUserData();  // so that the game restarts with the new account
  ASSERT_TRUE(game.Restart());
  SendAllRecords(game);

  int oldRecords = 0;
  for (const std::string& text : ReceivedBundles())
    for (const Json bundle = Json::parse(text); const Json& record : bundle["events"]) {
      const bool isOld = record.value("phylum", "") == "old player's page";
      EXPECT_EQ(bundle["user_tag"], isOld ? oldPlayer : game.User().PlayFabUserId()) << record;
      EXPECT_EQ(bundle["group_tag"], isOld ? oldSession : game.User().SessionId) << record;
      oldRecords += isOld;
    }
  EXPECT_EQ(oldRecords, 1);
  // The class "background" marks a session that begins while the game is running.
  EXPECT_EQ(game.CountInFile("analytics_records.txt", R"("session_start","class":"background")"), 1)
      << "only the change of account that succeeded must begin a session";
}

// The player changes to another account and back. Each time, the tutorials begin anew, and reach their first
// two milestones: "0100" and "0200".
TEST(Analytics, EachAccountReportsTheMilestonesOfTheTutorialOnce) {
  ServicesGame game;
  game.withTutorials = true;
  ASSERT_TRUE(game.Begin());
  ASSERT_TRUE(game.Tap("StartScreen/Play"));
  ASSERT_TRUE(game.Until([] { return ServicesGame::CanTap("MetagameUI/Play"); }));
  const std::string deviceId = game.User().DeviceId();
  // The backend is slow. So the tutorials reach their milestones after the login, but before the account's
  // data arrives, which says whether the player has reported them before.
  Faults::Of(Service::Backend).SetDelay(0.5);
  SwitchToAccountOf("another device");
  game.Pass(5);
  SwitchToAccountOf(deviceId);
  game.Pass(5);
  SendAllRecords(game);

  std::string milestones;
  for (const Json& record : ReceivedRecords("ftue")) milestones += record.value("phylum", "") + ' ';
  EXPECT_EQ(milestones, "0100 0200 0100 0200 ")
      << "each of the two accounts must report its milestones once and in order";
}

// During a change of account, milestones of the tutorial wait until the new account's data is loaded and
// saved. Here that data is no JSON, which must not make them wait for ever.
TEST(Analytics, AMilestoneIsReportedEvenIfTheAccountsDataCanNotBeRead) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  QIV::Backend::BackendClient::Instance().Call("UpdateUserData", {{"Data", {{"UserData", "no JSON"}}}}, {},
                                               {});
  game.Play(1);
  SwitchToAccountOf(game.User().DeviceId());  // the same account, whose data is loaded anew
  game.Play(5);
  game.User().SaveUserData();  // ends the change of account

  QIV::FTUE::DataCortexFlowElementComponent::FireEvent(QIV::FTUE::DataCortexFTUEEvent::PlayButton5);
  EXPECT_EQ(Sender().QueuedEvents().back().phylum, "3600")
      << "this is the number of the milestone PlayButton5";
}

// The server refuses a whole bundle if one of its records has no time.
TEST(Analytics, AStoredBundleIsSentAgainWithoutTheRecordsThatWereRefused) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  const auto restoreBundle = [&](std::vector<DataCortexEventVO> records) {
    DataCortexBundleVO bundle = DataCortexBundleVO::CreateFor(game.User());
    bundle.events = std::move(records);
    game.Queue().EnqueueAction(util::ActionFactory::CreateActionForVO(
        QIV::Backend::SerializedActionVO{"DataCortexBundleVO", Engine::ToJsonText(bundle)}));
  };
  restoreBundle({{.kingdom = "without time"}});
  restoreBundle({{.eventTime = "T", .kingdom = "with time"}, {.kingdom = "without time"}});
  game.Pass(25);
  EXPECT_TRUE(ReceivedRecords("with time").empty()) << "the next try must come after 30 s";
  game.Pass(10);
  EXPECT_EQ(ReceivedRecords("with time").size(), 1u);
  EXPECT_EQ(game.Queue().ActionQueueCount(), 0) << "the bundle without a valid record must be dropped";
}

TEST(Analytics, AStoredBundleDoesNotContainTheServicesKey) {
  const Engine::State state;
  const DataCortexBundleVO bundle{.apiKey = "secret key"};
  EXPECT_EQ(Engine::ToJsonText(bundle).find("secret key"), std::string::npos);
}

// The attribution service hears which advertisement has brought a player. Content says which events it gets,
// and which of them only once: here the end of level 5 and the first purchase.
TEST(Attribution, ReportsSomeEventsOncePerPlayerAndOthersEveryTime) {
  using QIV::Backend::EventTrigger;
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  for (int start = 0; start < 2; ++start) {
    for (const int level : {4, 5, 5}) EventTrigger::LevelFinished(/*levelIndex=*/level - 1);
    EventTrigger::InAppPurchase(4.99, "USD");
    EventTrigger::CheckEventTrigger(QIV::Backend::EventTriggerEnum::InAppPurchase);  // without a price
    game.Step();
    game.Kill();
    ASSERT_TRUE(game.Restart());
  }
  const auto countReports = [&](const char* text) { return game.CountInFile("attribution.txt", text); };
  EXPECT_EQ(countReports("event level_5\n"), 1);
  EXPECT_EQ(countReports("event level_"), 1) << "level 4 must not be reported";
  EXPECT_EQ(countReports("event first_purchase\n"), 1);
  EXPECT_EQ(countReports("event purchase, revenue 4.99 USD\n"), 2);
  EXPECT_EQ(countReports("event purchase\n"), 2);
}

}  // namespace
}  // namespace com::kvib::qiv::service
