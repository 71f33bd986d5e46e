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
const auto& Bundles() { return Platform::TrackingServer::Instance().Bundles(); }

std::vector<Json> Arrived(std::string_view kingdom) {
  std::vector<Json> records;
  for (const std::string& text : Bundles())
    for (const Json bundle = Json::parse(text); const Json& record : bundle["events"])
      if (record.value("kingdom", "") == kingdom) records.push_back(record);
  return records;
}

void TrackNumbered(int from, int to) {
  for (int i = from; i < to; ++i) Tracker().SendPageViewEvent("page" + std::to_string(i) + '.');
}

void Drain(ServicesGame& game) {
  for (int pass = 0; pass < 10 && !Sender().QueuedEvents().empty(); ++pass) game.Pass(30);
  ASSERT_TRUE(Sender().QueuedEvents().empty());
}

// A record is malformed if it lacks a key that its type needs.
TEST(AnalyticsRecord, IsPostedWithOnlyTheKeysThatItsTypeHas) {
  const Engine::State state;
  const struct {
    DataCortexEventVO record;
    const char* json;
    bool malformed = false;
  } cases[] = {
      {{.eventTime = "T", .kingdom = "k", .className = "c", .float1 = 0, .float3 = 0.1f, .spendAmount = 5},
       R"({"type":"event","event_datetime":"T","kingdom":"k","class":"c","float1":0.0,"float3":0.1})"},
      {{.eventType = "economy", .eventTime = "T", .spendCurrency = "GE", .experimentName = "x"},
       R"({"type":"economy","event_datetime":"T","spend_currency":"GE","spend_amount":0})"},
      {{.eventType = "economy", .eventTime = "T", .spendAmount = 5},
       R"({"type":"economy","event_datetime":"T"})",
       true},
      {{.eventType = "experiment", .eventTime = "T", .experimentName = "x"},
       R"({"type":"experiment","event_datetime":"T","experiment_name":"x"})",
       true},
      {{.eventType = "dau"}, R"({"type":"dau"})", true}};
  for (const auto& c : cases) {
    EXPECT_EQ(c.record.ToJson().dump(), c.json);
    EXPECT_EQ(c.record.IsMalformed(), c.malformed) << c.json;
  }
}

TEST(Analytics, SendsNothingDuringALevelAndAtMostTenRecordsAtATimeAfterIt) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  ASSERT_TRUE(game.EnterLevel());
  const std::size_t before = Bundles().size();
  TrackNumbered(0, 15);
  Tracker().SendDauTracking();  // normally sent at once
  game.Pass(95);
  ASSERT_TRUE(game.WinLevel());
  EXPECT_EQ(Bundles().size(), before);

  QIV::ServiceLocator::GetGameService()->StartMetagame(/*levelWon=*/false);
  ASSERT_TRUE(game.Until([] { return !Sender().IsEventSendingPaused(); }));
  Drain(game);
  // A bundle is what is sent at once. The first one must have ten records and say who plays.
  ASSERT_GE(Bundles().size(), before + 2);
  const Json first = Json::parse(Bundles()[before]);
  EXPECT_EQ(first["events"].size(), 10u);
  EXPECT_EQ(first["user_tag"], game.User().PlayFabUserId());
  EXPECT_EQ(first["group_tag"], game.User().SessionId);
  EXPECT_EQ(first["app_ver"], "1.07.12");
  for (const std::string& bundle : Bundles()) EXPECT_LE(Json::parse(bundle)["events"].size(), 10u);

  // The record of the level's end. The analytics service has its own names for the fields: "phylum" is the
  // outcome here, "class" the mode, "genus" the player's level, "species" the played level, and "float1" the
  // seconds that it took.
  const std::vector<Json> ends = Arrived("level_end");
  ASSERT_EQ(ends.size(), 1u);
  EXPECT_EQ(ends[0]["phylum"], "win");
  EXPECT_EQ(ends[0]["class"], "Standard");
  EXPECT_EQ(ends[0]["genus"], "10");
  EXPECT_EQ(ends[0]["online_status"], "online-wifi");
  EXPECT_GT(ends[0]["float1"], 90);
  EXPECT_EQ(Arrived("level_start").back()["species"], ends[0]["species"]);
  EXPECT_EQ(game.CountInFile("event_reports.txt", ", won\n"), 1);
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

// 15 records need two posts, and the first two tries fail.
TEST(Analytics, SendsAgain45SecondsAfterAFailureAnd30AfterASuccess) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  Drain(game);
  TrackNumbered(0, 15);
  Faults::Of(Service::Analytics).FailNext(2, 503);
  const auto posts = [before = Bundles().size()] {
    return 2 - Faults::Of(Service::Analytics).Pending() + (Bundles().size() - before);
  };
  std::vector<double> times;
  for (double now = 0; now < 170; now += 0.25) {
    game.Step(0.25);
    if (posts() > times.size()) times.push_back(now);
  }
  ASSERT_EQ(times.size(), 4u);
  EXPECT_NEAR(times[1] - times[0], 45, 1);
  EXPECT_NEAR(times[2] - times[1], 45, 1);
  EXPECT_NEAR(times[3] - times[2], 30, 1);
  game.Quit();
  EXPECT_EQ(game.CountInFile("crash_reports.txt", "HTTP status code: '503'"), 1);  // the next is only counted
}

// Record number i has the text "page<i>.", so that each can be counted at the end.
TEST(Analytics, DeliversEachRecordOnceOverPauseOfflineRestartAndKill) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  TrackNumbered(0, 12);
  Engine::App::SimulateBackground(60);
  game.Pass(31);  // some arrive
  TrackNumbered(12, 16);
  Faults::Of(Service::Analytics).FailNext(1);
  Tracker().SendGameEconomyEvent({.spendCurrency = "GE", .phylum = "page16.", .sendImmediate = true});
  game.Step(), game.Step();
  ASSERT_TRUE(game.Restart());

  game.SetOnline(false);
  TrackNumbered(17, 20);
  game.Pass(31);  // the loop that sends batches saves the file, even offline
  game.SetOnline(true);
  Faults::Of(Service::Analytics).SetDelay(20);
  Tracker().SendGameEconomyEvent({.spendCurrency = "GE", .phylum = "page20.", .sendImmediate = true});
  Sender().SaveIfDirty();  // as a level does when it begins
  Engine::Settings::Save();
  game.Kill();
  ASSERT_TRUE(game.Restart());
  Drain(game);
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
  Drain(game);
  const std::size_t before = Bundles().size();
  Tracker().SendEvent({.appVersion = "1.4.1", .kingdom = "old"});
  // This record has an amount without a currency.
  Tracker().SendEvent({.eventType = "economy", .kingdom = "malformed", .spendAmount = 5});
  Tracker().SendEvent({.kingdom = "new"});
  Tracker().SendEvent({.appVersion = "1.4.1", .kingdom = "old"});
  Drain(game);
  ASSERT_EQ(Bundles().size(), before + 2);
  EXPECT_EQ(Json::parse(Bundles()[before])["app_ver"], "1.4.1");
  EXPECT_EQ(Json::parse(Bundles()[before])["events"].size(), 2u);
  EXPECT_EQ(Arrived("new").size(), 1u);
  EXPECT_TRUE(Arrived("malformed").empty());
}

// A record waits while the player changes to another account. It must still be sent with the old id and
// session.
TEST(Analytics, ARecordIsSentInTheNameOfThePlayerWhoCausedIt) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  Drain(game);
  const std::string player = game.User().PlayFabUserId(), session = game.User().SessionId;
  TrackNumbered(0, 1);
  // A change that is refused must not matter.
  game.Backend().SwitchToFacebookAccount({.accessToken = "refused"});
  game.Pass(1);
  game.Backend().SwitchToFacebookAccount(
      {.deviceId = "another", .onLoggedIn = [] { ServicesGame::User().ForgetAccount("another"); }});
  ASSERT_TRUE(
      game.Until([&] { return game.User().PlayFabUserId() != player && game.User().isCompletelyLoaded; }));
  game.User().SaveUserData();
  ASSERT_TRUE(game.Restart());
  Drain(game);
  int oldEvents = 0;
  for (const std::string& text : Bundles())
    for (const Json bundle = Json::parse(text); const Json& event : bundle["events"]) {
      const bool isOld = event.value("phylum", "") == "page0.";
      EXPECT_EQ(bundle["user_tag"], isOld ? player : game.User().PlayFabUserId()) << event;
      EXPECT_EQ(bundle["group_tag"], isOld ? session : game.User().SessionId) << event;
      oldEvents += isOld;
    }
  EXPECT_EQ(oldEvents, 1);
  EXPECT_EQ(game.CountInFile("analytics_records.txt", R"("session_start","class":"background")"), 1)
      << "only the change of account that succeeded must begin a session";
}

// The player changes to another account and back. "0100" and "0200" are the first two milestones.
TEST(Analytics, EachAccountReportsTheMilestonesOfTheTutorialOnce) {
  ServicesGame game;
  game.withTutorials = true;
  ASSERT_TRUE(game.Begin());
  ASSERT_TRUE(game.Tap("StartScreen/Play"));
  ASSERT_TRUE(game.Until([] { return ServicesGame::CanTap("MetagameUI/Play"); }));
  Faults::Of(Service::Backend).SetDelay(0.5);  // the tutorials begin anew meanwhile
  for (const std::string& device : {std::string("another"), game.User().DeviceId()}) {
    game.Backend().SwitchToFacebookAccount(
        {.deviceId = device, .onLoggedIn = [&] { game.User().ForgetAccount(device); }});
    game.Pass(5);
  }
  Drain(game);
  std::string milestones;
  for (const Json& record : Arrived("ftue")) milestones += record.value("phylum", "") + ' ';
  EXPECT_EQ(milestones, "0100 0200 0100 0200 ")
      << "each account must report its milestones once and in order";
}

// During a change of account, milestones of the tutorial wait for the new account's data. Here that is no
// JSON, and the milestone must not wait for ever.
TEST(Analytics, AMilestoneIsReportedEvenIfTheAccountsDataCanNotBeRead) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  QIV::Backend::BackendClient::Instance().Call("UpdateUserData", {{"Data", {{"UserData", "no JSON"}}}}, {},
                                               {});
  game.Play(1);
  const std::string device = game.User().DeviceId();
  game.Backend().SwitchToFacebookAccount(
      {.deviceId = device, .onLoggedIn = [&] { game.User().ForgetAccount(device); }});
  game.Play(5);
  game.User().SaveUserData();
  QIV::FTUE::DataCortexFlowElementComponent::FireEvent(QIV::FTUE::DataCortexFTUEEvent::PlayButton5);
  EXPECT_EQ(Sender().QueuedEvents().back().phylum, "3600")
      << "this is the number of the milestone PlayButton5";
}

// A record without a time is refused.
TEST(Analytics, AStoredBundleIsSentAgainWithoutTheRecordsThatWereRefused) {
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  const auto restore = [&](std::vector<DataCortexEventVO> events) {
    DataCortexBundleVO bundle = DataCortexBundleVO::CreateFor(game.User());
    bundle.events = std::move(events);
    const std::string stored = Engine::ToJsonText(bundle);
    EXPECT_EQ(stored.find(bundle.apiKey), stored.npos);
    game.Queue().EnqueueAction(util::ActionFactory::CreateActionForVO(
        QIV::Backend::SerializedActionVO{"DataCortexBundleVO", stored}));
  };
  restore({{.kingdom = "without time"}});
  restore({{.eventTime = "T", .kingdom = "stored"}, {.kingdom = "without time"}});
  game.Pass(25);  // the server refuses the whole bundle, and the next try comes after 30 s
  EXPECT_TRUE(Arrived("stored").empty());
  game.Pass(10);
  EXPECT_EQ(Arrived("stored").size(), 1u);
  EXPECT_EQ(game.Queue().ActionQueueCount(), 0);
}

// Content says which events are reported, and which of them only once: here the first purchase and the end of
// a level. Indices begin at 0, so index 4 is level 5.
TEST(Attribution, ReportsSomeEventsOncePerPlayerAndOthersEveryTime) {
  using QIV::Backend::EventTrigger;
  ServicesGame game;
  ASSERT_TRUE(game.Begin());
  for (int start = 0; start < 2; ++start) {
    EventTrigger::LevelFinished(3);
    EventTrigger::LevelFinished(4);
    EventTrigger::LevelFinished(4);
    EventTrigger::InAppPurchase(4.99, "USD");
    EventTrigger::CheckEventTrigger(QIV::Backend::EventTriggerEnum::InAppPurchase);
    game.Step();
    game.Kill();
    ASSERT_TRUE(game.Restart());
  }
  EXPECT_EQ(game.CountInFile("attribution.txt", "event level_"), 1);
  EXPECT_EQ(game.CountInFile("attribution.txt", "event level_5\n"), 1);
  EXPECT_EQ(game.CountInFile("attribution.txt", "event first_purchase\n"), 1);
  EXPECT_EQ(game.CountInFile("attribution.txt", "event purchase, revenue 4.99 USD\n"), 2);
  EXPECT_EQ(game.CountInFile("attribution.txt", "event purchase\n"), 2);
}

}  // namespace
}  // namespace com::kvib::qiv::service
