#include "game/events/collection/collection_event_service.h"

#include "game/core/time/time_provider_service.h"
#include "game/events/collection/collection_event_actions.h"
#include "game/events/collection/collection_game.h"
#include "game/metagame/dialogs/settings_ui.h"
#include "game/services/analytics/data_cortex_send_event_service.h"
#include "game/services/messages/message_service.h"
#include "game/services/social/facebook_service.h"
#include "game/util/script_localization.h"
#include "platform/crash_reports_for_tests.h"
#include "platform/notifications/embedded_notifications.h"

namespace com::kvib::qiv::service {
namespace {

using Engine::App, Engine::Json;
using Game = CollectionGame;
using Platform::Faults;

Faults& BackendFaults() { return Faults::Of(Platform::Service::Backend); }

/// Returns an event that runs between these days of March 2027.
Json EventOfDays(const std::string& id, int from, int to, const Json& changes = Json::object()) {
  Json event = {{"id", id},
                {"startDateUtc", "2027-03-0" + std::to_string(from) + "T00:00:00Z"},
                {"endDateUtc", "2027-03-0" + std::to_string(to) + "T00:00:00Z"},
                {"themeId", "Donut"},
                {"rewards", Json::array({{{"itemId", "CollectionEventCoins"}, {"cost", 1}}})}};
  event.update(changes);
  return event;
}

/// Returns the participants with their items: "Bob 30, me 5".
std::string Ranking() {
  std::string text;
  for (const auto& member : Game::Event().GetParticipants())
    text += (text.empty() ? "" : ", ") +
            (member.playfabId == Game::User().PlayFabUserId()
                 ? "me"
                 : lib::facebook::FacebookService::Instance().GetFbFirstNameById(member.facebookId)) +
            ' ' + std::to_string(member.collectedItems);
  return text;
}

testing::AssertionResult Connect(Game& game) {
  QIV::ServiceLocator::GetUIService()->GetUIContainer<QIV::SettingsUI>().Show(
      *QIV::ServiceLocator::GetGameService(), false);
  if (auto tapped = game.Tap("SettingsUI/Connect"); !tapped) return tapped;
  auto answered = game.Answer(Game::Kind::Login, "accept");
  game.Play(1);
  return answered ? game.EmptyQueue() : answered;
}

testing::AssertionResult Invite(Game& game, std::string_view name) {
  game.Event().InviteFriends([](const std::string& error) { ADD_FAILURE() << error; });
  auto answered = game.Answer(Game::Kind::Request, "send", name);
  game.Play(0.2);
  return answered;
}

// The dates are days of March 2027, and now is 1 March.
TEST(CollectionEventService, ChoosesTheFirstSoundEventAndReportsTheOthers) {
  Game game;
  ASSERT_TRUE(game.Open());
  CrashReportsForTests reports;
  const struct {
    const char* name;
    std::vector<Json> events;
    const char *chosenId, *report = nullptr;
  } cases[] = {
      {"two run", {EventOfDays("soon", 3, 4), EventOfDays("a", 1, 3), EventOfDays("b", 1, 2)}, "a"},
      {"none runs", {EventOfDays("late", 5, 6), EventOfDays("early", 3, 4)}, "late"},
      {"no rewards", {EventOfDays("a", 1, 3, {{"rewards", Json::array()}}), EventOfDays("b", 3, 4)}, "b"},
      {"a broken date",
       {EventOfDays("a", 1, 3, {{"startDateUtc", "today"}})},
       "",
       "Collection event config start and/or end date is broken! | \"today\" is not a date and time"},
      {"an unknown theme",
       {EventOfDays("a", 1, 3, {{"themeId", "donut"}})},
       "a",
       "Collection event theme does not exists! | The theme donut does not exists!"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    game.Event().DeserializeConfig(Json{{"activated", true}, {"collectionEvents", c.events}}.dump());
    EXPECT_EQ(game.Event().Id(), c.chosenId);
    EXPECT_EQ(reports.Take(), c.report ? std::vector<std::string>{c.report} : std::vector<std::string>{});
  }
  EXPECT_EQ(game.Event().LocalizationPrefix(), "CollectionEventNone");
  EXPECT_EQ(game.Event().CurrentLevelId(), 0) << "an event without levels must not have a current level";

  for (const char* broken : {"", "null", R"({"activated":false,"collectionEvents":7})"}) {
    game.Event().DeserializeConfig(broken);
    EXPECT_EQ(reports.Take().size(), 1u);
    EXPECT_EQ(game.Event().Id(), "a");
  }
  game.Event().DeserializeConfig(Json{{"collectionEvents", {EventOfDays("a", 1, 3)}}}.dump());
  EXPECT_EQ(game.Event().Id(), "") << "events must be ignored unless \"activated\" is set";
}

TEST(CollectionEventService, RunsByTheServersClockForPlayersWhoHaveReachedItsFirstLevel) {
  Game game;
  ASSERT_TRUE(game.OpenAt(Game::firstLevelIndex - 1));
  game.Pull();
  EXPECT_FALSE(game.Event().IsAllowedToPlay());
  EXPECT_FALSE(lib::message::MessageService::Instance().GetMessages().size());
  game.User().CurrentLevel = Game::firstLevelIndex;
  EXPECT_TRUE(game.Until([] { return Game::Event().IsAllowedToPlay(); }, 1.2));
  EXPECT_NEAR(game.Event().EventTimeLeft(), Game::untilTheEnd, 30);

  // A wrong clock of the device must not matter.
  for (const std::int64_t days : {30, -30}) {
    Engine::Clock::SetDeviceError(days * 86'400'000, 0);
    App::SimulateBackground(1);
    game.Play(1.2);
    EXPECT_TRUE(game.Event().IsAllowedToPlay());
    EXPECT_NEAR(game.Event().EventTimeLeft(), Game::untilTheEnd, 30);
  }

  // This event has the levels 2001 and 2002, which are repeated after the last one. Only a win leads to the
  // next.
  game.Event().SetLevelIndex(7);  // of an earlier event with more levels
  for (const int id : {2001, 2002, 2001}) {
    game.Event().LevelEnded(/*won=*/false);
    EXPECT_EQ(game.Event().CurrentLevelId(), id);
    game.Event().LevelEnded(/*won=*/true);
  }

  App::SimulateBackground(Game::untilTheEnd);
  EXPECT_FALSE(game.Event().IsAllowedToPlay()) << "the event must be closed as soon as the player returns";
  game.Event().SubmitItems(5);
  game.Play(2);
  EXPECT_EQ(game.Event().EventTimeLeft(), -1);
  EXPECT_EQ(game.BalanceOnBackend("CI"), 0) << "items that are collected after the end must not count";
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

// The first reward costs 100 collected items.
TEST(CollectionEventService, ARewardIsGrantedOnceAndOnlyForEnoughItems) {
  Game game;
  ASSERT_TRUE(game.Join());
  const int coins = game.User().Coins.Value() + game.RewardAmount(0);
  game.Event().SubmitItems(0), game.Event().SubmitItems(-3);
  game.Collect(99);
  EXPECT_FALSE(game.Event().IsAbleToCollectReward());
  EXPECT_TRUE(
      game.Claim(0).starts_with("Player is not allowed to collect [CollectionEventConfigRewardVO: "
                                "ItemId=CollectionEventCoins, Cost=100, "));

  // The claim waits for the item that is still on its way.
  BackendFaults().FailNext(2);
  BackendFaults().LoseNextAnswers(1);
  game.Event().SubmitItems(1);
  EXPECT_EQ(game.Claim(0), "done");
  EXPECT_EQ(game.User().Coins.Value(), coins);
  LivesService::Instance().SetLives(3);  // its answer still has the old count of items
  game.Collect(5);
  EXPECT_EQ(game.Event().GetAmountOfTotalCollectedEventItems(), 105);
  lib::message::MessageService::Instance().OnMessagesUpdated.CallListeners();  // as for a life from a friend
  EXPECT_NE(game.Claim(0), "done") << "the reward was already granted";

  game.Kill();
  ASSERT_TRUE(game.Open());
  game.Play(1);
  EXPECT_EQ(game.Event().GetAmountOfTotalCollectedEventItems(), 105);
  EXPECT_TRUE(game.Event().GetRewards().at(0).AlreadyClaimed);
  EXPECT_EQ(game.CoinsOnBackend(), coins);
}

TEST(CollectionEventService, AClaimNeverBringsBackCoinsThatThePlayerSpendsMeanwhile) {
  constexpr int spent = 100;
  Game game;
  ASSERT_TRUE(game.Join());
  game.Collect(100);
  const int coinsLeft = game.User().Coins.Value() - spent, reward = game.RewardAmount(0);
  BackendFaults().SetDelay(1);
  game.Event().GrantReward(game.Event().GetRewards()[0], {}, {});
  game.User().ConsumeCoins(spent);
  ASSERT_TRUE(game.Until([&] {
    EXPECT_TRUE(game.User().Coins.Value() == coinsLeft || game.User().Coins.Value() == coinsLeft + reward);
    return game.Queue().ActionQueueCount() == 0 || testing::Test::HasFailure();
  }));
  EXPECT_EQ(game.User().Coins.Value(), coinsLeft + reward);
}

// The four rewards cost 100, 150, 200 and 250 items. The third one is gems, and the last one a pet.
TEST(CollectionEventService, UnclaimedRewardsComeOnceAtTheEndAndGemsReplaceAPetThatThePlayerHas) {
  Game game;
  ASSERT_TRUE(game.Join());
  const auto rewards = game.Event().GetRewards();
  const int gems = game.User().Gems.Value() + game.RewardAmount(2);
  const std::string id = game.Event().Id();
  game.Collect(245);
  ASSERT_EQ(game.Claim(0), "done");
  game.SetOnline(false);
  game.Event().SubmitItems(5);  // the items outlive the kill, and the event
  game.Kill();
  game.Wait(Game::untilTheEnd);

  ASSERT_TRUE(game.Open());
  ASSERT_TRUE(game.EmptyQueue());
  EXPECT_EQ(Game::Manager::Instance().TakeRewardsToShow(),
            (std::vector{rewards[1].Reward, rewards[2].Reward, rewards[3].Reward}));
  // Analytics must hear which event has finished.
  const auto& records = QIV::DataCortexSendEventService::Instance().QueuedEvents();
  const auto end = std::ranges::find(records, "finished", &action::vo::impl::DataCortexEventVO::kingdom);
  ASSERT_NE(end, records.end());
  EXPECT_EQ(end->className, id);
  game.Pull();
  EXPECT_TRUE(Game::Manager::Instance().RewardsToShow().empty());
  EXPECT_EQ(game.User().Gems.Value(), gems);
  EXPECT_EQ(game.GemsOnBackend(), gems);
  EXPECT_TRUE(InventoryService::Instance().ContainsItem("Pet165"));

  // In the next event, the player has the pet already.
  App::SimulateBackground(Game::fromEndToStart);
  ASSERT_TRUE(game.Until([] { return Game::Event().IsAllowedToPlay(); }, 3));
  EXPECT_EQ(game.Event().GetAmountOfTotalCollectedEventItems(), 0);
  EXPECT_FALSE(game.Event().GetRewards()[0].AlreadyClaimed);
  // This bundle of gems replaces the pet.
  EXPECT_EQ(game.Event().GetRewards()[3].itemId, "CollectionEventFallback");
  EXPECT_EQ(game.Event().GetEventPetId(), QIV::ItemTypeStringExtension::ToPetId("Pet165"));
  game.Collect(250);
  EXPECT_EQ(game.Claim(3), "done");
  EXPECT_EQ(game.User().Gems.Value(), gems + game.RewardAmount(3));
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

TEST(CollectionEventService, AsksOnceForTheRewardsOfAnEndedEventAndForgetsThemWithTheAccount) {
  Game game;
  ASSERT_TRUE(game.Join());
  game.Collect(100);
  const auto reload = [] { lib::message::MessageService::Instance().Load(); };
  game.SetOnline(false);
  // Now there is no event. Each load of the messages would ask for the rewards of the last one.
  game.Event().DeserializeConfig(R"({"activated":true})");
  reload(), reload();
  EXPECT_EQ(game.Queue().ActionQueueCount(), 1) << "the second load must not ask again";

  // As in a change of account.
  game.Event().Clear();
  Engine::Clock::Skip(Game::untilTheEnd);
  game.SetOnline(true);
  game.Pass(5);
  EXPECT_FALSE(game.Event().IsCollectionEventRunning());
  EXPECT_TRUE(Game::Manager::Instance().RewardsToShow().empty());
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

TEST(CollectionEventService, AFailedJoinIsTriedAgainOnlyWhenTheMessagesAreLoadedAgain) {
  Game game;
  game.Wait(2 * Game::day);  // the backend has no event now
  ASSERT_TRUE(game.OpenAt(Game::firstLevelIndex));
  // Counts the requests to join in the 300 frames after `cause`.
  const auto countJoins = [&game](const std::function<void()>& cause) {
    int sent = 0;
    cause();
    for (int frame = 0, before = 0; frame < 300; ++frame, game.Step()) {
      const int now =
          static_cast<int>(game.Queue().Running<action::PlayFabJoinCollectionEventAction>().size());
      sent += std::max(now - std::exchange(before, now), 0);
    }
    EXPECT_EQ(game.Queue().ActionQueueCount(), 0);
    return sent;
  };
  EXPECT_EQ(countJoins([&] {
              game.Event().DeserializeConfig(
                  Json{{"activated", true}, {"collectionEvents", {EventOfDays("a", 1, 9)}}}.dump());
            }),
            1);
  EXPECT_EQ(countJoins([] { lib::message::MessageService::Instance().Load(); }), 1);
}

// Ann invites Bob, who plays on a second profile, and Pippa, a character of the game. The ranking shows how
// many items each has collected.
TEST(CollectionEventService, AnInvitationBringsTwoProfilesAndACharacterIntoOneGroup) {
  Game game;
  ASSERT_TRUE(game.OpenAt(Game::firstLevelIndex - 1, "bob"));
  ASSERT_TRUE(Connect(game));
  ASSERT_TRUE(game.Join("ann"));
  std::string refusal;
  game.Event().InviteFriends([&](const std::string& error) { refusal = error; });
  EXPECT_EQ(refusal, "No config found or not logged into facebook");
  BackendFaults().LoseNextAnswers(2);  // her account is linked, but her game isn't told
  ASSERT_TRUE(Connect(game));
  game.Collect(30);
  ASSERT_TRUE(Invite(game, "Bob"));

  // The invitation waits until Bob has reached the event's first level.
  ASSERT_TRUE(game.Open("bob"));
  game.Play(1);
  EXPECT_TRUE(Game::Manager::Instance().ShowLevelNotReachedWarningPopup);
  game.User().CurrentLevel = Game::firstLevelIndex;
  game.Play(2);
  EXPECT_FALSE(Game::Manager::Instance().ShowLevelNotReachedWarningPopup);
  EXPECT_EQ(Ranking(), "Ann 30, me 0");
  game.Collect(30);
  EXPECT_EQ(Ranking(), "me 30, Ann 30");

  ASSERT_TRUE(game.Open("ann"));
  game.Play(1);
  EXPECT_EQ(Ranking(), "me 30, Bob 30");
  ASSERT_TRUE(Invite(game, "Pippa"));
  App::SimulateBackground(Game::day);
  game.Pass(200);  // Pippa adds 6 items six times, little by little
  game.Pull();
  EXPECT_EQ(Ranking(), "Pippa 36, me 30, Bob 30");
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

// The event ends 38 hours after the start of the test, and the first notification comes 6 hours before that.
TEST(CollectionEventService, SchedulesNotificationsBeforeItsEndAndForTheNextEvent) {
  Game game;
  ASSERT_TRUE(game.OpenAt(Game::firstLevelIndex - 1));
  // Returns in how many hours the notifications with this text come.
  const auto scheduled = [](const char* term) {
    App::SetPaused(true);
    const Vexo::DateTime now = lib::time::TimeProviderService::Instance().DeviceTimeNow();
    std::vector<double> hours;
    for (const auto& notification : Platform::EmbeddedNotifications::Current()->Scheduled())
      if (notification.text == Loc::ScriptLocalization::Get(std::string("CollectionEventDonut/") + term))
        hours.push_back(
            std::round(double(notification.localTime - now.time_since_epoch().count()) / 1000 / Game::hour));
    App::SetPaused(false);
    return hours;
  };
  using Hours = std::vector<double>;
  EXPECT_EQ(scheduled("EndOfEventNotification"), Hours{}) << "the player hasn't reached the event's level";
  game.User().CurrentLevel = Game::firstLevelIndex;
  game.Play(2);
  EXPECT_EQ(scheduled("EndOfEventNotification"), Hours{32});
  EXPECT_EQ(scheduled("GeneralEventNotification"), Hours{});
  App::SimulateBackground(Game::untilTheEnd - Game::hour);
  EXPECT_EQ(scheduled("EndOfEventNotification"), Hours{});
  // The next event starts 129 hours after the end of this one, which was an hour ago.
  App::SimulateBackground(2 * Game::hour);
  game.Play(2);
  EXPECT_EQ(scheduled("GeneralEventNotification"), Hours{128});
  game.Quit();
  game.Wait(Game::day);
  ASSERT_TRUE(game.Open());
  EXPECT_EQ(scheduled("GeneralEventNotification"), Hours{104})
      << "a restart between two events must schedule the notification again";
}

}  // namespace
}  // namespace com::kvib::qiv::service
