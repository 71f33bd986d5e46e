// Rewards that the backend stores or grants. Inventory and local balances are updated before listeners are
// called.
#pragma once
#include "game/backend/actions/inventory_action.h"

namespace com::kvib::qiv::action {

/// Records a reward that can be claimed later.
class PlayFabAddRewardAction : public QIV::Backend::InventoryAction<vo::PlayFabRewardVO> {
 public:
  using InventoryAction::InventoryAction;

 private:
  void Send() override;
  void OnScriptError(const std::string& error) override;
};

/// Never queued and never retried: start it with ActionService::ExecuteOutOfTurn.
class PlayFabClaimRewardAction : public QIV::Backend::ActionBase<> {
 public:
  explicit PlayFabClaimRewardAction(vo::PlayFabRewardVO record) : record(std::move(record)) {}
  bool ChangesInventory() const override { return true; }

 private:
  void Send() override;
  void OnScriptError(const std::string& error) override;
  void OnPlayFabError(const QIV::Backend::PlayFabError& error) override;
  vo::PlayFabRewardVO record;
};

/// Grants the chest `itemId`. If this id is empty, sends nothing and calls no listener.
class PlayFabGrantTreasureChest
    : public QIV::Backend::InventoryAction<vo::PlayFabGrantTreasureChestVO, QIV::Backend::ItemInstances> {
 public:
  using InventoryAction::InventoryAction;

 private:
  void Send() override;
};

class PlayFabGrantFTUEReward : public QIV::Backend::ActionBase<QIV::Backend::ItemInstances> {
 public:
  bool ChangesInventory() const override { return true; }

 private:
  void Send() override;
};

/// Listeners get false when today's gems were already granted.
class PlayFabGrantDailyFreeDiamondsAction : public QIV::Backend::ActionBase<bool> {
 public:
  bool ChangesInventory() const override { return true; }

 private:
  void Send() override;
  void OnScriptError(const std::string& error) override;
};

}  // namespace com::kvib::qiv::action
