#include "game/player/economy/reward_service.h"

#include "game/player/player_device.h"

namespace com::kvib::qiv::service {
namespace {

using PlayersRewards = PlayerTest;

TEST_F(PlayersRewards, TheClientGrantsOnlyWhatTheCatalogAllows) {
  LogIn();
  const char* upToThree = R"({"grantableByClient":true,"inventoryLimit":3})";
  Catalog().UpdateItems(
      std::vector<PlayFab::CatalogItem>{{.ItemId = "PowerUpFireball", .CustomData = upToThree},
                                        {.ItemId = "AimLineExtension", .CustomData = upToThree},
                                        {.ItemId = "AdditionalLauncherSlot"}});
  Inventory().UpdateItems({{.ItemId = "Fireball", .ItemInstanceId = "1", .RemainingUses = 3},
                           {.ItemId = "AimLineExtension", .ItemInstanceId = "2", .RemainingUses = 2}});
  using enum QIV::ItemType;
  using enum QIV::RewardStatusEnum;
  const std::tuple<QIV::ItemType, QIV::RewardStatusEnum, std::string_view> cases[] = {
      {Coins, RewardGranted, "AddCoins"},           {XP, RewardGranted, "AddXP"},
      {Lives, RewardGranted, "SetLives"},           {AimLineExtension, RewardGranted, "GrantItem"},
      {PowerUpFireball, InventoryLimitReached, ""}, {AdditionalLauncherSlot, NotGrantableByClient, ""},
      {Diamonds, NotGrantableByClient, ""},         {DooberPet, NotGrantableByClient, ""}};
  TakeReports();
  for (const auto& [type, status, action] : cases) {
    const QIV::Reward reward{type, 2};
    SCOPED_TRACE(reward.ToString());
    const int before = Actions().ActionQueueCount();
    EXPECT_EQ(RewardService::GrantReward(reward), status);
    EXPECT_EQ(Actions().ActionQueueCount() - before, !action.empty());
    EXPECT_TRUE(action.empty() || Waiting(action) == 1);
    EXPECT_EQ(TakeReports().size(), status == NotGrantableByClient ? 1u : 0u);
  }
  Step();
  Restart();
  EXPECT_EQ(std::tuple(User().Coins.Value(), User().XP.Value(), User().Gems.Value()), std::tuple(502, 2, 50));
}

TEST_F(PlayersRewards, AClaimIsNeverQueuedAndARewardNeverAddedTwice) {
  RewardService& rewards = RewardService::Instance();
  rewards.UpdateRewards(
      R"({"rewards":[{"Id":"a","ItemId":"X","Source":1,"RequestDate":"2027-01-01","ClaimDate":"2027-01-02"},
    {"Id":"b","ItemId":"X","Source":1,"RequestDate":"2027-01-03","ClaimDate":null}]})");
  rewards.UpdateRewards("{broken");
  EXPECT_TRUE(rewards.WasRewardAlreadyClaimed("a"));

  Texts failed;
  const auto onFail = [&](const vo::RewardVO* reward) { failed.push_back(reward ? reward->Id : "none"); };
  rewards.ClaimNextPendingReward({}, onFail);
  rewards.ClaimReward("c", {}, onFail);
  EXPECT_EQ(failed, (Texts{"b", "none"}));
  EXPECT_EQ(Actions().ActionQueueCount(), 0);

  for (const char* id : {"b", "", "c"})
    rewards.AddReward(
        {.Id = id, .ItemId = "X", .Source = data::RewardSource::DailyChallenge, .DateRequested = Now()});
  EXPECT_EQ(Waiting("AddReward"), 1);
}

}  // namespace
}  // namespace com::kvib::qiv::service
