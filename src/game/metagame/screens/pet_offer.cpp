/*
 * Takes a snapshot of one pet's catalog data, price and state, and decides what a tap on it leads
 * to: the stats screen, an explaining dialog or a purchase. PetOffer::For fills the snapshot, and
 * Choose tests the cases in a fixed order. A sale passes through the purchase flow to BuyPet,
 * which sends the request and routes the answer to PetWasPurchased or PetPurchaseFailed. These
 * callbacks carry their own copy of the offer, so they don't depend on the tile that was tapped.
 */
#include "game/metagame/screens/pet_offer.h"

#include <algorithm>

#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/metagame/islands/island_service.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/screens/pet_list_ui.h"
#include "game/metagame/screens/pet_stats_ui.h"
#include "game/metagame/shop/pending_purchase.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/metagame/shop/shop_texts.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/analytics/fabric_helper.h"
#include "game/ui/close_with_popups_above.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"

namespace QIV::UI {

using Metagame::UI::PetListUI, Metagame::UI::PetStatsUI;

namespace {

using PetListRef = Engine::Ref<Vexo::UIContainer>;

ConfirmUI& PetShopDialog() { return ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>(); }

void ShowLevelLockDialog(int missingLevels, PetListRef petList) {
  namespace PetList = Loc::ScriptLocalization::PetList;
  const auto play = [petList](ConfirmUI& dialog) {
    dialog.Close();
    CloseWithPopupsAbove(petList.Get());  // a notice may have opened above the pet shop
    // The shop is already closed here, whatever the player does next. The level starts only from
    // this callback, and only if MayPlayAfter accepts how the check for lives ended.
    PurchaseFlow::CheckForLives([](OutOfLivesUserActionEnum action) {
      if (MayPlayAfter(action)) ServiceLocator::GetMetagameService()->StartLevel();
    });
  };
  PetShopDialog().Show(PetList::PlayLevels(), FormatTerm(PetList::BeatMoreLevels(), missingLevels),
                       PetList::PlayLevels(), play, /*cancel=*/{}, /*confirmOnly=*/false);
}

/// Presents the new pet to the player, and reports the purchase to analytics.
void PetWasPurchased(const PetOffer& offer) {
  PetStatsUI::Present(offer.id);
  DataCortexTrackingService::Instance().SendGameEconomyEvent(
      {.spendCurrency =
           Engine::NamesOf<Currency>::Name(ItemTypeStringExtension::ToCurrency(offer.cost.currency)),
       .spendType = "outflow",
       .spendAmount = static_cast<int>(offer.cost.price),
       .kingdom = "pet",               // the analytics service calls a category "kingdom",
       .phylum = offer.item.ItemId});  // and the item in it "phylum"
  Vexo::Utilities::FabricHelper::LogPetPurchase(offer.item.ItemId);
}

/// Shows an error as soon as the island is at rest. If the price was outdated, also updates the catalog.
void PetPurchaseFailed(const std::string& error) {
  namespace Texts = Loc::ScriptLocalization;
  // Compares only the beginning, so the backend may add details after the code without changing
  // the result.
  const bool wrongPrice = error.starts_with("WrongPrice");
  if (wrongPrice) ServiceLocator::GetBackendService()->UpdateCatalog();
  // Captures the flag instead of the error text, as the reference may no longer be valid when the
  // island comes to rest.
  ServiceLocator::GetMetagameService()->ShowWhenAtRest([wrongPrice] {
    PetShopDialog().Show(wrongPrice ? Texts::Misc::Sorry() : Texts::Error::Text(),
                         Texts::Error::InternalServerError());
  });
}

void BuyPet(const PetOffer& offer, const PetListRef& petList) {
  // One pet at a time: two could want the same coins, or the last free place.
  const auto purchase = PendingPurchase::Begin(Backend::Data::PetData::petItemClass);
  // Returns before anything closes, so a refused purchase leaves the shop as it was.
  if (!purchase) return;
  CloseWithPopupsAbove(petList.Get());
  const auto purchased = [offer, petList] {
    CloseWithPopupsAbove(petList.Get());  // the player may have opened the pet shop again
    PetWasPurchased(offer);
  };
  Backend::UserService::Instance().PurchasePet(offer.item, purchase->WhenAnswered(purchased),
                                               purchase->WhenAnswered(PetPurchaseFailed));
}

}  // namespace

// The fields are read once and don't follow later changes. For a pet of level 12 and a player at
// level 9, missingLevels is 3. At level 15 it is -3, which IsUnlocked accepts like 0.
PetOffer PetOffer::For(PetId pet) {
  const auto& catalog = CatalogService::Instance();
  const Backend::UserService& user = Backend::UserService::Instance();
  const std::string_view itemId = Backend::Data::PetData::PetIdNames::Name(pet);
  PetOffer offer;
  offer.id = pet;
  offer.data = catalog.GetPetItemData(itemId);
  offer.owned = user.InventoryContainsPet(pet);
  offer.missingLevels = offer.data.level - user.CurrentLevel;
  // Must come after offer.data is filled, because a missing entry overwrites the rarity there.
  // Item and cost then keep their defaults, and Choose never reaches the purchase.
  if (const auto* item = catalog.GetItem(itemId)) {
    offer.item = *item;
    offer.cost = PurchaseFlow::GetItemPriceAndCurrency(*item);
  } else {
    // Mythic pets aren't for sale. Treat a pet without a catalog entry in the same way.
    offer.data.rarity = PetRarity::Mythic;
  }
  return offer;
}

bool PetOffer::IsSleeping() const {
  // Looks the pet up on each call, unlike the stored fields, so the result can change during the
  // life of an offer.
  return std::ranges::count(Backend::UserService::Instance().exhaustedPets.pets, id) > 0;
}

const std::string& PetOffer::KindText() const {
  // Rarity values count from 0 but the keys from 1: value 0 ends in "Rarity01", value 2 in
  // "Rarity03".
  return Loc::ScriptLocalization::Get("PetList/" +
                                      std::string(Engine::NamesOf<PetAnimalType>::Name(data.animalType)) +
                                      "Rarity0" + std::to_string(static_cast<int>(data.rarity) + 1));
}

// The order of the cases matters. Ownership comes first, so an owned pet opens its stats even if
// it is mythic or has left the catalog. The level comes before the free place, so a player who
// lacks both hears about the level.
void PetOffer::Choose(Vexo::UIContainer& list, int section, std::function<void()> onOffline) const {
  namespace PetList = Loc::ScriptLocalization::PetList;
  const PetListRef petList = &list;
  if (owned) {
    const PetId pet = id;  // closing may clear the tile that holds this offer
    CloseWithPopupsAbove(petList.Get());
    ServiceLocator::GetUIService()->GetUIContainer<PetStatsUI>().Show(pet, /*justUnlocked=*/false, section);
  } else if (IsMythic()) {
    PetShopDialog().Show(PetList::ExclusivePetLockedHeader(), PetList::ExclusivePetLockedPopup(),
                         PetList::ExclusivePetLockedButton(), /*confirm=*/{}, /*cancel=*/{},
                         /*confirmOnly=*/true);
  } else if (missingLevels > 0) {
    ShowLevelLockDialog(missingLevels, petList);
  } else if (MayBuyAnotherPet()) {
    PurchaseFlow::CheckItemPurchase(
        item, [offer = *this, petList] { BuyPet(offer, petList); }, std::move(onOffline));
  } else {
    ShowIslandFullDialog();
  }
}

bool AllPlacesForPetsAreTaken() {
  return !IslandUpgradeService::Instance().HasUpgradableOrUnlockableIslandsLeft() &&
         !Backend::UserService::Instance().HasFreeSpaceForNewPets();
}

// Without a current island the result is false, even if all places are taken.
bool MayBuyAnotherPet() {
  const Metagame::IslandService* island = ServiceLocator::GetMetagameService()->IslandService();
  return island && (island->HasFreeSpaceForNewPets() || AllPlacesForPetsAreTaken());
}

void ShowIslandFullDialog() {
  namespace PetStore = Loc::ScriptLocalization::PetStore;
  // The last text is reached only if nothing is left to build and yet some place is free, so that
  // place must be on another island than the full one.
  const bool mayBuild = IslandUpgradeService::Instance().HasUpgradableOrUnlockableIslandsLeft();
  const std::string& text = mayBuild                     ? PetStore::IslandFullUpgradeText()
                            : AllPlacesForPetsAreTaken() ? PetStore::AllIslandsFullText()
                                                         : PetStore::IslandFullText();
  PetShopDialog().Show(PetStore::IslandFull(), text);
}

}  // namespace QIV::UI
