#include "game/player/economy/reward_service.h"

#include "game/player/player_device.h"

namespace com::kvib::qiv::service {
namespace {

using PlayersRewards = PlayerTest;

TEST_F(PlayersRewards, TheClientGrantsOnlyWhatTheCatalogAllows) {
  LogIn();
  const char* upToThree = R"({"grantableByClient":true,"inventoryLimit":3})";
  // The catalog has the rules for fireballs under "PowerUpFireball", but the player owns "Fireball" items.
  // Only a player who already has 3 is refused: with 2, the whole reward is granted.
  Catalog().UpdateItems(
      std::vector<PlayFab::CatalogItem>{{.ItemId = "PowerUpFireball", .CustomData = upToThree},
                                        {.ItemId = "AimLineExtension", .CustomData = upToThree},
                                        {.ItemId = "AdditionalLauncherSlot"}});
  Inventory().UpdateItems({{.ItemId = "Fireball", .ItemInstanceId = "1", .RemainingUses = 3},
                           {.ItemId = "AimLineExtension", .ItemInstanceId = "2", .RemainingUses = 2}});
  using enum QIV::ItemType;
  using enum QIV::RewardStatusEnum;
  const struct {
    QIV::ItemType type;
    QIV::RewardStatusEnum expectedStatus;
    std::string_view queuedAction;                  // the request to the backend. Empty: nothing is granted
  } cases[] = {{Coins, RewardGranted, "AddCoins"},  // this and the next two need no rule in the catalog
               {XP, RewardGranted, "AddXP"},
               {Lives, RewardGranted, "SetLives"},
               {AimLineExtension, RewardGranted, "GrantItem"},
               {PowerUpFireball, InventoryLimitReached, ""},
               {AdditionalLauncherSlot, NotGrantableByClient, ""},  // its rule doesn't allow it
               {Diamonds, NotGrantableByClient, ""},                // gems, which only the backend grants
               {DooberPet, NotGrantableByClient, ""}};
  TakeReports();  // forgets the crash reports of the login
  for (const auto& [type, expectedStatus, queuedAction] : cases) {
    const QIV::Reward reward{type, 2};
    SCOPED_TRACE(reward.ToString());
    const int before = Actions().ActionQueueCount();
    EXPECT_EQ(RewardService::GrantReward(reward), expectedStatus);
    EXPECT_EQ(Actions().ActionQueueCount() - before, !queuedAction.empty());
    EXPECT_TRUE(queuedAction.empty() || CountQueued(queuedAction) == 1);
    EXPECT_EQ(TakeReports().size(), expectedStatus == NotGrantableByClient ? 1u : 0u)
        << "only a reward that the game should never try to grant must be reported as a mistake";
  }
  Step();
  Restart();
  // The player began with 500 coins, no XP and 50 gems. Only the 2 coins and the 2 XP were granted.
  EXPECT_EQ(std::tuple(User().Coins.Value(), User().XP.Value(), User().Gems.Value()), std::tuple(502, 2, 50));
}

TEST_F(PlayersRewards, AClaimIsNeverQueuedAndARewardNeverAddedTwice) {
  RewardService& rewards = RewardService::Instance();
  // Reward "a" has been claimed, and "b" has not. Text that is no JSON must not change them.
  rewards.UpdateRewards(
      R"({"rewards":[{"Id":"a","ItemId":"X","Source":1,"RequestDate":"2027-01-01","ClaimDate":"2027-01-02"},
    {"Id":"b","ItemId":"X","Source":1,"RequestDate":"2027-01-03","ClaimDate":null}]})");
  rewards.UpdateRewards("{broken");
  EXPECT_TRUE(rewards.WasRewardAlreadyClaimed("a"));

  // Without a login, a claim must fail at once, and not wait in the queue.
  Texts failed;
  const auto onFail = [&](const vo::RewardVO* reward) {
    failed.push_back(reward ? reward->Id : "unknown reward");
  };
  rewards.ClaimNextPendingReward({}, onFail);
  rewards.ClaimReward("c", {}, onFail);
  EXPECT_EQ(failed, (Texts{"b", "unknown reward"}));
  EXPECT_EQ(Actions().ActionQueueCount(), 0);

  // "b" is there already, and a reward needs an id. So only "c" is added.
  for (const char* id : {"b", "", "c"})
    rewards.AddReward(
        {.Id = id, .ItemId = "X", .Source = data::RewardSource::DailyChallenge, .DateRequested = Now()});
  EXPECT_EQ(CountQueued("AddReward"), 1);
}

}  // namespace
}  // namespace com::kvib::qiv::service
