/*
 * Answers small questions about shop items for other code and keeps no state of its own. The
 * amount text is computed from its arguments alone, the XP come from a walk through the catalog's
 * bundles, and the descriptions come from the localized texts.
 */
#include "game/metagame/level_flow/item_helper.h"

#include "game/player/economy/catalog_service.h"
#include "game/player/records/backend_settings.h"
#include "game/util/script_localization.h"

namespace QIV::Items::ItemHelper {

// A full amount still shows the limit: 5 of 5 gives "5/5", but 6 of 5 gives "6".
std::string GetDisplayAmount(int amount, int max) {
  return max < 1 || max < amount ? std::to_string(amount)
                                 : std::to_string(amount) + '/' + std::to_string(max);
}

// The first bundled item with an XP entry decides the result, so XP in later items are not added
// up. Ids that the catalog doesn't know are skipped.
int GetPetBundleXP(Backend::Data::PetData::PetId pet) {
  const auto& catalog = CatalogService::Instance();
  const auto* bundle = catalog.GetItem(Backend::Data::PetData::PetIdExtension::ToPlayfabBundleId(pet));
  if (!bundle) return 0;
  for (const std::string& id : bundle->BundledItems) {
    const auto* item = catalog.GetItem(id);
    if (!item || ItemTypeStringExtension::ToPetId(id) == pet) continue;  // the XP are an item beside the pet
    if (const auto* xp =
            Vexo::FindValue(item->BundledVirtualCurrencies, Backend::BackendSettings::PlayFabXPCurrency))
      return static_cast<int>(*xp);
  }
  return 0;
}

const std::string& DescriptionOf(ItemType item) {
  namespace Text = Loc::ScriptLocalization::PurchaseFlow;
  switch (item) {
    case ItemType::PowerUpFireball: return Text::PowerUpFireballDescription();
    case ItemType::PowerUpClusterBomb: return Text::PowerUpClusterBombDescription();
    case ItemType::PowerUpRainbowBlast: return Text::PowerUpRainbowBlastDescription();
    case ItemType::AimLineExtension: return Text::AimLineExtensionDescription();
    case ItemType::AdditionalLauncherSlot: return Text::AdditionalLauncherSlotDescription();
    case ItemType::AdditionalHopperBubbles: return Text::AdditionalHopperBubblesDescription();
    // An item type that gets a description needs its own case above, or callers end up here.
    default: throw std::logic_error("this item has no description");
  }
}

}  // namespace QIV::Items::ItemHelper
