// Records of prices, and of what the shops offer.
#pragma once
#include <chrono>

#include "game/core/ids/pet_id.h"
#include "game/core/ids/pet_rarity.h"
#include "game/core/ids/reward.h"
#include "game/player/records/island_upgrade_records.h"

namespace QIV {

struct ItemPriceCurrency {
  ItemType currency = ItemType::Coins;  // or Diamonds
  std::uint32_t price = 0;
};

/// Rewards that are offered for a price.
struct Item {
  static void Describe(Engine::Description<Item>& d);
  float Price() const { return static_cast<float>(price) * (1 - discount / 100); }
  bool ContainsReward(ItemType type) const;
  int GetRewardAmount(ItemType type) const;

  ItemType currency = ItemType::Undefined;
  int price = 0;
  std::vector<Reward> reward;
  float discount = 0;  // percent
};

/// An entry of the pet shop.
struct PetItem {
  static void Describe(Engine::Description<PetItem>& d);
  static PetItem Default() { return {.price = -1}; }
  bool operator==(const PetItem& other) const { return id == other.id; }

  std::string name{};
  Backend::Data::PetData::PetId id{};
  Backend::Data::PetData::PetRarity rarity{};
  Currency currency = Currency::None;
  int price = 0;
};

}  // namespace QIV

namespace com::kvib::qiv::vo {

/// The price in gems for an amount of coins.
struct ConvertCoinsGemsVO {
  static void Describe(Engine::Description<ConvertCoinsGemsVO>& d);
  int Coins = 0, Gems = 0;
};

struct ConvertCoinsGemsTableVO {
  static void Describe(Engine::Description<ConvertCoinsGemsTableVO>& d);
  void AfterRead();
  std::vector<ConvertCoinsGemsVO> Table;  // sorted by Coins
};

/// An offer in the shop that sells coins and gems.
struct DiamondShopItemVO {
  std::string ToString() const;

  std::uint32_t gemAmount = 0, coinAmount = 0;
  std::string bannerId{}, itemId{};
  std::uint32_t priceAmount = 0;
  std::string priceCurrency{};
  std::uint32_t collectibleItemAmount = 0;
  bool isSpecialOffer = false;
  int discount = 0;                  // percent
  std::chrono::seconds countdown{};  // 0 or less: no countdown
  int tier = 0;                      // index among the offers of the same currency; selects the picture
};

struct PetDropTableVO {
  static void Describe(Engine::Description<PetDropTableVO>& d);
  int UnlockedAt = -1;  // the level from which these pets are offered
  std::vector<QIV::Backend::Data::PetData::PetId> Pets{};
};

struct PetCostsVO {
  static void Describe(Engine::Description<PetCostsVO>& d);
  QIV::Backend::Data::PetData::PetRarity Rarity{};
  int Cost = 0;
};

/// What upgrades and pets of each rarity cost, in coins.
struct RarityPricesVO {
  static void Describe(Engine::Description<RarityPricesVO>& d);
  std::vector<IslandUpgradeCostVO> IslandCosts;
  std::vector<PetCostsVO> PetCosts;
};

/// What a pet brings into a level.
struct PetBonusItems {
  static void Describe(Engine::Description<PetBonusItems>& d);
  std::vector<std::string> byRarity;  // one item id for each PetRarity
};

struct PetIDStringList {
  static void Describe(Engine::Description<PetIDStringList>& d);
  std::vector<std::string> Items;
};

}  // namespace com::kvib::qiv::vo

namespace QIV {
using namespace com::kvib::qiv::vo;
}
