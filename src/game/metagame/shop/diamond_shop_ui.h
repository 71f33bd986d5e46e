// The gem shop: gems for money, coins for gems, and a few gems for free each day.
#pragma once
#include <functional>

#include "game/core/i_game_service.h"
#include "game/metagame/shop/diamond_shop_item.h"
#include "game/ui/ui_container.h"

namespace QIV::Metagame::UI {

class DiamondShopUI : public QIV::UI::UIContainer {
 public:
  static constexpr int coinItemCount = 3, gemItemCount = 6;
  static void Describe(Engine::Description<DiamondShopUI>& d);

  /// Called when a purchase for money begins, before the shop closes. Closing removes the listeners.
  EventList<> OnPurchaseStarted{2};

  using UIContainer::Show;
  /// Opens a notice instead if the game is offline or the store doesn't answer. `onStorePurchase` is called
  /// after a purchase with money, when the popup with the result has closed.
  void Show(IGameService& game, std::function<void()> onStorePurchase = {});
  void Close() override;
  void Created() override;

 private:
  using Items = std::vector<Engine::Ref<DiamondShopItem>>;
  void ApplicationPaused(bool paused);
  void OpenShop();
  void CreateItemButtons();
  void Setup();
  void TriggerTutorials();
  void OnItemClicked(DiamondShopItem& item);
  void BuyWithMoney(const std::string& itemId);
  void KeepCallbackForPurchase();
  void BuyWithGems(const DiamondShopItemVO& offer);
  void GrantDailyFreeDiamonds(const std::string& itemId);
  void OnStorePurchaseSuccessful();
  void ShowCoins(int coins);
  void ShowGems(int gems);

  Engine::Ref<DiamondShopItem> itemButtonTemplate;
  Engine::Ref<Engine::SceneObject> itemButtonsRootCoin, itemButtonsRootGems;
  Engine::Ref<Engine::Text> coinsText, gemsText;

  Items shopItemButtonsCoins, shopItemButtonsGems;
  std::function<void()> onStorePurchase;    // passed to Show
  std::function<void()> onPendingPurchase;  // the onStorePurchase of the purchase that the store carries out
};

}  // namespace QIV::Metagame::UI
