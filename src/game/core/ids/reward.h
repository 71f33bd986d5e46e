// An amount of one kind of item. RewardService::GrantReward gives it to the player.
#pragma once
#include "engine/describe/description.h"
#include "game/core/ids/item_type.h"

namespace QIV {

struct Reward {
  static void Describe(Engine::Description<Reward>& d);
  std::string ToString() const {
    return "[Reward] itemType: " + std::string(Engine::NamesOf<ItemType>::Name(itemType)) +
           ", amount: " + std::to_string(amount) + ", itemId: " + itemId;
  }
  bool operator==(const Reward&) const = default;

  ItemType itemType = ItemType::Undefined;
  int amount = 0;        // for a pet: the number of its PetId
  std::string itemId{};  // the item's id in the catalog; may be empty
};

enum class RewardStatusEnum : std::int32_t { NotGrantableByClient, InventoryLimitReached, RewardGranted };

}  // namespace QIV
