// For actions that change currencies or items: their base class, and the backend's answers to them.
#pragma once
#include "game/backend/actions/action_records.h"
#include "game/backend/queue/action_factory.h"
#include "game/player/records/play_fab_models.h"

namespace QIV::Backend {

/// A persisted action that changes currencies or items. The queue sends such actions one by one, in order.
template <class VO, class... Payload>
class InventoryAction : public PersistedAction<VO, Payload...> {
 public:
  using PersistedAction<VO, Payload...>::PersistedAction;
  bool ChangesInventory() const override { return true; }
};

using ItemInstances = std::vector<PlayFab::ItemInstance>;

/// The answer of backend functions that grant items.
struct ItemResponse {
  static void Describe(Engine::Description<ItemResponse>& d);
  /// Returns nullopt if the backend has refused to grant the items. In this case, `result` contains the key
  /// "Status".
  static std::optional<ItemResponse> Read(const ExecuteCloudScriptResult& result);

  ItemInstances Items;
  std::string Rewards;  // after a claim: the player's whole record of rewards
};

/// The answer of backend functions that add or subtract a currency.
struct BalanceResponse {
  static void Describe(Engine::Description<BalanceResponse>& d) {
    d.Fields<&BalanceResponse::Status, &BalanceResponse::Balance>();
  }
  static BalanceResponse Read(const ExecuteCloudScriptResult& result);

  bool Status = false;
  int Balance = 0;  // 0 unless Status is true
};

}  // namespace QIV::Backend
