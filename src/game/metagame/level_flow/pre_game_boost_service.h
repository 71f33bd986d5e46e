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

/// The game doesn't use this class: boost offers come from the catalog.
class PreGameBoostSettings : public Engine::Resource {
 public:
  static void Describe(Engine::Description<PreGameBoostSettings>& d);
  /// Returns -1 if `other` has the smaller object number, else 1. Never returns 0.
  int CompareTo(const PreGameBoostSettings& other) const { return other.Number() < Number() ? -1 : 1; }

  std::string displayedItemName, playfabId;
  std::vector<QIV::Item> reward;
};

namespace QIV::Gameplay {

/// Selected boosts work from the start of the level. The first shot uses them up. A player who leaves before
/// that shot keeps them.
class PreGameBoostService : public Engine::Tracked, public ITriggerPreGameBoostAction {
 public:
  using PreGameBoost = Backend::UserService::PreGameBoost;

  /// Returns the tutorial step that introduces this boost, or None. The boost is free until the step is
  /// saved.
  static FTUE::FTUEStep TutorialStepOf(ItemType boost);

  void Inject(IGameService& game) { service = &game; }

  /// Returns how many boosts of this type the player owns.
  int GetCount(ItemType type) const;
  /// `name` is an item's id in the catalog. Returns 0 if no ItemType has the same name.
  int GetCount(std::string_view name) const;
  /// Whether the player owns the item whose catalog id is `name` without its spaces.
  bool ValidatePurchase(std::string name) const;

  void SelectPreGameBoost(const PreGameBoost& boost) { currentlyActivePreGameBoosts.push_back(boost); }
  void ClearCurrentlyActivePreGameBoosts() { currentlyActivePreGameBoosts.clear(); }
  /// Called when the level has started. The boosts take effect now, but are used up only by the first shot.
  void TriggerSelectedPreGameBoosts();

  // ---- ITriggerPreGameBoostAction
  /// Despite its name, called when a level starts: once for each boost that the player has selected.
  EventList<ItemType, int>& OnPurchasedPreGameBoost() override { return onBoostTriggered; }
  int GrantedInGamePlus(ItemType boost) const override;

 private:
  bool IsFree(ItemType boost) const;
  void ConsumePreGameBoosts();
  void DeregisterConsumePreGameBoosts();

  Engine::Ref<IGameService> service;
  std::vector<PreGameBoost> currentlyActivePreGameBoosts;
  EventList<ItemType, int> onBoostTriggered{5};
};

}  // namespace QIV::Gameplay
