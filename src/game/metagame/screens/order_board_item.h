// One line of the order board: an upgrade, or the way to the next island.
#pragma once
#include <functional>

#include "engine/ui/control.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/pools/pool.h"
#include "game/player/islands/island_upgrade_vo.h"
#include "game/ui/ui_container.h"
#include "game/ui/ui_mask.h"

/// Shows how many places for pets an upgrade adds: one paw for each place.
class SpawnpointIndicatorView : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<SpawnpointIndicatorView>& d);
  /// Shows `count` icons, or all of them if there are fewer.
  void ShowIcons(int count);
  void TryOpenInfoPopup();

 private:
  std::vector<Engine::Ref<Engine::SceneObject>> icons;
  int visibleIcons = 0;
};

namespace QIV {

class OrderBoardItem : public Vexo::PoolSystem::ScenePoolItem, public Vexo::PoolSystem::IPoolable {
 public:
  using Upgrade = IslandUpgradeEntryVO;
  using NextIsland = IslandUpgradeIslandUnlockVO;
  static void Describe(Engine::Description<OrderBoardItem>& d);

  /// `onBought` is called when the player buys the item and has enough coins. The callback must spend them.
  void Initialize(const Upgrade& upgrade, bool isMajor, std::function<void()> onBought,
                  Vexo::UIContainer& parentContainer);
  void Initialize(const NextIsland& unlock, std::function<void()> onBought);
  void EnOrDisablePurchaseButton(bool enable);

  /// Called by the item's button.
  void Purchase();

  void Spawned() override {}
  void Despawned() override;

 private:
  void PrepareForTutorial(Vexo::UIContainer& orderBoard);
  void KeepBrightBelowPopups(Vexo::UIContainer& orderBoard);
  void PopupOpenedOnTop(Vexo::UIContainer*, Vexo::UIContainer* popup);
  int Cost() const;

  Engine::Ref<Engine::Image> preview, background, star;
  Engine::Ref<Engine::Button> purchaseButton;
  Engine::Ref<Engine::Text> price, itemText;
  Engine::Ref<Vexo::UIMask> mask;
  Engine::Ref<Engine::SceneObject> purchaseButtonArrowHolder;
  Engine::Ref<SpawnpointIndicatorView> spawnPointIndicator;
  Engine::Asset<Engine::Sprite> majorUpgradeBackground, minorUpgradeBackground, islandUnlockBackground;
  Engine::Asset<Engine::Sprite> upgradeNotAvailableBackground;
  Engine::Asset<Engine::Sprite> availableButtonBackground, minorButtonBackground,
      notAvailableButtonBackground;

  std::string upgradeId;  // empty if this item is the next island, not an upgrade
  bool isMinor = false;
  int nextIslandCost = 0;
  std::function<void()> onBought;
  /// The order board, only set during a tutorial. Popups above the board then leave this item visible.
  Engine::Ref<Vexo::UIContainer> tutorialBoard;
};

class OrderBoardItemPool : public Vexo::PoolSystem::ScenePool<OrderBoardItem> {
 public:
  static void Describe(Engine::Description<OrderBoardItemPool>& d) { d.Base<ScenePool>(); }
};

}  // namespace QIV
