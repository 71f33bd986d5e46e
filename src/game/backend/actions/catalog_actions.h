// Downloads data that all players share: catalog, drop tables and currency details.
#pragma once
#include "game/backend/queue/action_base.h"
#include "game/player/records/currency_vo.h"
#include "game/player/records/play_fab_models.h"

namespace QIV::Backend {

class PlayFabGetCatalogItemsAction : public ActionBase<std::vector<PlayFab::CatalogItem>> {
 public:
  bool IsReadOnly() const override { return true; }

 private:
  void Send() override;
};

/// The names of the pets that each level unlocks, in the backend's order.
using PetNamesByLevel = std::vector<std::pair<int, std::vector<std::string>>>;

class PlayFabGetDropTableContentAction : public ActionBase<PetNamesByLevel> {
 public:
  bool IsReadOnly() const override { return true; }

 private:
  void Send() override;
};

}  // namespace QIV::Backend

namespace com::kvib::qiv::action {

class PlayFabGetVirtualCurrencyDetailsAction
    : public QIV::Backend::ActionBase<QIV::Backend::VirtualCurrencyDetails> {
 public:
  bool IsReadOnly() const override { return true; }

 private:
  void Send() override;
};

}  // namespace com::kvib::qiv::action
