// Where the player buys the island's upgrades, and in the end the next island.
#pragma once
#include "engine/ui/scroll_view.h"
#include "game/metagame/screens/order_board_item.h"
#include "game/ui/widgets/grouped_digits.h"

namespace QIV {

/// Lists what can be built now, major upgrades first. It closes before a purchase is carried out.
class OrderBoardUI : public UI::UIContainer {
 public:
  static void Describe(Engine::Description<OrderBoardUI>& d);

  void ShowUI();
  void TravelToLatestIsland();
  void Close() override;
  void InstantClose() override;
  void Created() override;

 protected:
  void Closed() override;

 private:
  OrderBoardItem& AddItem();
  void ListUpgrades();
  void ShowIslandState();
  void ShowPictureOfLatestIsland();
  void FitPanel();
  void ContinueTutorial();
  void BuyNextIsland();
  void CloseBehindLoadingScreen();
  void DrawCoins(int coins) { coinCounterText->Set(QIV::UI::Grouped(coins)); }

  Engine::Ref<OrderBoardItemPool> itemPool;
  Engine::Ref<Engine::SceneObject> content;
  Engine::Ref<Engine::ScrollView> scrollView;
  Engine::Ref<Engine::Rect> panel;
  float greatestPanelHeight = 0;  // a longer list scrolls
  Engine::Ref<Engine::SceneObject> completedOrderBoard, completedOrderBoardLastIsland;
  Engine::Ref<Engine::Text> coinCounterText;
  Engine::Ref<Engine::Image> nextIsland;  // shows the latest unlocked island
};

}  // namespace QIV
