// Answers requests for rewards that a player gets only once, or once a day.
#include <algorithm>

#include "platform/backend/call.h"

namespace Platform::Backend {

namespace {

constexpr const char* notAllowed = "\"NotAllowed\"";
/// Beyond this the oldest claimed reward is forgotten.
constexpr std::size_t mostRewards = 500;

Json::iterator FindReward(Json& rewards, const std::string& id) {
  return std::find_if(rewards.begin(), rewards.end(),
                      [&](const Json& reward) { return reward.at("Id") == id; });
}
bool IsClaimed(const Json& reward) { return !reward.at("ClaimDate").is_null(); }

std::string AddReward(Call& call) {
  call.CheckCatalog("Catalog");
  const Arguments reward = call.arguments.Object("Reward");
  const std::string& id = reward.Text("Id");
  const CatalogItem* item = call.title.FindItem(reward.Text("ItemId"));
  if (!item || item->kind != CatalogItem::Kind::Reward) return notAllowed;
  if (call.title.challenges && !call.title.challenges->HasReward(id, item->id, call.now)) return notAllowed;

  Json rewards = call.account->DataList(rewardsKey, "rewards");
  if (FindReward(rewards, id) == rewards.end()) {
    if (rewards.size() >= mostRewards) {
      const auto oldest = std::find_if(rewards.begin(), rewards.end(), IsClaimed);
      if (oldest == rewards.end()) return notAllowed;
      rewards.erase(oldest);
    }
    rewards.push_back({{"Id", id},
                       {"ItemId", item->id},
                       {"Source", reward.Int("Source", {.least = 1, .most = 100})},
                       {"RequestDate", reward.Text("RequestDate")},
                       {"ClaimDate", nullptr}});
  }
  return call.account->SetDataList(rewardsKey, "rewards", std::move(rewards)).dump();
}

/// Grants the item that was stored with the reward, whatever the request says.
std::string ClaimReward(Call& call) {
  call.CheckCatalog("Catalog");
  Json rewards = call.account->DataList(rewardsKey, "rewards");
  const auto reward = FindReward(rewards, call.arguments.Object("Reward").Text("Id"));
  if (reward == rewards.end() || IsClaimed(*reward)) return notAllowed;
  const CatalogItem* item = call.title.FindItem(reward->at("ItemId").get<std::string>());
  if (!item) return notAllowed;

  (*reward)["ClaimDate"] = DateText(call.now);
  Json result = Json::object();
  result["Items"] = call.account->Grant(*item);
  result["Rewards"] = call.account->SetDataList(rewardsKey, "rewards", std::move(rewards)).dump();
  return result.dump();
}

/// Grants an item that stays in the inventory, so that it can't be granted again.
std::string GrantKeptItemOnce(Call& call, const CatalogItem* item) {
  call.CheckCatalog("Catalog");
  if (!item || !item->kept) return Declined("NotAllowed");
  if (call.account->Owns(item->id)) return Declined("AlreadyGranted");
  return Granted(call.account->Grant(*item));
}

std::string GrantTreasureChest(Call& call) {
  const CatalogItem& item = call.Item("ItemId");
  return GrantKeptItemOnce(call, item.kind == CatalogItem::Kind::Chest ? &item : nullptr);
}

std::string GrantFTUEReward(Call& call) { return GrantKeptItemOnce(call, call.title.FindItem("FTUEReward")); }

std::string GrantDailyFreeDiamonds(Call& call) {
  call.CheckCatalog("Catalog");
  constexpr std::size_t dateLength = sizeof "2027-03-01" - 1;
  const std::string now = DateText(call.now), last = call.account->Data(dailyGrantKey).value_or("");
  const CatalogItem* item = call.title.FindItem(call.title.dailyItem);
  const bool due = item && last.substr(0, dateLength) != now.substr(0, dateLength);
  if (due) {
    call.account->Grant(*item);
    call.account->SetData(dailyGrantKey, now);
  }
  return Json{{"status", due},
              {"grantedItemId", due ? item->id : ""},
              {"lastDailyDiamondsGrantedTimestamp", due ? now : last}}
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
