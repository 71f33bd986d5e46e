// UserService: unlimited lives, pre-game boosts, the daily gems and promotions.
#include <algorithm>
#include <climits>

#include "game/core/time/time_provider_service.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/islands/island_upgrade_service.h"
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

struct OfferedItem {
  std::string_view id;  // empty if nothing is left to offer
  Promotion kind;
};

/// Players who own the pet of an ExclusivePetOffer are offered its fallback item instead.
OfferedItem ItemOfferedBy(const PromotionBundleData& promotion) {
  const std::string_view pet = CatalogService::Instance().GetPetItemReward(promotion.itemIdInCatalogue);
  const bool sellsFallback = promotion.promotionKind == Promotion::ExclusivePetOffer &&
                             InventoryService::Instance().ContainsItem(pet);
  if (sellsFallback) return {promotion.fallbackItemIdInCatalogue, promotion.fallbackPromotionKind};
  return {promotion.itemIdInCatalogue, promotion.promotionKind};
}

/// Whether the player already owns the item, or the pet in its bundle.
bool Owns(std::string_view itemId) {
  auto& inventory = InventoryService::Instance();
  return inventory.ContainsItem(itemId) ||
         inventory.ContainsItem(CatalogService::Instance().GetPetItemReward(itemId));
}

/// Whether the pet shop sells a pet that the player lacks. It doesn't sell mythic pets.
bool IsAnyPetLeftToBuy() {
  const auto isLeft = [](Data::PetData::PetId pet) {
    const std::string_view id = Data::PetData::PetIdNames::Name(pet);
    return CatalogHelper::GetPetRarity(id) != Data::PetData::PetRarity::Mythic &&
           !InventoryService::Instance().ContainsItem(id);
  };
  const auto* tables = InventoryService::Instance().PetDropTables();
  return tables && std::ranges::any_of(
                       *tables, [&](const auto& table) { return std::ranges::any_of(table.Pets, isLeft); });
}

/// Whether an upgrade or an island is left to buy.
bool IsAnythingLeftToBuild() {
  auto& upgrades = IslandUpgradeService::Instance();
  const auto islandCount = static_cast<int>(upgrades.Model().Islands().size());
  for (int island = 0; island < islandCount; ++island)
    if (!upgrades.IsIslandFullyUpgraded(island, /*onlyMajors=*/false)) return true;
  return false;
}

/// Whether the player can still use what the offer is about. For instance, lives cost nothing once all levels
/// are won. An offer with a pet is about the pet, whatever its kind.
bool IsUseful(const OfferedItem& offered, const UserService& user) {
  const bool hasPet = !CatalogService::Instance().GetPetItemReward(offered.id).empty();
  if (hasPet) return user.FreeSpawnPointsWhenAllIsBuilt() > 0;
  if (offered.kind == Promotion::LivesOffer) return !user.ReachedEndOfLevelContent();
  if (offered.kind == Promotion::CurrencyOffer) return IsAnythingLeftToBuild() || IsAnyPetLeftToBuy();
  return true;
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
/// then runs for flexiblePromotionTime. No promotion runs for players who can't use what it sells.
bool UserService::IsRunningPromotion(const PromotionBundleData& promotion) {
  const Vexo::DateTime now = ServerNow();
  const Promotion kind = promotion.promotionKind;
  if (CurrentLevel < promotion.availableFromLevel) return false;
  const bool isWithinDates = now >= promotion.StartTimeUTC && now <= promotion.EndTimeUTC;
  if (!promotion.IsFlexiblePromotion() && !isWithinDates) return false;
  const OfferedItem offered = ItemOfferedBy(promotion);
  // A flexible promotion must not start while it is useless: it runs only once.
  if (!IsUseful(offered, *this)) return false;
  if (promotion.IsFlexiblePromotion()) {
    const bool hasNoStartTimeYet = CheckIfStartTimeIsRequired(kind);
    if (hasNoStartTimeYet) TryAddFlexiblePromotion({kind, /*startTime=*/Vexo::ToIso8601(now)});
    if (GetFlexiblePromotionTimeRemaining(kind, promotion.flexiblePromotionTime) < 0) return false;
  }
  const bool canBeBoughtAgain = kind == Promotion::DiamondShopOffer;
  if (!canBeBoughtAgain &&
      (offered.id.empty() || Owns(offered.id) || HasBoughtPromotion(promotion, PurchasedPromotions)))
    return false;
  if (kind == Promotion::EventOffer) return LiveEvents() && LiveEvents()->CanUnlockCollectionEventReward();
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
