// UserService: unlimited lives, pre-game boosts, the daily gems and promotions.
#include <algorithm>
#include <climits>

#include "game/core/time/time_provider_service.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/records/backend_settings.h"
#include "game/player/user_service/user_service.h"

namespace QIV::Backend {

namespace {

/// Whether the player has bought the promotion (a special offer). `purchased` names each promotion by its
/// main item, even if the player has bought its fallback item.
bool HasBoughtPromotion(const PromotionBundleData& promotion, const std::vector<PromotionDetail>& purchased) {
  return std::ranges::any_of(purchased, [&](const PromotionDetail& bought) {
    // The same item may have been bought in an earlier promotion, which had other dates.
    const bool isWithinDates =
        bought.DateUtc >= promotion.StartTimeUTC && bought.DateUtc <= promotion.EndTimeUTC;
    return bought.ItemId == promotion.itemIdInCatalogue && (promotion.IsFlexiblePromotion() || isWithinDates);
  });
}

/// Whether the player already owns what the promotion sells.
bool OwnsOfferedItem(const PromotionBundleData& promotion) {
  auto& inventory = InventoryService::Instance();
  const auto ownsPetInBundle = [&](const std::string& itemId) {
    return inventory.ContainsItem(CatalogService::Instance().GetPetItemReward(itemId));
  };
  // Players who own the pet of an ExclusivePetOffer are offered its fallback item instead.
  const bool sellsFallback =
      promotion.promotionKind == Promotion::ExclusivePetOffer && ownsPetInBundle(promotion.itemIdInCatalogue);
  const std::string& offered =
      sellsFallback ? promotion.fallbackItemIdInCatalogue : promotion.itemIdInCatalogue;
  if (offered.empty()) return true;  // there is no fallback item, so nothing is left to offer
  return inventory.ContainsItem(offered) || ownsPetInBundle(offered);
}

}  // namespace

bool UserService::HasUnlimitedLivesAvailable() const { return TargetUnlimitedLivesDateTime > ServerNow(); }

std::chrono::milliseconds UserService::TimeLeftForUnlimitedLives() const {
  return TargetUnlimitedLivesDateTime - ServerNow();
}

/// Unlimited lives can only be extended, never shortened.
bool UserService::TryUpdateUnlimitedLivesTargetDate(Vexo::DateTime end) {
  if (end < ServerNow() || end < TargetUnlimitedLivesDateTime) return false;
  TargetUnlimitedLivesDateTime = end;
  return true;
}

void UserService::SetCheatUnlimitedLivesTime(Vexo::DateTime purchaseTime, int durationInSeconds) {
  TryUpdateUnlimitedLivesTargetDate(purchaseTime + std::chrono::seconds(durationInSeconds));
}

/// Looks up in the catalog what each boost costs that players can buy before a level. Each is sold in a
/// bundle, for gems or for coins.
void UserService::UpdatePreGameBoosters() {
  const CatalogService& catalog = CatalogService::Instance();
  preGameBoosts = {};
  for (std::size_t i = 0; i < preGameBoosts.size(); ++i) {
    const std::string id = BackendSettings::PlayFabPreGameBoosterIdentifier[i];
    const ItemVO* bundle = catalog.GetItem(id + BackendSettings::PlayFabBundlePurchaseSuffix);
    if (!bundle || !catalog.GetItem(id)) continue;  // this boost isn't for sale, so its entry stays empty
    const auto* gems = Vexo::FindValue(bundle->VirtualCurrencyPrices, BackendSettings::PlayFabGemsCurrency);
    const auto* coins = Vexo::FindValue(bundle->VirtualCurrencyPrices, BackendSettings::PlayFabCoinsCurrency);
    const std::uint32_t* price = gems ? gems : coins;
    preGameBoosts[i] = {.currency = gems ? Currency::HardCurrency : Currency::SoftCurrency,
                        .price = price ? *price : 0,
                        .contentType = ItemTypeStringExtension::ToItemType(id),
                        .amountToPurchase = static_cast<int>(bundle->BundledItems.size()),
                        .playfabId = bundle->ItemId,
                        .displayName = bundle->ItemId,
                        .grantedInGamePlus = catalog.GetPreGameBoostData(id).grantedInGamePlus};
  }
}

bool UserService::IsDailyFreeDiamondsAllowed(std::chrono::milliseconds& timeLeft) const {
  using std::chrono::days, std::chrono::floor;
  const Vexo::DateTime now = ServerNow();
  const bool allowed = floor<days>(now) != floor<days>(LastDailyDiamondsGrantedTimestamp);
  timeLeft = allowed ? std::chrono::milliseconds(0) : floor<days>(now) + days(1) - now;
  return allowed;
}

bool UserService::HasRunningPromotion() {
  return std::ranges::any_of(CurrentAvailablePromotions(), [this](const PromotionBundleData& promotion) {
    return IsRunningPromotion(promotion);
  });
}

/// Whether the game offers the promotion (a special offer) now. A promotion has fixed dates or is flexible. A
/// flexible one starts for each player when this function is first called after its level was reached, and
/// then runs for flexiblePromotionTime.
bool UserService::IsRunningPromotion(const PromotionBundleData& promotion) {
  const Vexo::DateTime now = ServerNow();
  const Promotion kind = promotion.promotionKind;
  if (CurrentLevel < promotion.availableFromLevel) return false;
  if (promotion.IsFlexiblePromotion()) {
    const bool hasNoStartTimeYet = CheckIfStartTimeIsRequired(kind);
    if (hasNoStartTimeYet) TryAddFlexiblePromotion({kind, /*startTime=*/Vexo::ToIso8601(now)});
    if (GetFlexiblePromotionTimeRemaining(kind, promotion.flexiblePromotionTime) < 0) return false;
  } else if (now < promotion.StartTimeUTC || now > promotion.EndTimeUTC) {
    return false;
  }
  const bool canBeBoughtAgain = kind == Promotion::DiamondShopOffer;
  if (!canBeBoughtAgain && (OwnsOfferedItem(promotion) || HasBoughtPromotion(promotion, PurchasedPromotions)))
    return false;
  if (kind == Promotion::EventOffer) return LiveEvents() && LiveEvents()->IsCollectionEventOpen();
  return true;
}

/// Whether the flexible promotion has not started yet for this player.
bool UserService::CheckIfStartTimeIsRequired(Promotion kind) const {
  return std::ranges::count(StartedFlexiblePromotions, kind, &FlexiblePromotionData::promotionKind) == 0;
}

bool UserService::TryAddFlexiblePromotion(FlexiblePromotionData promotion) {
  if (!CheckIfStartTimeIsRequired(promotion.promotionKind)) return false;
  StartedFlexiblePromotions.push_back(std::move(promotion));
  SaveUserData();
  return true;
}

/// A flexible promotion has no fixed dates: it starts for each player at another time. Returns the seconds
/// until its end, or -1 if it is over or has not started.
int UserService::GetFlexiblePromotionTimeRemaining(Promotion kind, int lengthInSeconds) const {
  for (const FlexiblePromotionData& started : StartedFlexiblePromotions) {
    if (started.promotionKind != kind) continue;
    const std::chrono::milliseconds left =
        started.StartTime() + std::chrono::seconds(lengthInSeconds) - ServerNow();
    if (left.count() > 0) return static_cast<int>(std::min<std::int64_t>(left.count() / 1000, INT_MAX));
  }
  return -1;
}

}  // namespace QIV::Backend
