// Buying, granting and using up items on the backend.
#pragma once
#include "game/backend/actions/inventory_action.h"

namespace com::kvib::qiv::action {

/// Puts what was bought into the inventory. The price is the caller's to subtract.
class PlayFabPurchaseItemAction
    : public QIV::Backend::InventoryAction<vo::PlayFabPurchaseItemVO, PlayFab::PurchaseItemResult> {
 public:
  using InventoryAction::InventoryAction;
  bool Prioritize() const override { return true; }
  /// For the bubbles of a continue offer a PlayFabLateContinueVO: later there is no level for them.
  std::optional<QIV::Backend::SerializedActionVO> GetActionVO() const override;
  std::string ItemId() const;

 private:
  bool Send() override;
};

/// The same for a pet, whose price the backend knows. An empty id sends nothing and calls no listener.
class PlayFabPurchasePetAction
    : public QIV::Backend::InventoryAction<vo::PlayFabPurchasePetVO, QIV::Backend::ItemInstances> {
 public:
  using InventoryAction::InventoryAction;
  bool Prioritize() const override { return true; }

 private:
  bool Send() override;
};

/// Leaves the inventory to the caller.
class PlayFabGrantItemAction
    : public QIV::Backend::InventoryAction<vo::PlayFabGrantItemVO, QIV::Backend::ItemInstances> {
 public:
  using InventoryAction::InventoryAction;
  bool Prioritize() const override { return true; }
  bool AllowMultipleInstances() const override { return true; }

 private:
  bool Send() override;
};

/// Done with whether the answer names the same item instance.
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
  bool Send() override;
};

}  // namespace com::kvib::qiv::action

namespace QIV::Backend {

/// Done with the instance's id and its remaining uses. One that is used up leaves the inventory.
class PlayFabConsumeItemAction : public InventoryAction<PlayFabConsumeItemVO, std::string, int> {
 public:
  using InventoryAction::InventoryAction;
  bool Prioritize() const override { return true; }
  bool AllowMultipleInstances() const override { return true; }

 private:
  bool Send() override;
};

}  // namespace QIV::Backend
