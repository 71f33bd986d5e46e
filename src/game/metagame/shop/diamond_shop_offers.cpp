#include "game/metagame/shop/diamond_shop_offers.h"

#include <algorithm>
#include <cmath>

#include "game/player/economy/catalog_service.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/player/user_service/user_service.h"

namespace QIV::Metagame::UI {

using Backend::InAppPurchaseService, Backend::UserService;

namespace {

std::uint32_t AmountOf(const Vexo::PairList<std::uint32_t>& amounts, std::string_view code) {
  const std::uint32_t* amount = Vexo::FindValue(amounts, code);
  return amount ? *amount : 0;
}

/// Returns what a running promotion sells instead of `item`, or null.
const ItemVO* PromotedItem(const ItemVO& item) {
  UserService& user = UserService::Instance();
  for (const PromotionBundleData& bundle : user.CurrentAvailablePromotions())
    if (bundle.promotionKind == Promotion::DiamondShopOffer && bundle.itemIdToOverride == item.ItemId &&
        user.IsRunningPromotion(bundle))
      return CatalogService::Instance().GetItem(bundle.itemIdInCatalogue);
  return nullptr;
}

/// Sets the price in gems or real money. A free item has a price of 0 in real money, as IsFree expects.
void SetPrice(DiamondShopItemVO& offer, const ItemVO& item) {
  const bool costsMoney = item.ItemClass == InAppPurchaseService::InAppPurchaseItemClass;
  const bool costsGems = !costsMoney && Vexo::FindValue(item.VirtualCurrencyPrices, gemsCode);
  offer.priceCurrency = costsGems ? gemsCode : realMoneyCode;
  const bool isFree = !costsMoney && !costsGems;
  offer.priceAmount = isFree ? 0 : AmountOf(item.VirtualCurrencyPrices, offer.priceCurrency);
  if (item.VirtualCurrencyPrices.empty() && !item.HasTag("DailyReset"))  // daily gems are free
    Engine::Log::Warning("VirtualCurrencyPrices is null for item with id: " + item.ItemId);
}

/// Describes how the shop offers an item of the catalog. If a promotion sells something else instead,
/// describes that.
/// The currency codes are "CO" for coins, and "CI" for the items of a collection event.
DiamondShopItemVO OfferFor(const ItemVO& regular) {
  const ItemVO* promoted = PromotedItem(regular);
  const ItemVO& item = promoted ? *promoted : regular;
  DiamondShopItemVO offer{.gemAmount = AmountOf(item.BundledVirtualCurrencies, gemsCode),
                          .coinAmount = AmountOf(item.BundledVirtualCurrencies, "CO"),
                          .bannerId = CatalogService::Instance().GetItemData(regular.ItemId).banner,
                          .itemId = item.ItemId,
                          .collectibleItemAmount = AmountOf(item.BundledVirtualCurrencies, "CI"),
                          .isSpecialOffer = promoted != nullptr};
  SetPrice(offer, item);
  if (promoted) {
    const InAppPurchaseService& store = InAppPurchaseService::Instance();
    offer.discount =
        DiscountPercent(store.GetCurrencyValue(item.ItemId), store.GetCurrencyValue(regular.ItemId));
  }
  std::chrono::milliseconds timeLeft{};
  if (item.HasTag("DailyReset") && !UserService::Instance().IsDailyFreeDiamondsAllowed(timeLeft))
    offer.countdown = std::chrono::ceil<std::chrono::seconds>(timeLeft);
  return offer;
}

}  // namespace

std::vector<DiamondShopItemVO> GetDiamondShopOffers() {
  std::vector<DiamondShopItemVO> offers;
  for (const ItemVO& item : CatalogService::Instance().Items())
    if (item.HasTag(DiamondShopTag)) offers.push_back(OfferFor(item));
  std::ranges::stable_sort(offers, {}, [](const DiamondShopItemVO& offer) {
    return std::pair(offer.gemAmount, offer.coinAmount);
  });
  return offers;
}

int DiscountPercent(double newPrice, double oldPrice) {
  // Uses whole thousandths, because a `double` can't hold a price such as 0.99 exactly. The small error could
  // change how the discount is rounded.
  const double newThousandths = std::round(newPrice * 1000), oldThousandths = std::round(oldPrice * 1000);
  if (newThousandths <= 0 || oldThousandths <= 0) return 0;
  const double percent = std::nearbyint((oldThousandths - newThousandths) * 100 / oldThousandths);
  return 5 * static_cast<int>(std::nearbyint(percent / 5));
}

}  // namespace QIV::Metagame::UI
