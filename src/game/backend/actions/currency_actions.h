// Changes of coins, gems, experience and lives on the backend.
#pragma once
#include "game/backend/actions/inventory_action.h"

namespace com::kvib::qiv::action {

/// Listeners get the status and the new balance. Waiting actions are combined into one. An amount below 1
/// sends nothing and calls no listener.
template <class VO, int VO::*amount>
class AddCurrencyAction : public QIV::Backend::InventoryAction<VO, bool, int> {
 public:
  AddCurrencyAction(VO record, const char* currency)
      : QIV::Backend::InventoryAction<VO, bool, int>(record), currency(currency) {}
  bool CombineExistingActionsOnEnqueue() const override { return this->record.*amount > 0; }
  void CombineAction(const QIV::Backend::ActionBaseGeneric& other) override;

 private:
  void Send() override;
  const char* currency;
};

class PlayFabAddCoinsAction : public AddCurrencyAction<vo::PlayFabAddCoinsVO, &vo::PlayFabAddCoinsVO::coins> {
 public:
  explicit PlayFabAddCoinsAction(vo::PlayFabAddCoinsVO record);
};

class PlayFabAddXPAction : public AddCurrencyAction<vo::PlayFabAddXPVO, &vo::PlayFabAddXPVO::xp> {
 public:
  explicit PlayFabAddXPAction(vo::PlayFabAddXPVO record);
};

class PlayFabAddLivesAction : public AddCurrencyAction<vo::PlayFabAddLivesVO, &vo::PlayFabAddLivesVO::lives> {
 public:
  explicit PlayFabAddLivesAction(vo::PlayFabAddLivesVO record);
};

/// Sends the number of lives, and replaces the inventory with the answer. Does nothing if the number is out
/// of range. The backend ignores this number if its own number is newer.
class PlayFabSetLivesAction : public QIV::Backend::InventoryAction<vo::PlayFabSetLivesVO> {
 public:
  using InventoryAction::InventoryAction;
  bool OverrideExistingActionOnEnqueue() const override { return true; }

 private:
  void Send() override;
};

/// Buys the coins that the player lacks for a purchase, and pays with gems. Updates both balances.
class PlayFabConvertCoinsAction : public QIV::Backend::ActionBase<> {
 public:
  explicit PlayFabConvertCoinsAction(vo::PlayFabConvertCoinsVO record) : record(record) {}
  bool ChangesInventory() const override { return true; }

 private:
  void Send() override;
  void OnScriptError(const std::string&) override { Fail("Cloud Script error"); }
  vo::PlayFabConvertCoinsVO record;
};

}  // namespace com::kvib::qiv::action

namespace QIV::Backend {

/// Listeners get true and the new balance, or false and 0 if the balance was too low.
class PlayFabConsumeCurrencyAction : public InventoryAction<PlayFabConsumeCurrencyVO, bool, int> {
 public:
  explicit PlayFabConsumeCurrencyAction(PlayFabConsumeCurrencyVO record)
      : InventoryAction(std::move(record)) {
    timeout = 3;
  }
  bool Prioritize() const override { return true; }
  bool AllowMultipleInstances() const override { return true; }

 private:
  void Send() override;
};

}  // namespace QIV::Backend
