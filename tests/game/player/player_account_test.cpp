// The record and the economy in the whole game, against the embedded backend.
#include <filesystem>

#include "engine/app/app.h"
#include "engine/system/device.h"
#include "engine/system/http.h"
#include "engine/system/settings.h"
#include "engine/ui/text.h"
#include "game/backend/backend_service.h"
#include "game/player/economy/doobering_service.h"
#include "game/player/economy/reward_service.h"
#include "game/player/player_device.h"
#include "game/util/script_localization.h"
#include "game/util/time_helper.h"
#include "game/whole_game.h"
#include "platform/addresses.h"
#include "platform/faults.h"
#include "platform/notifications/notifications.h"
#include "platform/provided.h"

namespace QIV::Backend {
namespace {

class RecordWithBackend : public testing::Test {
 protected:
  static UserService& User() { return PlayerDevice::User(); }
  static auto& Lives() { return PlayerDevice::Lives(); }

  void SetUp() override {
    Start();
    User().CurrentLevel = 10;  // the first levels start by themselves
    User().SaveUserData();
    EmptyTheQueue();
    Start();
  }
  void TearDown() override { EXPECT_EQ(game.Errors(), std::vector<std::string>{}); }

  void Start(const std::string& profile = "player") {
    ASSERT_TRUE(game.Start(profile));
    EmptyTheQueue();
  }
  void EmptyTheQueue() {
    game.Step();
    ASSERT_TRUE(game.Until([] { return PlayerDevice::Actions().ActionQueueCount() == 0; }));
  }
  /// Adds the reward of the first challenge.
  void WinAReward() {
    RewardService::Instance().AddReward({.Id = "tutorial:UFO",
                                         .ItemId = "DailyChallengeTutorialReward",
                                         .Source = RewardSource::DailyChallenge,
                                         .DateRequested = PlayerDevice::Now()});
    EmptyTheQueue();
  }
  /// Returns coins, gems, lives and the uses of each item.
  static std::map<std::string, int> Holdings() {
    std::map<std::string, int> holdings{{"CO", User().Coins}, {"GE", User().Gems}, {"EN", Lives().Lives}};
    for (const auto& item : PlayerDevice::Inventory().Items()) holdings[item.ItemId] = item.RemainingUses;
    return holdings;
  }
  void ExpectTheBackendToAgree() {
    EmptyTheQueue();
    const auto local = Holdings();
    ServiceLocator::GetBackendService()->UpdateCombinedPlayerInfo();
    EmptyTheQueue();
    EXPECT_EQ(local, Holdings());
  }

  WholeGame game;
};

// The game asks the backend for the account's data. Before the answer arrives, the player gets 20 coins and
// today's free gems.
TEST_F(RecordWithBackend, ALateAnswerWithOlderDataTakesNothingBack) {
  const int coins = User().Coins;
  Engine::HttpRoute::Respond answerThePull;
  {
    const Engine::HttpRoute slow(Platform::Addresses::Backend() + "/Client/GetPlayerCombinedInfo",
                                 [&](const Engine::HttpCall&, Engine::HttpRoute::Respond respond) {
                                   answerThePull = std::move(respond);
                                 });
    ServiceLocator::GetBackendService()->UpdateCombinedPlayerInfo();
    ASSERT_TRUE(game.Until([&] { return answerThePull != nullptr; }));
  }
  User().AddCoins(20);
  ASSERT_TRUE(game.Until([] { return !PlayerDevice::Actions().HasPendingInventoryChanges(); }));
  User().LastDailyDiamondsGrantedTimestamp = PlayerDevice::Now();
  const std::string olderGrant = R"({"LastDailyDiamondsGrantedTimestamp":{"Value":"2027-02-28T10:00:00Z"}})";
  answerThePull(Engine::HttpReply::WithStatus(200, R"({"code":200,"data":{"InfoResultPayload":{"UserData":)" +
                                                       olderGrant + R"(,"UserVirtualCurrency":{"CO":)" +
                                                       std::to_string(coins) + "}}}}"));
  EmptyTheQueue();
  EXPECT_EQ(User().Coins, coins + 20);
  std::chrono::milliseconds untilTomorrow{};
  EXPECT_FALSE(User().IsDailyFreeDiamondsAllowed(untilTomorrow));
}

TEST_F(RecordWithBackend, DeviceAndBackendAgreeOnWhatIsEarnedBoughtAndUsed) {
  const int coins = User().Coins, gems = User().Gems;
  struct Watcher : Engine::Tracked {
    void Changed(int value) { shown.push_back(value); }
    std::vector<int> shown;
  } watcher;
  User().Coins.Get(&watcher, Engine::Listen<&Watcher::Changed>(&watcher));
  User().AddCoins(20);
  User().ConsumeCoins(100);
  User().AddCoins(5);
  watcher.shown.clear();
  ExpectTheBackendToAgree();
  for (const int shown : watcher.shown)
    EXPECT_EQ(shown, coins + 20 - 100 + 5) << "an earlier answer must not show an old balance";

  constexpr int petPrice = 100;
  const auto& boost = User().PreGameBoosts()[0];  // AimLineExtension
  const int boostPrice = static_cast<int>(boost.price), boostsBought = boost.amountToPurchase;
  User().PurchaseItem(boostPrice, boost.contentType, ItemType::Diamonds, {}, {}, /*buyAsBundle*/ true);
  User().PurchasePet(*PlayerDevice::Catalog().GetItem("Pet20"), {}, {});
  EXPECT_EQ(RewardService::GrantReward({ItemType::AimLineExtension, 2}), RewardStatusEnum::RewardGranted);
  EmptyTheQueue();
  EXPECT_TRUE(User().ConsumeItem(PlayerDevice::Inventory().GetItem(ItemType::AimLineExtension)));
  Lives().ConsumeLives(1);
  ExpectTheBackendToAgree();
  EXPECT_EQ(User().Coins.Value(), coins + 20 - 100 + 5 - petPrice);
  EXPECT_EQ(User().Gems.Value(), gems - boostPrice);
  EXPECT_EQ(Holdings()["AimLineExtension"], boostsBought + 2 - 1);
  EXPECT_TRUE(User().InventoryContainsPet(UserData::PetId{20}));

  // A purchase with a wrong price must be refused.
  bool refused = false;
  User().PurchaseItem(
      boostPrice + 1, ItemType::AimLineExtension, ItemType::Diamonds, {}, [&](auto&) { refused = true; },
      /*buyAsBundle=*/true);
  EmptyTheQueue();
  EXPECT_TRUE(refused);
  EXPECT_EQ(User().Gems.Value(), gems - boostPrice);
}

// Feeding a pet gives a random reward. Holdings returns the player's coins, gems, lives and items.
TEST_F(RecordWithBackend, AFeedingGrantsWhatItShowsAndAClaimPaysOnce) {
  auto expected = Holdings();
  const int xp = User().XP;
  DooberingService::Instance().FeedPet({});
  ASSERT_EQ(DooberingService::Instance().LatestGrants().size(), 1u);
  const Reward fed = DooberingService::Instance().LatestGrants().front();
  ExpectTheBackendToAgree();
  if (fed.itemType == ItemType::XP)
    EXPECT_EQ(User().XP.Value(), xp + fed.amount);
  else
    expected[std::string(ItemTypeStringExtension::ToPlayfabString(fed.itemType))] += fed.amount;
  EXPECT_EQ(Holdings(), expected);

  WinAReward();
  std::string outcomes;
  for (int claim = 0; claim < 2; ++claim) {
    RewardService::Instance().ClaimReward(
        "tutorial:UFO", [&](auto*) { outcomes += "paid "; }, [&](auto*) { outcomes += "refused"; });
    game.Play(0.5);
  }
  EXPECT_EQ(outcomes, "paid refused");
  EXPECT_NE(Holdings(), expected);
  ExpectTheBackendToAgree();
}

class OvertakenChange : public RecordWithBackend, public testing::WithParamInterface<void (*)()> {};

// The parameter is a change of coins or of lives. Its first answer is lost, and the reward is claimed before
// the change is sent again.
TEST_P(OvertakenChange, KeepsARewardThatWasClaimedBeforeItsAnswerCame) {
  WinAReward();
  Platform::Faults& faults = Platform::Faults::Of(Platform::Service::Backend);
  faults.LoseNextAnswers(1);
  GetParam()();
  auto expected = Holdings();
  ASSERT_TRUE(game.Until([&] { return faults.Pending() == 0; }));
  RewardService::Instance().ClaimReward("tutorial:UFO", {}, {});
  EmptyTheQueue();
  // The reward has 300 coins, 10 gems and a fireball.
  expected["CO"] += 300, expected["GE"] += 10, ++expected["Fireball"];
  EXPECT_EQ(Holdings(), expected);
  ExpectTheBackendToAgree();
}

INSTANTIATE_TEST_SUITE_P(Of, OvertakenChange,
                         testing::Values([] { PlayerDevice::User().AddCoins(4); },
                                         [] { PlayerDevice::Lives().ConsumeLives(1); }));

TEST_F(RecordWithBackend, ARewardArrivesEvenIfTheAnswerToItsClaimIsLost) {
  WinAReward();
  auto expected = Holdings();
  Platform::Faults::Of(Platform::Service::Backend).LoseNextAnswers(1);
  bool failed = false;
  RewardService::Instance().ClaimReward("tutorial:UFO", {}, [&](auto*) { failed = true; });
  ASSERT_TRUE(game.Until([&] { return failed; }));
  EmptyTheQueue();
  // The reward has 300 coins, 10 gems and a fireball.
  expected["CO"] += 300, expected["GE"] += 10, ++expected["Fireball"];
  EXPECT_EQ(Holdings(), expected);
}

TEST_F(RecordWithBackend, AfterAnExpiredSessionOnlyTheFirstClaimFails) {
  WinAReward();
  // A session ends after 24 hours. The refused claim makes the game log in again.
  Engine::Clock::Skip(25 * 3600);
  std::string outcomes;
  for (int claim = 0; claim < 2; ++claim) {
    RewardService::Instance().ClaimReward(
        "tutorial:UFO", [&](auto*) { outcomes += "paid"; }, [&](auto*) { outcomes += "refused "; });
    game.Play(0.5);
  }
  EXPECT_EQ(outcomes, "refused paid");
}

TEST_F(RecordWithBackend, EachLifeComesBackOnceAfter30MinutesAlsoAcrossRestarts) {
  Lives().ConsumeLives(2);
  EmptyTheQueue();
  // The first life comes back 1800 s after the loss, and the second 1800 s after that.
  for (const auto& [secondsClosed, expectedLives] : {std::pair{1700, 3}, {200, 4}, {1600, 4}, {200, 5}}) {
    game.Kill();
    game.Wait(secondsClosed);
    Start();
    EXPECT_EQ(Lives().Lives.Value(), expectedLives);
    ExpectTheBackendToAgree();
  }
}

TEST_F(RecordWithBackend, TheLivesTimerCountsDownAndBringsTheLifeBack) {
  using TimeHelper::FormatDuration;
  auto& symbol = Engine::World::Current().Make("Symbol");
  auto& text = Engine::World::Current().Make("Timer").Add<Engine::Text>();
  const auto drawn = [&] {
    Lives().DrawTimer(text, &symbol);
    return std::pair(text.Value(), symbol.ActiveSelf());
  };
  Lives().ConsumeLives(1);
  Engine::Clock::Skip(100);  // of the 1800 s that a life takes
  EXPECT_EQ(drawn(), std::pair(FormatDuration(1700), false));
  Engine::Clock::Skip(1701);
  EXPECT_EQ(drawn(), std::pair(Loc::ScriptLocalization::Misc::Full(), false));
  // With unlimited lives, the timer shows how long they last, and their symbol appears.
  constexpr int unlimitedSeconds = 3 * 3600 + 30;
  User().SetCheatUnlimitedLivesTime(PlayerDevice::Now(), unlimitedSeconds);
  EXPECT_EQ(drawn(), std::pair(FormatDuration(unlimitedSeconds), true));
}

TEST_F(RecordWithBackend, APausePlansTheNotificationsThatCallThePlayerBack) {
  struct Planned : Platform::INotifications {
    void RegisterForPush(const Engine::Listener<const std::string&>&) override {}
    void Schedule(const Platform::Notification& notification) override {
      times[notification.text] = notification.localTime;
    }
    void Cancel(int) override {}
    std::map<std::string, std::int64_t> times;
  };
  auto* planned = new Planned;
  Platform::Provided<Platform::INotifications>::Use(std::unique_ptr<Planned>(planned));
  constexpr int secondsToFeeding = 600, secondsPerLife = 1800, livesUsed = 4;
  // Starts at noon, so that no notification falls into the night.
  constexpr int noon = 12 * 3600;
  Engine::Clock::Skip(PlayerDevice::day -
                      Vexo::DateUtilities::GetCurrentLocalTimestamp() % PlayerDevice::day + noon);
  User().dooberingData.nextGrant = Vexo::DateUtilities::GetCurrentLocalTimestamp() + secondsToFeeding;
  Lives().ConsumeLives(livesUsed);
  Engine::App::SetPaused(true);

  namespace Texts = Loc::ScriptLocalization::Notifications;
  std::string petIsWaiting = Texts::Day3Return();
  petIsWaiting.replace(petIsWaiting.find("{0}"), 3,
                       Data::PetData::PetIdExtension::ToTranslation(UserData::PetId{3}));
  const std::pair<std::string, int> expected[] = {{Texts::PetFeeding(), secondsToFeeding},
                                                  {Texts::FullLives(), livesUsed * secondsPerLife},
                                                  {petIsWaiting, 3 * PlayerDevice::day},
                                                  {Texts::Day7Return(), 7 * PlayerDevice::day},
                                                  {Texts::Day14Return(), 14 * PlayerDevice::day}};
  const std::int64_t now =
      Vexo::DateUtilities::ConvertFromUnixTimestamp(Vexo::DateUtilities::GetCurrentLocalTimestamp())
          .time_since_epoch()
          .count();
  for (const auto& [text, seconds] : expected)
    EXPECT_NEAR(static_cast<double>(planned->times[text] - now) / 1000, seconds, 2) << text;
}

TEST_F(RecordWithBackend, AFriendsLifeIsAcceptedAndSentBack) {
  const std::string player = User().PlayFabUserId();
  Lives().ConsumeLives(2);
  EmptyTheQueue();
  Start("friend");
  Lives().SendLives({player});
  EmptyTheQueue();

  Start();
  bool accepted = false;
  Lives().AcceptAndSendLivesBack([&] { accepted = true; });
  ExpectTheBackendToAgree();
  EXPECT_TRUE(accepted);
  EXPECT_EQ(Lives().Lives.Value(), 4) << "3 lives were left, and one was accepted";
  using Messages = MessageService;
  EXPECT_TRUE(Messages::Instance().GetMessages().empty());
  Start("friend");
  EXPECT_TRUE(Messages::Instance().HasMessageOfType(Messages::MessageType::SendLives));
}

TEST_F(RecordWithBackend, AFriendsLifeCountsOnceIfTheGameIsKilledWhileItIsAccepted) {
  const std::string player = User().PlayFabUserId();
  Lives().ConsumeLives(3);
  EmptyTheQueue();
  Start("friend");
  Lives().SendLives({player});
  EmptyTheQueue();

  Start();
  Lives().AcceptAndSendLivesBack({});
  game.Kill();
  Start();
  EXPECT_EQ(Lives().Lives.Value(), 3) << "2 lives were left, and one was accepted";
  EXPECT_TRUE(MessageService::Instance().GetMessages().empty());
  ExpectTheBackendToAgree();
}

TEST_F(RecordWithBackend, AFeedingIsNotDueAgainAfterAKillInItsFrame) {
  DooberingService::Instance().FeedPet({});
  game.Kill();
  Start();
  EXPECT_GT(User().dooberingData.nextGrant, Vexo::DateUtilities::GetCurrentLocalTimestamp());
}

TEST_F(RecordWithBackend, AnEarlierAnswerDoesNotBringUsedItemsBack) {
  User().GrantItem({ItemType::AimLineExtension, 3});
  EmptyTheQueue();
  const auto uses = [] { return PlayerDevice::Inventory().GetRemainingUses(ItemType::AimLineExtension); };
  const int usesLeft = uses().value() - 2;
  Lives().ConsumeLives(1);  // its answer has the whole inventory, with all uses
  for (int use = 0; use < 2; ++use)
    User().ConsumeItem(PlayerDevice::Inventory().GetItem(ItemType::AimLineExtension));
  ASSERT_TRUE(game.Until([&] {
    EXPECT_EQ(uses(), usesLeft);
    return PlayerDevice::Actions().ActionQueueCount() == 0;
  }));
  ExpectTheBackendToAgree();
}

// The use of an item is not in the cache, as the disk was full. So after a restart the item is there again.
TEST_F(RecordWithBackend, AnItemThatWasUsedUpWhileTheDiskWasFullDisappearsAgain) {
  auto& inventory = PlayerDevice::Inventory();
  const auto extension = [&] { return inventory.GetItem(ItemType::AimLineExtension); };
  User().GrantItem({ItemType::AimLineExtension, 2});
  EmptyTheQueue();
  const ItemVO unused = *extension();
  User().ConsumeItem(extension(), {}, unused.RemainingUses);
  EmptyTheQueue();
  inventory.Items().push_back(unused);  // as it comes out of a cache that could not be written
  User().ConsumeItem(extension());
  EmptyTheQueue();
  EXPECT_FALSE(extension()) << "the item must be gone after the backend has refused its use";

  // The cache is written again as soon as there is room. Then the use is in it, even without the backend.
  inventory.Items().push_back(unused);
  inventory.CacheToDisk();
  Engine::Simulation::FillDisk(true);
  extension()->RemainingUses = 0;
  inventory.CacheToDisk();
  Engine::Simulation::FillDisk(false);
  game.Play(11);  // the cache is written again 10 s after a failure
  game.Kill();
  game.Launch();
  Engine::Device::SetNetwork(Engine::Reachability::None);
  ASSERT_TRUE(game.Load());
  EXPECT_EQ(PlayerDevice::Inventory().GetRemainingUses(ItemType::AimLineExtension), 0);
}

// The account is used on two devices. "tablet" is the other one: it gets this device's id, and with it the
// same account.
TEST_F(RecordWithBackend, AnOlderSaveTakesNeitherUpgradesNorUnlimitedLivesFromAnotherDevice) {
  const std::string deviceId = User().DeviceId();
  const auto minors = []() -> auto& { return PlayerDevice::Islands().GetIslandUpgradeUserData(0)->Minor; };
  User().SaveUserData();  // waits in the queue file
  game.Kill();
  game.Wait(60);

  game.Launch("tablet");
  Engine::Settings::SetText(UserData::SETTINGS_DEVICE_ID_KEY, deviceId);
  ASSERT_TRUE(game.Load());
  minors().push_back("minor1");
  User().SaveUserData();
  EmptyTheQueue();
  game.Kill();
  Start();
  EXPECT_EQ(minors(), std::vector<std::string>{"minor1"});

  // This device gets unlimited lives, and the tablet saves later without them.
  User().SetCheatUnlimitedLivesTime(PlayerDevice::Now(), 3600);
  User().SaveUserData({.onlySaveOffline = true});
  game.Kill();
  game.Wait(60);
  Start("tablet");
  User().SaveUserData();
  EmptyTheQueue();
  Start();
  EXPECT_TRUE(User().HasUnlimitedLivesAvailable());
  User().SaveUserData();
  EmptyTheQueue();

  // The tablet has the newer record, but doesn't know of the unlimited lives.
  for (const bool onlineAtStart : {true, false}) {
    SCOPED_TRACE(onlineAtStart ? "online at the start" : "offline at the start");
    game.Kill();
    game.Wait(60);
    game.Launch("tablet");
    Engine::Device::SetNetwork(Engine::Reachability::None);
    ASSERT_TRUE(game.Load());
    User().TargetUnlimitedLivesDateTime = Vexo::minDateTime;
    User().SaveUserData();
    if (onlineAtStart) {
      game.Kill();
      game.Launch("tablet");
    }
    Engine::Device::SetNetwork(Engine::Reachability::WiFi);
    ASSERT_TRUE(game.Load());
    ServiceLocator::GetBackendService()->ReLoginToPlayFab(/*showSpinner=*/false);  // no-op if logged in
    EmptyTheQueue();
    EXPECT_TRUE(User().HasUnlimitedLivesAvailable());
  }
}

TEST_F(RecordWithBackend, TheAccountComesBackAfterALostFileAndOnASecondDevice) {
  const std::string account = User().PlayFabUserId(), deviceId = User().DeviceId();
  const auto playUpTo = [&](int level) {
    User().ToNextLevel(level);
    User().LostLevels = level;
    User().SaveUserData();
    EmptyTheQueue();
    game.Kill();
    game.Wait(60);
  };
  const auto expectProgress = [&](int level) {
    EXPECT_EQ(User().PlayFabUserId(), account);
    EXPECT_EQ(User().CurrentLevel, level);
    EXPECT_EQ(User().LostLevels, level);
  };
  // This device loses its save file.
  playUpTo(15);
  std::filesystem::remove(game.Folder() + "/user_data.dat");
  Start();
  expectProgress(15);

  // Another device gets the same device id, and with it the same account.
  playUpTo(16);
  game.Launch("tablet");
  Engine::Settings::SetText(UserData::SETTINGS_DEVICE_ID_KEY, deviceId);
  ASSERT_TRUE(game.Load());
  expectProgress(16);
  playUpTo(18);
  Start();
  expectProgress(18);
}

}  // namespace
}  // namespace QIV::Backend
