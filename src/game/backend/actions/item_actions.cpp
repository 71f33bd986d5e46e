/*
 * Sends purchases, grants, data changes and uses of items, and applies the answers. Purchases and
 * uses change the local inventory before they call Succeed, so listeners already see the new
 * state, while a grant only hands its items on. Callbacks go back to the action and often to its
 * record, so both must stay alive and unchanged until the answer arrives.
 */
#include "game/backend/actions/item_actions.h"

#include <nlohmann/json.hpp>

#include "game/backend/actions/currency_actions.h"
#include "game/backend/queue/action_helper.h"
#include "game/backend/queue/action_service.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/records/backend_settings.h"
#include "game/services/analytics/data_cortex_tracking_service.h"

namespace com::kvib::qiv::action {

using Engine::Json;
using QIV::Backend::BackendSettings;
using QIV::Backend::ExecuteCloudScriptResult;
using QIV::Backend::ItemResponse;

// Nothing refers to this object: constructing it registers the five records, so that the factory
// can rebuild their actions from the queue file.
static const util::ActionFactory::Registered<vo::PlayFabPurchaseItemVO, vo::PlayFabPurchasePetVO,
                                             vo::PlayFabGrantItemVO, vo::PlayFabSetCustomItemDataVO,
                                             vo::PlayFabConsumeItemVO>
    persistedItemChanges;

void PlayFabPurchaseItemAction::Send() {
  // The price is 0 by default, so a record whose price was never set fails here, and its listeners
  // hear of it.
  if (record.price < 1) return Fail("itemId and / or amount not set!");
  Json request{{"ItemId", ItemId()},
               {"VirtualCurrency", QIV::ItemTypeStringExtension::ToPlayfabString(record.currency)},
               {"Price", record.price},
               {"CatalogVersion", BackendSettings::Instance().catalogName}};
  if (!record.store.empty()) request["StoreId"] = record.store;
  Call("PurchaseItem", std::move(request), [this](const Json& data) {
    const auto result = util::ActionHelper::Read<PlayFab::PurchaseItemResult>(data);
    service::InventoryService::Instance().UpdateItems(result.Items);
    // Drop a queued PlayFabSetLivesAction: it would reach the backend after the refill, and undo the refill.
    if (ItemId() == BackendSettings::PlayFabRefillLivesBundle)
      service::ActionService::Instance().Drop<PlayFabSetLivesAction>();
    Succeed(result);
  });
}

/// For a purchase of more shots, returns a PlayFabLateContinueVO. So after a restart, the game doesn't buy
/// them again, but only asks the backend whether the player has paid.
std::optional<QIV::Backend::SerializedActionVO> PlayFabPurchaseItemAction::GetActionVO() const {
  // This compares the record's own `itemId`, not ItemId(), so the exchange happens only if the
  // purchase names the item by its id.
  if (record.itemId != BackendSettings::PlayFabDesperateBuy) return InventoryAction::GetActionVO();
  const std::string type(Engine::ClassOf<vo::PlayFabLateContinueVO>().name);
  // An empty object is enough, because that record has no fields to restore.
  return QIV::Backend::SerializedActionVO{type, /*json=*/"{}"};
}

/// Returns the backend's id of what is bought: an item, a bundle or a pet.
std::string PlayFabPurchaseItemAction::ItemId() const {
  namespace Names = QIV::ItemTypeStringExtension;
  namespace Pets = QIV::Backend::Data::PetData;
  // The order decides if several members are set: with `itemId` "a" and an `itemType`, the result
  // is "a". `buyAsBundle` has an effect only if `itemType` is the one chosen.
  if (!record.itemId.empty()) return record.itemId;
  if (record.itemType != QIV::ItemType::Undefined)
    return record.buyAsBundle ? Names::ToPlayfabBundleString(record.itemType)
                              : std::string(Names::ToPlayfabString(record.itemType));
  // The name of the enum value is sent as the pet's id, so it has to match the id on the backend.
  if (record.petId != Pets::PetId::None) return std::string(Pets::PetIdNames::Name(record.petId));
  throw std::logic_error("you can't purchase an item with with itemtype");
}

void PlayFabPurchasePetAction::Send() {
  if (record.itemId.empty()) return EndSilently();
  CallScript("purchasePet", {{"ItemId", record.itemId}, {"Catalog", BackendSettings::Instance().catalogName}},
             [this](const ExecuteCloudScriptResult& result) {
               const auto response = ItemResponse::Read(result);
               if (!response) return Fail("Error granting pet " + record.itemId);
               service::InventoryService::Instance().UpdateItems(response->Items);
               Succeed(response->Items);
             });
}

void PlayFabGrantItemAction::Send() {
  Json parameter{{"Item", record.itemId}, {"Catalog", BackendSettings::Instance().catalogName}};
  if (record.amount != 1) parameter["Amount"] = record.amount;  // without an amount, the script grants 1
  CallScript("grantItem", parameter, [this](const ExecuteCloudScriptResult& result) {
    const auto response = ItemResponse::Read(result);
    if (!response) return Fail("Error granting item " + record.itemId);
    Succeed(response->Items);
  });
}

void PlayFabSetCustomItemDataAction::Send() {
  Json parameter{{"ItemInstanceId", record.itemInstanceId}};
  // Indexing creates the key "Data", which WriteJson then fills with the pairs as a nested value.
  Engine::WriteJson(record.data, parameter["Data"]);
  CallScript("setCustomData", parameter, [this](const ExecuteCloudScriptResult& result) {
    // An answer without the id gives "", which differs from a sent id such as "A1". Listeners then
    // get false through Succeed, not a failure.
    Succeed(result.FunctionResult.value("ItemInstanceId", "") == record.itemInstanceId);
  });
}

}  // namespace com::kvib::qiv::action

namespace QIV::Backend {

void PlayFabConsumeItemAction::Send() {
  if (record.itemInstance.empty() || record.amount < 1) return Fail("itemId and / or amount not set!");
  Call("ConsumeItem", {{"ItemInstanceId", record.itemInstance}, {"ConsumeCount", record.amount}},
       [this](const Engine::Json& data) {
         const std::string instanceId = data.at("ItemInstanceId");
         // If the answer has no count, the item is taken as used up and is removed below.
         const int remainingUses = data.value("RemainingUses", 0);
         auto& inventory = InventoryService::Instance();
         // The item may have left the inventory while the request was under way, so it can be null
         // here.
         if (auto* item = inventory.GetItemInstance(instanceId)) {
           // The backend doesn't know yet of uses that still wait in the queue.
           item->RemainingUses = InventoryService::SubtractQueuedUses(instanceId, remainingUses);
           // The event gets the backend's count, as the listeners do. With 5 uses left there and 2
           // still queued, the item shows 3, but the event reports 5.
           DataCortexTrackingService::Instance().SendItemConsumptionEvent(item->ItemId, remainingUses);
         }
         inventory.CacheToDiskDeferred();
         // This tests the backend's count too. With 2 uses left and 2 queued, the item stays at 0
         // until a later answer confirms that none are left.
         if (remainingUses < 1) inventory.CleanupItemInstance(instanceId);
         Succeed(instanceId, remainingUses);
       });
}

}  // namespace QIV::Backend
