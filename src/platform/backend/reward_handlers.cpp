// Answers requests for rewards that a player gets only once, or once a day.
#include <algorithm>

#include "platform/backend/call.h"

namespace Platform::Backend {

namespace {

constexpr const char* notAllowed = "\"NotAllowed\"";
/// Beyond this the oldest claimed reward is forgotten.
constexpr std::size_t maxRewards = 500;

Json::iterator FindReward(Json& rewards, const std::string& id) {
  return std::find_if(rewards.begin(), rewards.end(),
                      [&](const Json& reward) { return reward.at("Id") == id; });
}
bool IsClaimed(const Json& reward) { return !reward.at("ClaimDate").is_null(); }

/// Stores a reward that the player has won, and can claim later. Returns all stored rewards.
std::string AddReward(Call& call) {
  call.CheckCatalogName("Catalog");
  const Arguments reward = call.arguments.Object("Reward");
  const std::string& id = reward.Text("Id");
  const CatalogItem* item = call.title.FindItem(reward.Text("ItemId"));
  if (!item || item->kind != CatalogItem::Kind::Reward) return notAllowed;
  // The reward must belong to a current or recent challenge, or to the challenges' tutorial.
  if (call.title.challenges && !call.title.challenges->HasReward(id, item->id, call.now)) return notAllowed;

  Json rewards = call.account->UserDataList(rewardsKey, "rewards");
  if (FindReward(rewards, id) == rewards.end()) {
    if (rewards.size() >= maxRewards) {  // make room, but never drop a reward that can still be claimed
      const auto oldestClaimed = std::find_if(rewards.begin(), rewards.end(), IsClaimed);
      if (oldestClaimed == rewards.end()) return notAllowed;
      rewards.erase(oldestClaimed);
    }
    rewards.push_back({{"Id", id},
                       {"ItemId", item->id},
                       {"Source", reward.Int("Source", {.min = 1, .max = 100})},
                       {"RequestDate", reward.Text("RequestDate")},
                       {"ClaimDate", nullptr}});
  }
  return call.account->SetUserDataList(rewardsKey, "rewards", std::move(rewards)).dump();
}

/// Grants the item that was stored with the reward, whatever the request says.
std::string ClaimReward(Call& call) {
  call.CheckCatalogName("Catalog");
  Json rewards = call.account->UserDataList(rewardsKey, "rewards");
  const auto reward = FindReward(rewards, call.arguments.Object("Reward").Text("Id"));
  if (reward == rewards.end() || IsClaimed(*reward)) return notAllowed;
  const CatalogItem* item = call.title.FindItem(reward->at("ItemId").get<std::string>());
  if (!item) return notAllowed;

  (*reward)["ClaimDate"] = DateText(call.now);
  Json result = Json::object();
  result["Items"] = call.account->Grant(*item);
  // The game expects this list as a text.
  result["Rewards"] = call.account->SetUserDataList(rewardsKey, "rewards", std::move(rewards)).dump();
  return result.dump();
}

/// Grants an item that stays in the inventory, so that it can't be granted again. A null `item` is refused.
std::string GrantKeptItemOnce(Call& call, const CatalogItem* item) {
  call.CheckCatalogName("Catalog");
  if (!item || !item->kept) return Declined("NotAllowed");
  if (call.account->Owns(item->id)) return Declined("AlreadyGranted");
  return Granted(call.account->Grant(*item));
}

std::string GrantTreasureChest(Call& call) {
  const CatalogItem& item = call.RequireItem("ItemId");
  const bool isChest = item.kind == CatalogItem::Kind::Chest;
  return GrantKeptItemOnce(call, isChest ? &item : nullptr);
}

std::string GrantFTUEReward(Call& call) { return GrantKeptItemOnce(call, call.title.FindItem("FTUEReward")); }

/// Grants the daily item, unless the player got it today.
std::string GrantDailyFreeDiamonds(Call& call) {
  call.CheckCatalogName("Catalog");
  constexpr std::size_t dateLength = sizeof "2027-03-01" - 1;
  const std::string now = DateText(call.now), lastGrant = call.account->UserData(dailyGrantKey).value_or("");
  const CatalogItem* item = call.title.FindItem(call.title.dailyItem);
  const bool isDue = item && lastGrant.substr(0, dateLength) != now.substr(0, dateLength);
  if (isDue) {
    call.account->Grant(*item);
    call.account->SetUserData(dailyGrantKey, now);
  }
  return Json{{"status", isDue},
              {"grantedItemId", isDue ? item->id : ""},
              {"lastDailyDiamondsGrantedTimestamp", isDue ? now : lastGrant}}
      .dump();
}

}  // namespace

std::span<const Handler> RewardHandlers() {
  static constexpr Handler all[] = {
      {Handler::Function, "addReward", Access::Changes, &AddReward},
      {Handler::Function, "claimReward", Access::Changes, &ClaimReward},
      {Handler::Function, "grantTreasureChest", Access::Changes, &GrantTreasureChest},
      {Handler::Function, "grantFTUEReward", Access::Changes, &GrantFTUEReward},
      {Handler::Function, "grantDailyFreeDiamonds", Access::Changes, &GrantDailyFreeDiamonds},
  };
  return all;
}

}  // namespace Platform::Backend
