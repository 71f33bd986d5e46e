/*
 * Rewards take one of two paths here. GrantReward applies a reward on the client: it checks the
 * catalog's rules and the inventory limit, then hands the reward to UserService or LivesService.
 * The other path works with the backend's list, which UpdateRewards replaces as a whole and the
 * lookups read. Adding and claiming only send an action and leave that list as it is, so their
 * effect shows after a later UpdateRewards.
 */
#include "game/player/economy/reward_service.h"

#include <algorithm>

#include "engine/base/stack.h"
#include "engine/describe/json.h"
#include "game/backend/actions/reward_actions.h"
#include "game/backend/queue/action_service.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/user_service/user_service.h"
#include "platform/crash_reports.h"

namespace com::kvib::qiv::service {

namespace {
// Serves both adding and claiming, so the backend gets the same four fields in either case.
action::vo::PlayFabRewardVO ToRewardRequest(const vo::RewardVO& reward) {
  return {.Id = reward.Id,
          .ItemId = reward.ItemId,
          .Source = static_cast<int>(reward.Source),
          .RequestDate = Vexo::ToIso8601(reward.DateRequested)};
}
}  // namespace

QIV::RewardStatusEnum RewardService::GrantReward(const QIV::Reward& reward) {
  namespace Types = QIV::ItemTypeStringExtension;
  using QIV::ItemType, QIV::RewardStatusEnum;
  const ItemType type = reward.itemType;
  const std::string name(Engine::NamesOf<ItemType>::Name(type));
  // A refusal is reported as a crash, whereas a reached inventory limit below just returns its
  // status.
  const auto refuse = [](const std::string& reason) {
    Platform::ReportCrash("Failed granting reward", reason);
    return RewardStatusEnum::NotGrantableByClient;
  };

  // The rules for granting an item are in the catalog, under the name of its type: "PowerUpFireball", not
  // "Fireball".
  const auto& rules = CatalogService::Instance().GetItemData(name);
  // Currencies pass without the catalog's permission, but the limit below is still checked for
  // them.
  if (!rules.grantableByClient && !Types::IsCurrency(type))
    return refuse("Failed to grant '" + name + "' as it's reward status is NotGrantableByClient");
  // The limit is compared with the number owned before the grant: with a limit of 3, owning 2
  // passes and owning 3 doesn't. An item without a count is taken as 0 owned, and a limit of 0
  // means no limit.
  const int owned = InventoryService::Instance().GetRemainingUses(type).value_or(0);
  const bool hasLimit = rules.inventoryLimit != 0;
  if (hasLimit && owned >= rules.inventoryLimit) return RewardStatusEnum::InventoryLimitReached;

  auto& user = QIV::Backend::UserService::Instance();
  if (type == ItemType::Coins)
    user.AddCoins(reward.amount);
  else if (type == ItemType::XP)
    user.AddXP(reward.amount);
  else if (type == ItemType::Lives)
    LivesService::Instance().AddLives(reward.amount);
  else if (type == ItemType::Pet || Types::IsPowerUp(type) || Types::IsPreGameBoost(type))
    user.GrantItem(reward);
  else
    return refuse("Granting '" + name + "' is not implemented!");
  // Also the result when AddLives leaves the number as it was, because lives are unlimited or
  // already full.
  return RewardStatusEnum::RewardGranted;
}

void RewardService::UpdateRewards(std::string_view json) {
  if (json.empty()) return;
  vo::RewardsVO received;
  try {
    // Parse into a local object, so that an exception halfway leaves `rewards` untouched.
    Engine::FromJsonText(received, json);
  } catch (const std::exception& fault) {
    return Platform::ReportCrash("Error while deserializing RewardsVO", fault.what(), Engine::StackOfThrow());
  }
  // Pointers from FindReward and FirstPending are invalid from here on. The listeners run
  // afterwards, so they already see the new list.
  rewards = std::move(received);
  OnRewardsGotUpdated.CallListeners();
}

// The result points into `rewards`, so don't keep it past UpdateRewards or Clear. If an id occurs
// twice, the first entry counts.
const vo::RewardVO* RewardService::FindReward(std::string_view id) const {
  if (!rewards || id.empty()) return nullptr;
  const auto found = std::ranges::find(rewards->rewards, id, &vo::RewardVO::Id);
  return found == rewards->rewards.end() ? nullptr : &*found;
}

const vo::RewardVO* RewardService::FirstPending() const {
  if (!rewards) return nullptr;
  const auto found = std::ranges::find_if(rewards->rewards, &vo::RewardVO::IsPending);
  return found == rewards->rewards.end() ? nullptr : &*found;
}

// An unknown id gives false as well, so false doesn't prove that the reward is pending.
bool RewardService::WasRewardAlreadyClaimed(std::string_view id) const {
  const vo::RewardVO* reward = FindReward(id);
  return reward && !reward->IsPending();
}

bool RewardService::IsValidReward(const vo::RewardVO& reward) {
  return !reward.Id.empty() && !reward.ItemId.empty() && reward.Source != data::RewardSource::None &&
         reward.DateRequested != Vexo::minDateTime;
}

void RewardService::AddReward(const vo::RewardVO& reward) {
  if (!IsValidReward(reward))
    return Platform::ReportCrash("Tried to add a reward with invalid data!", reward.ToString());
  // This searches the last received list, where a reward that was just sent doesn't appear yet.
  if (ContainsReward(reward.Id))
    return Platform::ReportCrash("Tried to add a reward with an already existing id!", reward.ToString());
  ActionService::Instance().ExecuteImmediate(
      std::make_shared<action::PlayFabAddRewardAction>(ToRewardRequest(reward)));
}

void RewardService::ClaimReward(const vo::RewardVO& reward, Callback onSuccess, Callback onFail) {
  if (!IsValidReward(reward)) {
    Platform::ReportCrash("Tried to claim an invalid reward!", reward.ToString());
    if (onFail) onFail(&reward);
    return;
  }
  // Copy `reward` into the callbacks: the backend's answer may delete the original.
  auto claim = std::make_shared<action::PlayFabClaimRewardAction>(ToRewardRequest(reward));
  // Only callbacks that are set are wrapped, as calling an empty std::function throws. The pointer
  // they get refers to the lambda's own copy, so they must not keep it after the call.
  if (onFail) claim->RegisterErrorEvent([reward, onFail](const std::string&) { onFail(&reward); });
  if (onSuccess) claim->RegisterOnDoneCallback([reward, onSuccess] { onSuccess(&reward); });
  ActionService::Instance().ExecuteOutOfTurn(claim);
}

void RewardService::ClaimReward(std::string_view id, Callback onSuccess, Callback onFail) {
  if (const vo::RewardVO* reward = FindReward(id))
    ClaimReward(*reward, std::move(onSuccess), std::move(onFail));
  else if (onFail)
    onFail(nullptr);
}

// Until the list is updated, another call picks the same reward again.
void RewardService::ClaimNextPendingReward(Callback onSuccess, Callback onFail) {
  if (const vo::RewardVO* reward = FirstPending())
    ClaimReward(*reward, std::move(onSuccess), std::move(onFail));
  else if (onFail)
    onFail(nullptr);
}

}  // namespace com::kvib::qiv::service
