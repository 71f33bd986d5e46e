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

/// Returns an event that runs between these days of March 2027. It has one reward, for a single item.
Json EventOfMarch(int from, int to, const std::string& id, const Json& changes = Json::object()) {
  Json event = {{"id", id},
                {"startDateUtc", "2027-03-0" + std::to_string(from) + "T00:00:00Z"},
                {"endDateUtc", "2027-03-0" + std::to_string(to) + "T00:00:00Z"},
                {"themeId", "Donut"},
                {"rewards", Json::array({{{"itemId", "CollectionEventCoins"}, {"cost", 1}}})}};
  event.update(changes);
  return event;
}

/// Replaces the events that the game has got from the backend.
void SetEvents(const std::vector<Json>& events) {
  Game::Event().DeserializeConfig(Json{{"activated", true}, {"collectionEvents", events}}.dump());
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

// Now is 1 March 2027.
TEST(CollectionEventService, ChoosesTheFirstEventInTheListThatRunsOrElseTheFirstFutureOne) {
  const Json noRewards = {{"rewards", Json::array()}};
  const struct {
    const char* name;
    std::vector<Json> events;
    const char* chosenId;
  } cases[] = {
      {"two events run",
       {EventOfMarch(3, 4, "future"), EventOfMarch(1, 3, "running"), EventOfMarch(1, 2, "also running")},
       "running"},
      {"no event runs",
       {EventOfMarch(5, 6, "first in list"), EventOfMarch(3, 4, "earlier")},
       "first in list"},
      {"the running event has no rewards",
       {EventOfMarch(1, 3, "running", noRewards), EventOfMarch(3, 4, "future")},
       "future"}};
  Game game;
  ASSERT_TRUE(game.Open());
  CrashReportsForTests reports;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    SetEvents(c.events);
    EXPECT_EQ(game.Event().Id(), c.chosenId);
  }
  EXPECT_EQ(reports.Take(), std::vector<std::string>{});
}

TEST(CollectionEventService, ReportsMistakesInItsConfigAndUsesWhatIsSound) {
  Game game;
  ASSERT_TRUE(game.Open());
  CrashReportsForTests reports;

  SetEvents({EventOfMarch(1, 3, "event", {{"startDateUtc", "today"}})});
  EXPECT_EQ(reports.Take(), std::vector<std::string>{"Collection event config start and/or end date is "
                                                     "broken! | \"today\" is not a date and time"});
  EXPECT_EQ(game.Event().Id(), "") << "an event without a date must be ignored";

  SetEvents({EventOfMarch(1, 3, "event", {{"themeId", "NoSuchTheme"}})});
  EXPECT_EQ(reports.Take(), std::vector<std::string>{"Collection event theme does not exists! | The theme "
                                                     "NoSuchTheme does not exists!"});
  EXPECT_EQ(game.Event().Id(), "event") << "an event must run even if its theme is unknown";
  EXPECT_EQ(game.Event().LocalizationPrefix(), "CollectionEventNone");

  for (const char* unreadable : {"", "null", R"({"activated":false,"collectionEvents":7})"}) {
    SCOPED_TRACE(unreadable);
    game.Event().DeserializeConfig(unreadable);
    EXPECT_EQ(reports.Take().size(), 1u);
    EXPECT_EQ(game.Event().Id(), "event") << "the last readable config must stay";
  }
}

TEST(CollectionEventService, IgnoresAllEventsUnlessTheConfigIsActivated) {
  Game game;
  ASSERT_TRUE(game.Open());
  const Json events = Json::array({EventOfMarch(1, 3, "event")});
  game.Event().DeserializeConfig(Json{{"activated", true}, {"collectionEvents", events}}.dump());
  EXPECT_EQ(game.Event().Id(), "event");
  game.Event().DeserializeConfig(Json{{"collectionEvents", events}}.dump());
  EXPECT_EQ(game.Event().Id(), "");
}

// An event is played in groups. The backend puts a player into one as soon as the game asks for it, and
// announces this with a message.
TEST(CollectionEventService, StartsWithinASecondAfterThePlayerHasReachedItsFirstLevel) {
  Game game;
  ASSERT_TRUE(game.OpenAt(Game::firstLevelIndex - 1));
  game.Pull();  // loads the messages
  EXPECT_FALSE(game.Event().IsAllowedToPlay());
  EXPECT_EQ(lib::message::MessageService::Instance().GetMessages().size(), 0u)
      << "a player below the event's first level must not be in a group";

  game.User().CurrentLevel = Game::firstLevelIndex;
  EXPECT_TRUE(game.Until([] { return Game::Event().IsAllowedToPlay(); }, /*seconds=*/1.2));
}

TEST(CollectionEventService, EndsByTheServersClockEvenIfTheClockOfTheDeviceIsWrong) {
  Game game;
  ASSERT_TRUE(game.Join());
  EXPECT_NEAR(game.Event().EventTimeLeft(), Game::untilTheEnd, 30);
  for (const std::int64_t daysAhead : {30, -30}) {
    SCOPED_TRACE(daysAhead);
    Engine::Clock::SetDeviceError(daysAhead * 86'400'000, 0);
    App::SimulateBackground(1);
    game.Play(1.2);
    EXPECT_TRUE(game.Event().IsAllowedToPlay());
    EXPECT_NEAR(game.Event().EventTimeLeft(), Game::untilTheEnd, 30);
  }

  App::SimulateBackground(Game::untilTheEnd);
  EXPECT_FALSE(game.Event().IsAllowedToPlay()) << "the event must be closed as soon as the player returns";
  game.Event().SubmitItems(5);
  game.Play(2);
  EXPECT_EQ(game.Event().EventTimeLeft(), -1);
  EXPECT_EQ(game.BalanceOnBackend("CI"), 0) << "items that are collected after the end must not count";
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

TEST(CollectionEventService, AWinLeadsToTheNextOfItsLevelsAndAfterTheLastToTheFirst) {
  Game game;
  ASSERT_TRUE(game.Open());
  SetEvents({EventOfMarch(1, 3, "two levels", {{"levels", {2001, 2002}}})});
  game.Event().SetLevelIndex(7);  // left over from an event with more levels, so this one begins anew
  for (const int expectedLevel : {2001, 2002, 2001}) {
    game.Event().LevelEnded(/*won=*/false);
    EXPECT_EQ(game.Event().CurrentLevelId(), expectedLevel) << "a lost level must be played again";
    game.Event().LevelEnded(/*won=*/true);
  }

  SetEvents({EventOfMarch(1, 3, "no levels")});
  EXPECT_EQ(game.Event().CurrentLevelId(), 0);
}

TEST(CollectionEventService, ARewardIsGrantedOnceAndOnlyForEnoughItems) {
  constexpr int cost = 100;  // of the first reward
  Game game;
  ASSERT_TRUE(game.Join());
  const int coinsWithReward = game.User().Coins.Value() + game.RewardAmount(0);
  game.Collect(cost - 1);
  EXPECT_FALSE(game.Event().IsAbleToCollectReward());
  EXPECT_TRUE(
      game.Claim(0).starts_with("Player is not allowed to collect [CollectionEventConfigRewardVO: "
                                "ItemId=CollectionEventCoins, Cost=100, "));

  game.Collect(1);
  EXPECT_EQ(game.Claim(0), "done");
  EXPECT_EQ(game.User().Coins.Value(), coinsWithReward);
  // After any new message, such as a life from a friend, the event reads the message about its group again.
  lib::message::MessageService::Instance().OnMessagesUpdated.CallListeners();
  EXPECT_NE(game.Claim(0), "done") << "the reward was already granted";

  game.Kill();
  ASSERT_TRUE(game.Open());
  game.Play(1);
  EXPECT_TRUE(game.Event().GetRewards().at(0).AlreadyClaimed);
  EXPECT_EQ(game.CoinsOnBackend(), coinsWithReward);
}

TEST(CollectionEventService, CountsEachItemOnceWhateverTheBackendAnswers) {
  const auto countItems = [] { return Game::Event().GetAmountOfTotalCollectedEventItems(); };
  Game game;
  ASSERT_TRUE(game.Join());
  game.Event().SubmitItems(0);
  game.Event().SubmitItems(-3);
  game.Collect(99);
  EXPECT_EQ(countItems(), 99);

  // The game sends the next item four times: two requests fail, and the answer to the third one gets lost.
  BackendFaults().FailNext(2);
  BackendFaults().LoseNextAnswers(1);
  game.Event().SubmitItems(1);
  EXPECT_EQ(game.Claim(0), "done") << "the claim must wait until the backend has the 100th item";

  // The backend answers SetLives with the whole inventory, in which the next five items are still missing.
  LivesService::Instance().SetLives(3);
  game.Collect(5);
  EXPECT_EQ(countItems(), 99 + 1 + 5);

  game.Kill();
  ASSERT_TRUE(game.Open());
  game.Play(1);
  EXPECT_EQ(countItems(), 99 + 1 + 5);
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

// The four rewards are coins, fireballs, gems and a pet. They cost 100, 150, 200 and 250 items.
TEST(CollectionEventService, GivesUnclaimedRewardsAtItsEndButNoPetThatThePlayerHas) {
  constexpr std::size_t coinReward = 0, fireballReward = 1, gemReward = 2, petReward = 3;
  constexpr const char* petOfTheEvent = "Pet165";
  Game game;
  ASSERT_TRUE(game.Join());
  const auto rewards = game.Event().GetRewards();
  const int gemsWithReward = game.User().Gems.Value() + game.RewardAmount(gemReward);
  const std::string id = game.Event().Id();

  // The player claims only the coins. The last 5 of 250 items are collected offline, and the game is killed
  // before it can send them.
  game.Collect(245);
  ASSERT_EQ(game.Claim(coinReward), "done");
  game.SetOnline(false);
  game.Event().SubmitItems(5);
  game.Kill();

  // At the next start, the event is over. The player gets the other rewards, but only once.
  game.Wait(Game::untilTheEnd);
  ASSERT_TRUE(game.Open());
  ASSERT_TRUE(game.EmptyQueue());
  EXPECT_EQ(
      Game::Manager::Instance().TakeRewardsToShow(),
      (std::vector{rewards[fireballReward].Reward, rewards[gemReward].Reward, rewards[petReward].Reward}));
  // The analytics must be told which event has finished.
  const auto& records = QIV::DataCortexSendEventService::Instance().QueuedEvents();
  const auto end = std::ranges::find(records, "finished", &action::vo::impl::DataCortexEventVO::kingdom);
  ASSERT_NE(end, records.end());
  EXPECT_EQ(end->className, id);
  game.Pull();  // must not bring the rewards again
  EXPECT_TRUE(Game::Manager::Instance().RewardsToShow().empty());
  EXPECT_EQ(game.User().Gems.Value(), gemsWithReward);
  EXPECT_EQ(game.GemsOnBackend(), gemsWithReward);
  EXPECT_TRUE(InventoryService::Instance().ContainsItem(petOfTheEvent));

  // In the next event, the player already has the pet. So its reward is a bundle of gems instead.
  App::SimulateBackground(Game::fromEndToStart);
  ASSERT_TRUE(game.Until([] { return Game::Event().IsAllowedToPlay(); }, 3));
  EXPECT_EQ(game.Event().GetAmountOfTotalCollectedEventItems(), 0);
  EXPECT_FALSE(game.Event().GetRewards()[coinReward].AlreadyClaimed);
  EXPECT_EQ(game.Event().GetRewards()[petReward].itemId, "CollectionEventFallback");
  EXPECT_EQ(game.Event().GetEventPetId(), QIV::ItemTypeStringExtension::ToPetId(petOfTheEvent))
      << "the event's screens must still show the pet";
  game.Collect(250);
  EXPECT_EQ(game.Claim(petReward), "done");
  EXPECT_EQ(game.User().Gems.Value(), gemsWithReward + game.RewardAmount(petReward));
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

TEST(CollectionEventService, TellsOfTheRewardsEvenIfThePlayerComesBackAfterMonths) {
  Game game;
  ASSERT_TRUE(game.Join());
  game.Collect(100);
  const std::vector coins{game.Event().GetRewards()[0].Reward};
  game.Quit();
  game.Wait(25 * 7 * Game::day);
  ASSERT_TRUE(game.Open());
  ASSERT_TRUE(game.EmptyQueue());
  EXPECT_EQ(Game::Manager::Instance().TakeRewardsToShow(), coins);
}

// When an event is over, the game asks the backend for the rewards. Here the player changes to another
// account before the answer comes.
TEST(CollectionEventService, IgnoresTheRewardsOfAPastEventAfterAChangeOfAccount) {
  Game game;
  ASSERT_TRUE(game.Join());
  game.Collect(100);

  // Offline, the request stays in the queue. The game learns that the event is over from a new list of
  // events, and asks for the rewards when it loads the messages.
  game.SetOnline(false);
  const Json alreadyOver = EventOfMarch(/*from=*/1, /*to=*/1, game.Event().Id());  // now is 1 March, 10:00
  SetEvents({alreadyOver});
  lib::message::MessageService::Instance().Load();
  lib::message::MessageService::Instance().Load();
  EXPECT_EQ(game.Queue().ActionQueueCount(), 1) << "the second load must not ask again";

  game.Event().Clear();                    // the player changes to another account
  Engine::Clock::Skip(Game::untilTheEnd);  // so that the event is over for the backend, too
  game.SetOnline(true);                    // the backend answers with the rewards
  game.Pass(5);
  EXPECT_EQ(game.Queue().ActionQueueCount(), 0);
  EXPECT_TRUE(Game::Manager::Instance().RewardsToShow().empty());
  EXPECT_FALSE(game.Event().IsCollectionEventRunning());
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

TEST(CollectionEventService, AFailedJoinIsTriedAgainOnlyWhenTheMessagesAreLoadedAgain) {
  Game game;
  game.Wait(2 * Game::day);  // the backend has no event now, so it lets nobody join
  ASSERT_TRUE(game.OpenAt(Game::firstLevelIndex));
  // Counts the requests to join in the five seconds after `cause`.
  const auto countJoins = [&game](const std::function<void()>& cause) {
    int sent = 0, runningBefore = 0;
    cause();
    for (int frame = 0; frame < 5 * 60; ++frame) {
      const int running =
          static_cast<int>(game.Queue().Running<action::PlayFabJoinCollectionEventAction>().size());
      sent += std::max(running - runningBefore, 0);
      runningBefore = running;
      game.Step();
    }
    EXPECT_EQ(game.Queue().ActionQueueCount(), 0);
    EXPECT_FALSE(game.Event().IsAllowedToPlay()) << "the join must have failed";
    return sent;
  };
  EXPECT_EQ(countJoins([] { SetEvents({EventOfMarch(1, 9, "unknown to the backend")}); }), 1);
  EXPECT_EQ(countJoins([] { lib::message::MessageService::Instance().Load(); }), 1);
}

TEST(CollectionEventService, InvitesNobodyBeforeThePlayerHasConnectedToFacebook) {
  Game game;
  ASSERT_TRUE(game.Join());
  std::string refusal;
  game.Event().InviteFriends([&](const std::string& error) { refusal = error; });
  EXPECT_EQ(refusal, "No config found or not logged into facebook");
}

// Ann invites Bob, who plays on a second profile, and Pippa, a character of the game. The ranking shows how
// many items each has collected. In it, whoever plays at the moment is called "me".
TEST(CollectionEventService, AnInvitedPlayerAndAnInvitedCharacterJoinThePlayersGroup) {
  Game game;
  // Bob connects to Facebook, so that Ann finds him there. He hasn't reached the event's first level yet.
  ASSERT_TRUE(game.OpenAt(Game::firstLevelIndex - 1, "bob"));
  ASSERT_TRUE(Connect(game));

  // Ann plays. The backend links her account with Facebook, but both of its answers get lost on the way to
  // her game. She must be able to invite friends all the same.
  ASSERT_TRUE(game.Join("ann"));
  BackendFaults().LoseNextAnswers(2);
  ASSERT_TRUE(Connect(game));
  game.Collect(30);
  ASSERT_TRUE(Invite(game, "Bob"));

  // Bob plays. His invitation waits until he has reached the event's first level.
  ASSERT_TRUE(game.Open("bob"));
  game.Play(1);
  EXPECT_TRUE(Game::Manager::Instance().ShowLevelNotReachedWarningPopup);
  game.User().CurrentLevel = Game::firstLevelIndex;
  game.Play(2);
  EXPECT_FALSE(Game::Manager::Instance().ShowLevelNotReachedWarningPopup);
  EXPECT_EQ(Ranking(), "Ann 30, me 0");
  game.Collect(30);
  EXPECT_EQ(Ranking(), "me 30, Ann 30");

  // Ann plays, and invites Pippa, who accepts. Within a day, Pippa collects 6 items six times.
  ASSERT_TRUE(game.Open("ann"));
  game.Play(1);
  EXPECT_EQ(Ranking(), "me 30, Bob 30");
  ASSERT_TRUE(Invite(game, "Pippa"));
  App::SimulateBackground(Game::day);
  game.Pass(35);  // Pippa accepts now, and 30 s later brings what she has collected meanwhile
  game.Pull();
  EXPECT_EQ(Ranking(), "Pippa 36, me 30, Bob 30");
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

// Pippa answers an invitation for most of a day, but only while the game runs. So if Ann plays just once a
// week, Pippa gives the last answers to an invitation when the next event has begun.
TEST(CollectionEventService, ACharacterJoinsInEachEventEvenIfThePlayerPlaysOnceAWeek) {
  for (const double secondsBeforeInvitation : {5, 600}) {
    SCOPED_TRACE(secondsBeforeInvitation);
    Game game;
    ASSERT_TRUE(game.Join("ann"));
    ASSERT_TRUE(Connect(game));
    for (int week = 0; week < 2; ++week) {
      game.Pass(secondsBeforeInvitation);
      ASSERT_TRUE(Invite(game, "Pippa"));
      game.Pass(25);
      game.Pull();
      EXPECT_EQ(Ranking(), "me 0, Pippa 0");
      game.Quit();
      game.Wait(7 * Game::day);
      ASSERT_TRUE(game.Open("ann"));
    }
  }
}

// Ann has invited Pippa, and Bob has invited Otis. When Bob invites Pippa, too, nobody may lose what the
// others have collected. So the two groups become one.
TEST(CollectionEventService, ACharacterBringsHerGroupWhenAnotherPlayerInvitesHer) {
  Game game;
  ASSERT_TRUE(game.Join("ann"));
  ASSERT_TRUE(Connect(game));
  ASSERT_TRUE(Invite(game, "Pippa"));
  game.Pass(45);  // she joins after 20 seconds, and brings the first items after 20 more
  ASSERT_TRUE(game.Join("bob"));
  ASSERT_TRUE(Connect(game));
  game.Collect(5);
  ASSERT_TRUE(Invite(game, "Otis"));
  game.Pass(605);  // he takes 300 seconds for each of the two
  ASSERT_TRUE(Invite(game, "Pippa"));
  game.Pass(25);
  game.Pull();
  EXPECT_EQ(Ranking(), "Otis 10, Pippa 6, me 5, Ann 0");
}

// Cleo invites all her friends: Ann, Bob and the game's characters. The characters accept before Ann and Bob
// play. Uses the event that players get, and not the test's own.
TEST(CollectionEventService, AFamilyAndAllCharactersFitIntoOneGroup) {
  Game game;
  game.Wait(3 * Game::day + 7 * Game::hour);  // from Monday to Thursday, when the event has begun
  for (const char* name : {"ann", "bob", "cleo"}) {
    ASSERT_TRUE(game.Begin(name, /*level=*/20));
    ASSERT_TRUE(Connect(game));
  }
  ASSERT_TRUE(Invite(game, /*name=*/""));  // everybody is picked
  game.Pass(2000);                         // the last character accepts after 30 minutes
  for (const char* name : {"ann", "bob"}) {
    ASSERT_TRUE(game.Restart(name));
    game.Play(1);
    ASSERT_TRUE(game.EmptyQueue());
  }
  EXPECT_EQ(Game::Event().GetParticipants().size(), 6u) << Ranking();
}

// Pippa collects 36 items within 15 hours. Ann closes the game before that, and opens it after the event's
// end.
TEST(CollectionEventService, WhatACharacterCollectsWhileTheGameIsClosedCountsForTheRewards) {
  Game game;
  ASSERT_TRUE(game.Join("ann"));
  ASSERT_TRUE(Connect(game));
  const QIV::Reward coins = game.Event().GetRewards().at(0).Reward;  // for 100 items
  ASSERT_TRUE(Invite(game, "Pippa"));
  game.Pass(25);
  game.Collect(100 - 36);

  game.Quit();
  game.Wait(7 * Game::day);
  ASSERT_TRUE(game.Open("ann"));
  ASSERT_TRUE(game.EmptyQueue());
  EXPECT_EQ(Game::Manager::Instance().RewardsToShow(), std::vector{coins});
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
