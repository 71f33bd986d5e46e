// Buying, granting and using up items on the backend.
#pragma once
#include "game/backend/actions/inventory_action.h"

namespace com::kvib::qiv::action {

/// Adds what was bought to the inventory. The caller subtracts the price.
class PlayFabPurchaseItemAction
    : public QIV::Backend::InventoryAction<vo::PlayFabPurchaseItemVO, PlayFab::PurchaseItemResult> {
 public:
  using InventoryAction::InventoryAction;
  bool Prioritize() const override { return true; }
  std::optional<QIV::Backend::SerializedActionVO> GetActionVO() const override;
  std::string ItemId() const;

 private:
  void Send() override;
};

/// Buys a pet at the backend's price, and adds it to the inventory. The caller subtracts the price. If
/// `itemId` is empty, sends nothing and calls no listener.
class PlayFabPurchasePetAction
    : public QIV::Backend::InventoryAction<vo::PlayFabPurchasePetVO, QIV::Backend::ItemInstances> {
 public:
  using InventoryAction::InventoryAction;
  bool Prioritize() const override { return true; }

 private:
  void Send() override;
};

/// The caller adds the granted items to the inventory.
class PlayFabGrantItemAction
    : public QIV::Backend::InventoryAction<vo::PlayFabGrantItemVO, QIV::Backend::ItemInstances> {
 public:
  using InventoryAction::InventoryAction;
  bool Prioritize() const override { return true; }
  bool AllowMultipleInstances() const override { return true; }

 private:
  void Send() override;
};

/// Listeners get true if the answer contains the instance's id.
class PlayFabSetCustomItemDataAction
    : public QIV::Backend::InventoryAction<vo::PlayFabSetCustomItemDataVO, bool> {
 public:
  explicit PlayFabSetCustomItemDataAction(vo::PlayFabSetCustomItemDataVO record)
      : InventoryAction(std::move(record)) {
    timeout = 3;
  }
  bool Prioritize() const override { return true; }
  bool AllowMultipleInstances() const override { return true; }

 private:
  void Send() override;
};

}  // namespace com::kvib::qiv::action

namespace QIV::Backend {

/// Listeners get the instance's id and its remaining uses. At 0 uses, the item is removed from the inventory.
class PlayFabConsumeItemAction : public InventoryAction<PlayFabConsumeItemVO, std::string, int> {
 public:
  using InventoryAction::InventoryAction;
  bool Prioritize() const override { return true; }
  bool AllowMultipleInstances() const override { return true; }

 private:
  void Send() override;
};

}  // namespace QIV::Backend
