// Grants that the backend decides or keeps a record of. Each puts its answer into the inventory and the local
// balances before its listeners hear of it.
#pragma once
#include "game/backend/actions/inventory_action.h"

namespace com::kvib::qiv::action {

/// Enters a reward, to be claimed later.
class PlayFabAddRewardAction : public QIV::Backend::InventoryAction<vo::PlayFabRewardVO> {
 public:
  using InventoryAction::InventoryAction;

 private:
  bool Send() override;
  void OnScriptError(const std::string& error) override;
};

/// Never waits and is never sent again: its caller executes it out of turn.
class PlayFabClaimRewardAction : public QIV::Backend::ActionBase<> {
 public:
  explicit PlayFabClaimRewardAction(vo::PlayFabRewardVO record) : record(std::move(record)) {}
  bool ChangesInventory() const override { return true; }

 private:
  bool Send() override;
  void OnScriptError(const std::string& error) override;
  void OnPlayFabError(const QIV::Backend::PlayFabError& error) override;
  vo::PlayFabRewardVO record;
};

/// An empty id sends nothing and calls no listener.
class PlayFabGrantTreasureChest
    : public QIV::Backend::InventoryAction<vo::PlayFabGrantTreasureChestVO, QIV::Backend::ItemInstances> {
 public:
  using InventoryAction::InventoryAction;

 private:
  bool Send() override;
};

class PlayFabGrantFTUEReward : public QIV::Backend::ActionBase<QIV::Backend::ItemInstances> {
 public:
  bool ChangesInventory() const override { return true; }

 private:
  bool Send() override;
};

/// Done with false when today's gems were granted already.
class PlayFabGrantDailyFreeDiamondsAction : public QIV::Backend::ActionBase<bool> {
 public:
  bool ChangesInventory() const override { return true; }

 private:
  bool Send() override;
  void OnScriptError(const std::string& error) override;
};

}  // namespace com::kvib::qiv::action
