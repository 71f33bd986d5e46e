// The boosts that the player has picked for the next level.
#pragma once
#include "engine/render/sprite.h"
#include "game/collections/dictionary.h"
#include "game/core/i_game_service.h"
#include "game/core/ids/ftue_step.h"
#include "game/gameplay/contracts/i_trigger_pre_game_boost_action.h"
#include "game/player/records/shop_records.h"
#include "game/player/user_service/user_service.h"

class AllPreGameBoostSettings : public Engine::Resource {
 public:
  static void Describe(Engine::Description<AllPreGameBoostSettings>& d);
  int availablePreGameBoostAmount = 3;
  Vexo::GCFree::Dictionary<QIV::ItemType, Engine::Asset<Engine::Sprite>> pregameBoosts;
};

/// One boost as an offer in content. The pre-game screen takes its offers from the catalog instead.
class PreGameBoostSettings : public Engine::Resource {
 public:
  static void Describe(Engine::Description<PreGameBoostSettings>& d);
  /// By identity: -1 when `other` has the smaller number, else 1, also for itself.
  int CompareTo(const PreGameBoostSettings& other) const { return other.Number() < Number() ? -1 : 1; }

  std::string displayedItemName, playfabId;
  std::vector<QIV::Item> reward;
};

namespace QIV::Gameplay {

/// They work from the start of the level and cost one use each at its first shot: a level that is left before
/// that costs none.
class PreGameBoostService : public Engine::Tracked, public ITriggerPreGameBoostAction {
 public:
  using PreGameBoost = Backend::UserService::PreGameBoost;

  /// The step that hands this boost out for nothing until it is saved; None for other items.
  static FTUE::FTUEStep TutorialStepOf(ItemType boost);

  void Inject(IGameService& game) { service = &game; }

  /// The uses that the player owns.
  int GetCount(ItemType type) const;
  /// 0 unless the name is that of an ItemType and its catalog id as well.
  int GetCount(std::string_view name) const;
  /// The player owns the item whose catalog id is this name without its blanks.
  bool ValidatePurchase(std::string name) const;

  void SelectPreGameBoost(const PreGameBoost& boost) { currentlyActivePreGameBoosts.push_back(boost); }
  void ClearCurrentlyActivePreGameBoosts() { currentlyActivePreGameBoosts.clear(); }
  /// When the level has started.
  void TriggerSelectedPreGameBoosts();

  // ---- ITriggerPreGameBoostAction
  EventList<ItemType, int>& OnPurchasedPreGameBoost() override { return onPurchasedPreGameBoost; }
  int GrantedInGamePlus(ItemType boost) const override;

 private:
  void ConsumePreGameBoosts();
  void DeregisterConsumePreGameBoosts();

  Engine::Ref<IGameService> service;
  std::vector<PreGameBoost> currentlyActivePreGameBoosts;
  EventList<ItemType, int> onPurchasedPreGameBoost{5};
};

}  // namespace QIV::Gameplay
