// One offer in the gem shop.
#pragma once
#include "engine/animate/animator.h"
#include "engine/ui/control.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/metagame/shop/diamond_shop_offers.h"
#include "game/tutorial/ui_arrow_holder.h"

namespace QIV::Metagame::UI {

class DiamondShopItem : public Vexo::SceneBehaviour {
 public:
  static constexpr std::string_view bannerIdBestValue = "BannerBestValue",
                                    bannerIdMostPopular = "BannerMostPopular";
  static void Describe(Engine::Description<DiamondShopItem>& d);

  EventList<DiamondShopItem&> OnItemClicked{1};

  void Show(DiamondShopItemVO record);
  void Hide() { Object().SetActive(false); }
  const DiamondShopItemVO& ShopItemVO() const { return shopItemVO; }
  Vexo::FTUE::UIArrowHolder& UiArrowFreeDiamonds() const { return *uiArrowFreeDiamonds; }
  Vexo::FTUE::UIArrowHolder& UiArrowCollectibles() const { return *uiArrowCollectibles; }

  /// Called by a tap on the card. Claims the offer if it is free. Otherwise, this only points at the price
  /// button, so that nobody buys by accident.
  void TapCard();
  /// Called by the price button.
  void Choose() { OnItemClicked.CallListeners(*this); }
  void Update() override;

 private:
  using Objects = std::vector<Engine::Ref<Engine::SceneObject>>;
  void UpdateContents();
  void ShowImageOfTier(const Objects& images, bool visible);
  void UpdateCollectibles();
  void UpdateBanner();
  void UpdatePrice();
  void DrawCountdown();

  Engine::Ref<Engine::Button> button;
  Engine::Ref<Engine::Animator> priceHint;
  Engine::Ref<Engine::Text> amountText, priceTextNoCurrency, priceTextWithCurrency, countdownText, bannerText,
      collectibleItemAmountText, discountText;
  Engine::Ref<Engine::SceneObject> buttonDisabledImage, priceCurrencyGem, coinBackground, gemsBackground,
      coinCurrencyImage, gemsCurrencyImage, banner, discount, availableBadge;
  Engine::Ref<Engine::Image> collectibleItem;
  Objects coinImages, gemImages, highlightEffects;
  Engine::Ref<Vexo::FTUE::UIArrowHolder> uiArrowFreeDiamonds, uiArrowCollectibles;

  DiamondShopItemVO shopItemVO;
  float secondsSinceCountdownStep = 0;
};

}  // namespace QIV::Metagame::UI
