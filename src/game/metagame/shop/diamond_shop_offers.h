// What the gem shop sells now, worked out from the catalog, the running promotions and the store's prices.
#pragma once
#include <vector>

#include "game/player/records/shop_records.h"

namespace QIV::Metagame::UI {

inline constexpr std::string_view DiamondShopTag = "DiamondShop";
inline constexpr std::string_view realMoneyCode = "RM", gemsCode = "GE";

/// Sorted by the number of gems that the player gets, then by coins. The smallest offer is first.
std::vector<DiamondShopItemVO> GetDiamondShopOffers();
/// True for the daily gems.
inline bool IsFree(const DiamondShopItemVO& offer) {
  return offer.priceCurrency == realMoneyCode && offer.priceAmount == 0;
}
/// Rounds the discount to a multiple of 5. Returns 0 if a price is unknown.
int DiscountPercent(double newPrice, double oldPrice);

}  // namespace QIV::Metagame::UI
