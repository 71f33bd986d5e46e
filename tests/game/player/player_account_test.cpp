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
    deviceId = User().DeviceId();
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
  /// Starts the game on the player's other device. It gets the id of the first one, and with it the same
  /// account.
  void StartOnTablet() {
    game.Launch("tablet");
    Engine::Settings::SetText(UserData::SETTINGS_DEVICE_ID_KEY, deviceId);
    ASSERT_TRUE(game.Load());
    EmptyTheQueue();
  }
  /// Makes the backend keep the reward of the first daily challenge until the player claims it.
  void WinChallengeReward() {
    RewardService::Instance().AddReward({.Id = challengeRewardId,
                                         .ItemId = "DailyChallengeTutorialReward",
                                         .Source = RewardSource::DailyChallenge,
                                         .DateRequested = PlayerDevice::Now()});
    EmptyTheQueue();
  }
  /// Returns whether the backend has granted the reward.
  bool ClaimChallengeReward() {
    isClaimGranted.reset();
    const auto onAnswer = [this](bool isGranted) {
      return [this, isGranted](auto*) {
        EXPECT_FALSE(isClaimGranted) << "a claim must be answered only once";
        isClaimGranted = isGranted;
      };
    };
    RewardService::Instance().ClaimReward(challengeRewardId, /*onSuccess=*/onAnswer(true),
                                          /*onFail=*/onAnswer(false));
    EXPECT_TRUE(game.Until([this] { return isClaimGranted.has_value(); }));
    return isClaimGranted.value_or(false);
  }
  static std::map<std::string, int> WithChallengeReward(std::map<std::string, int> holdings) {
    holdings["CO"] += 300, holdings["GE"] += 10, ++holdings["Fireball"];
    return holdings;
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

  static constexpr const char* challengeRewardId = "tutorial:UFO";
  WholeGame game;
  std::string deviceId;
  std::optional<bool> isClaimGranted;  // empty until the backend has answered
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

// The DooberingService gives the player a random reward when a pet is fed.
TEST_F(RecordWithBackend, AFeedingGrantsTheRewardThatItShows) {
  auto expectedHoldings = Holdings();  // coins, gems, lives and items
  int expectedXp = User().XP;
  DooberingService::Instance().FeedPet({});
  ASSERT_EQ(DooberingService::Instance().LatestGrants().size(), 1u);
  const Reward shown = DooberingService::Instance().LatestGrants().front();
  ExpectTheBackendToAgree();

  if (shown.itemType == ItemType::XP)
    expectedXp += shown.amount;
  else
    expectedHoldings[std::string(ItemTypeStringExtension::ToPlayfabString(shown.itemType))] += shown.amount;
  EXPECT_EQ(User().XP.Value(), expectedXp);
  EXPECT_EQ(Holdings(), expectedHoldings);
}

TEST_F(RecordWithBackend, ARewardIsGrantedOnlyOnce) {
  WinChallengeReward();
  const auto expected = WithChallengeReward(Holdings());
  EXPECT_TRUE(ClaimChallengeReward());
  EXPECT_FALSE(ClaimChallengeReward());
  EXPECT_EQ(Holdings(), expected);
  ExpectTheBackendToAgree();
}

class ChangeWithLostAnswer : public RecordWithBackend, public testing::WithParamInterface<void (*)()> {};

// The player's coins or lives change. The backend's answer to that is lost, so the game sends the change
// again. Before it does, the player claims a reward. The second answer must not bring back the balance from
// before.
TEST_P(ChangeWithLostAnswer, DoesNotUndoARewardThatIsClaimedMeanwhile) {
  WinChallengeReward();
  Platform::Faults& faults = Platform::Faults::Of(Platform::Service::Backend);
  faults.LoseNextAnswers(1);
  const auto changeCoinsOrLives = GetParam();
  changeCoinsOrLives();
  const auto expected = WithChallengeReward(Holdings());
  ASSERT_TRUE(game.Until([&] { return faults.Pending() == 0; })) << "the answer must have been lost by now";

  EXPECT_TRUE(ClaimChallengeReward());
  EmptyTheQueue();
  EXPECT_EQ(Holdings(), expected);
  ExpectTheBackendToAgree();
}

INSTANTIATE_TEST_SUITE_P(Of, ChangeWithLostAnswer,
                         testing::Values([] { PlayerDevice::User().AddCoins(4); },
                                         [] { PlayerDevice::Lives().ConsumeLives(1); }));

TEST_F(RecordWithBackend, ARewardArrivesEvenIfTheAnswerToItsClaimIsLost) {
  WinChallengeReward();
  const auto expected = WithChallengeReward(Holdings());
  Platform::Faults::Of(Platform::Service::Backend).LoseNextAnswers(1);
  EXPECT_FALSE(ClaimChallengeReward()) << "the game can't know yet that the reward was granted";
  EmptyTheQueue();
  EXPECT_EQ(Holdings(), expected);
}

TEST_F(RecordWithBackend, AfterAnExpiredSessionOnlyTheFirstClaimFails) {
  WinChallengeReward();
  Engine::Clock::Skip(25 * 3600);  // a session ends after 24 hours
  EXPECT_FALSE(ClaimChallengeReward());
  game.Play(0.5);  // the refusal makes the game log in again
  EXPECT_TRUE(ClaimChallengeReward());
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

/// Remembers the planned notifications.
struct PlannedNotifications : Platform::INotifications {
  void RegisterForPush(const Engine::Listener<const std::string&>&) override {}
  void Schedule(const Platform::Notification& notification) override {
    using namespace Vexo::DateUtilities;
    const Vexo::DateTime now = ConvertFromUnixTimestamp(GetCurrentLocalTimestamp());
    const std::int64_t milliseconds = notification.localTime - now.time_since_epoch().count();
    secondsUntil[notification.text] = static_cast<double>(milliseconds) / 1000;
  }
  void Cancel(int) override {}
  std::map<std::string, double> secondsUntil;  // by text
};

TEST_F(RecordWithBackend, APausePlansTheNotificationsThatCallThePlayerBack) {
  auto* planned = new PlannedNotifications;
  Platform::Provided<Platform::INotifications>::Use(std::unique_ptr<PlannedNotifications>(planned));
  constexpr int secondsToFeeding = 600, secondsPerLife = 1800, livesUsed = 4;
  // Starts at noon, so that no notification falls into the night.
  constexpr int noon = 12 * 3600;
  Engine::Clock::Skip(PlayerDevice::day -
                      Vexo::DateUtilities::GetCurrentLocalTimestamp() % PlayerDevice::day + noon);
  User().dooberingData.nextGrant = Vexo::DateUtilities::GetCurrentLocalTimestamp() + secondsToFeeding;
  Lives().ConsumeLives(livesUsed);
  Engine::App::SetPaused(true);

  namespace Texts = Loc::ScriptLocalization::Notifications;
  constexpr UserData::PetId petOfNewPlayers{3};  // the text names this pet while the player has no other
  std::string petIsWaiting = Texts::Day3Return();
  petIsWaiting.replace(petIsWaiting.find("{0}"), 3,
                       Data::PetData::PetIdExtension::ToTranslation(petOfNewPlayers));
  const std::pair<std::string, int> expected[] = {{Texts::PetFeeding(), secondsToFeeding},
                                                  {Texts::FullLives(), livesUsed * secondsPerLife},
                                                  {petIsWaiting, 3 * PlayerDevice::day},
                                                  {Texts::Day7Return(), 7 * PlayerDevice::day},
                                                  {Texts::Day14Return(), 14 * PlayerDevice::day}};
  for (const auto& [text, seconds] : expected) EXPECT_NEAR(planned->secondsUntil[text], seconds, 2) << text;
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
  Lives().AcceptAndSendLivesBack(/*onDone=*/{});  // all lives that friends have sent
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
  const std::int64_t nextFeeding = User().dooberingData.nextGrant;
  EXPECT_GT(nextFeeding, Vexo::DateUtilities::GetCurrentLocalTimestamp());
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

// The cache file of the inventory can be out of date, for example if the disk was full. After a restart, the
// player then still has an item that the backend no longer knows.
TEST_F(RecordWithBackend, AnItemThatTheBackendNoLongerHasDisappearsWhenItIsUsed) {
  const auto item = [] { return PlayerDevice::Inventory().GetItem(ItemType::AimLineExtension); };
  User().GrantItem({ItemType::AimLineExtension, 2});
  EmptyTheQueue();
  const ItemVO unused = *item();
  User().ConsumeItem(item(), {}, /*amount=*/unused.RemainingUses);
  EmptyTheQueue();
  PlayerDevice::Inventory().Items().push_back(unused);  // as if it came from an old cache file

  User().ConsumeItem(item());
  EmptyTheQueue();
  EXPECT_FALSE(item()) << "the backend has refused the use, so the item must be gone";
}

TEST_F(RecordWithBackend, TheUseOfAnItemIsSavedOnceTheFullDiskHasRoomAgain) {
  User().GrantItem({ItemType::AimLineExtension, 2});
  EmptyTheQueue();
  PlayerDevice::Inventory().CacheToDisk();
  Engine::Simulation::FillDisk(true);
  PlayerDevice::Inventory().GetItem(ItemType::AimLineExtension)->RemainingUses = 0;
  PlayerDevice::Inventory().CacheToDisk();  // fails
  Engine::Simulation::FillDisk(false);
  game.Play(11);  // the game tries again 10 s after a failure

  game.Kill();
  game.Launch();
  Engine::Device::SetNetwork(Engine::Reachability::None);  // so that only the file can say it
  ASSERT_TRUE(game.Load());
  EXPECT_EQ(PlayerDevice::Inventory().GetRemainingUses(ItemType::AimLineExtension), 0);
}

// The account is used on two devices, the player's first one and a tablet. A save of the first device still
// waits in its queue while the player builds "minor1" on the tablet.
TEST_F(RecordWithBackend, AnOlderSaveThatArrivesLateKeepsTheUpgradesFromTheOtherDevice) {
  const auto minors = []() -> auto& { return PlayerDevice::Islands().GetIslandUpgradeUserData(0)->Minor; };
  User().SaveUserData();
  game.Kill();  // before the save is sent
  game.Wait(60);

  StartOnTablet();
  minors().push_back("minor1");
  User().SaveUserData();
  EmptyTheQueue();

  Start();  // sends the older save
  EXPECT_EQ(minors(), std::vector<std::string>{"minor1"});
}

// The player gets unlimited lives on one device. Then the other one, which doesn't know of them, saves.
TEST_F(RecordWithBackend, ANewerSaveFromTheOtherDeviceKeepsTheUnlimitedLivesOfThisOne) {
  User().SetCheatUnlimitedLivesTime(PlayerDevice::Now(), /*durationInSeconds=*/3600);
  User().SaveUserData({.onlySaveOffline = true});
  game.Kill();
  game.Wait(60);
  StartOnTablet();
  User().SaveUserData();
  EmptyTheQueue();

  Start();
  EXPECT_TRUE(User().HasUnlimitedLivesAvailable());
}

// The backend knows of the player's unlimited lives. The tablet doesn't, but has a newer save of its own.
TEST_F(RecordWithBackend, ALoginBringsUnlimitedLivesToADeviceWithANewerSave) {
  StartOnTablet();
  Start();
  User().SetCheatUnlimitedLivesTime(PlayerDevice::Now(), /*durationInSeconds=*/3600);
  User().SaveUserData();
  EmptyTheQueue();
  const auto saveOfflineOnTablet = [&] {
    game.Kill();
    game.Wait(60);
    game.Launch("tablet");
    Engine::Device::SetNetwork(Engine::Reachability::None);
    ASSERT_TRUE(game.Load());
    User().TargetUnlimitedLivesDateTime = Vexo::minDateTime;
    User().SaveUserData();
  };

  saveOfflineOnTablet();
  Engine::Device::SetNetwork(Engine::Reachability::WiFi);
  ServiceLocator::GetBackendService()->ReLoginToPlayFab(/*showSpinner=*/false);
  EmptyTheQueue();
  EXPECT_TRUE(User().HasUnlimitedLivesAvailable()) << "after a login in the running game";

  saveOfflineOnTablet();
  game.Kill();
  game.Launch("tablet");
  Engine::Device::SetNetwork(Engine::Reachability::WiFi);
  ASSERT_TRUE(game.Load());
  EmptyTheQueue();
  EXPECT_TRUE(User().HasUnlimitedLivesAvailable()) << "after a login at the start";
}

TEST_F(RecordWithBackend, TheAccountComesBackAfterALostFileAndOnASecondDevice) {
  const std::string account = User().PlayFabUserId();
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

  // The player goes on with the same account on a tablet, and comes back.
  playUpTo(16);
  StartOnTablet();
  expectProgress(16);
  playUpTo(18);
  Start();
  expectProgress(18);
}

}  // namespace
}  // namespace QIV::Backend
