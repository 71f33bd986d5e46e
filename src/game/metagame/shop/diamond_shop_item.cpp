#include "game/metagame/shop/diamond_shop_item.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/time/time.h"
#include "game/events/collection/collection_event_service.h"
#include "game/events/collection/collection_event_theme_config.h"
#include "game/metagame/shop/shop_texts.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/ui/widgets/grouped_digits.h"
#include "game/util/time_helper.h"

namespace QIV::Metagame::UI {

ENGINE_REGISTER(DiamondShopItem);

void DiamondShopItem::Describe(Engine::Description<DiamondShopItem>& d) {
  using I = DiamondShopItem;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&I::button, &I::priceHint, &I::amountText, &I::priceTextNoCurrency, &I::priceTextWithCurrency,
              &I::countdownText, &I::bannerText, &I::collectibleItemAmountText, &I::discountText,
              &I::buttonDisabledImage, &I::priceCurrencyGem, &I::coinBackground, &I::gemsBackground,
              &I::coinCurrencyImage, &I::gemsCurrencyImage, &I::banner, &I::discount, &I::availableBadge,
              &I::collectibleItem, &I::coinImages, &I::gemImages, &I::highlightEffects,
              &I::uiArrowFreeDiamonds, &I::uiArrowCollectibles>()
      .Operations<&I::TapCard, &I::Choose>();
}

void DiamondShopItem::Show(DiamondShopItemVO record) {
  shopItemVO = std::move(record);
  sinceCountdownStep = 0;
  Object().SetActive(true);
  UpdateContents();
  UpdateBanner();
  UpdatePrice();
}

void DiamondShopItem::UpdateContents() {
  const bool gems = shopItemVO.gemAmount > 0;
  amountText->Set(QIV::UI::Grouped(gems ? shopItemVO.gemAmount : shopItemVO.coinAmount));
  coinCurrencyImage->SetActive(!gems);
  gemsCurrencyImage->SetActive(gems);
  coinBackground->SetActive(shopItemVO.coinAmount > 0);
  gemsBackground->SetActive(gems);
  const auto showTier = [tier = static_cast<std::size_t>(shopItemVO.tier)](const Objects& images, bool any) {
    for (std::size_t i = 0; i < images.size(); ++i)
      images[i]->SetActive(any && i == std::min(tier, images.size() - 1));
  };
  showTier(coinImages, !gems);
  showTier(gemImages, gems);

  const auto& event = CollectionEventService::Instance();
  const bool collectibles = shopItemVO.collectibleItemAmount > 0 && event.IsAllowedToPlay();
  collectibleItem->Object().SetActive(collectibles);
  if (!collectibles) return;
  collectibleItemAmountText->Set(GrantedAmountText(static_cast<int>(shopItemVO.collectibleItemAmount)));
  Engine::Asset<CollectionEventThemeConfig> theme;
  if (!event.TryGetActiveEventThemeConfig(theme)) return;
  const auto& look = theme->DiamondShopScreen();
  if (const auto sprite = look.Sprite("CollectibleItem")) collectibleItem->SetSprite(sprite);
  if (const auto colour = look.Colour("CollectibleItemAmountTextColor"))
    collectibleItemAmountText->SetColour(*colour);
  if (const auto edge = look.Colour("CollectibleItemAmountTextMaterial"))
    collectibleItemAmountText->SetEdge(*edge);
}

void DiamondShopItem::UpdateBanner() {
  const std::string& id = shopItemVO.bannerId;
  const bool known = id == bannerIdBestValue || id == bannerIdMostPopular;
  bannerText->Set(known ? Loc::ScriptLocalization::Get("Bank/" + id) : "");
  banner->SetActive(!id.empty());
  for (const auto& effect : highlightEffects) effect->SetActive(!id.empty());
  discount->SetActive(shopItemVO.discount > 0);
  discountText->Set(FormatTerm(Loc::ScriptLocalization::SpecialOffers::Sticket(), shopItemVO.discount));
}

void DiamondShopItem::UpdatePrice() {
  const bool waiting = shopItemVO.countdown.count() > 0;
  const bool forGems = shopItemVO.priceCurrency == gemsCode, free = IsFree(shopItemVO);
  priceCurrencyGem->SetActive(forGems && !waiting);
  priceTextWithCurrency->Object().SetActive(forGems && !waiting);
  priceTextWithCurrency->Set(QIV::UI::Grouped(shopItemVO.priceAmount));
  priceTextNoCurrency->Object().SetActive(!forGems && !waiting);
  priceTextNoCurrency->Set(
      free ? Loc::ScriptLocalization::Misc::Free()
           : Backend::InAppPurchaseService::Instance().GetCurrencyString(shopItemVO.itemId).value_or("…"));
  availableBadge->SetActive(free && !waiting);
  countdownText->Object().SetActive(waiting);
  buttonDisabledImage->SetActive(waiting);
  button->SetInteractable(!waiting);
  if (waiting) DrawCountdown();
}

void DiamondShopItem::DrawCountdown() {
  countdownText->Set(TimeHelper::FormatDuration(shopItemVO.countdown.count()));
}

void DiamondShopItem::TapCard() {
  if (IsFree(shopItemVO) && button->Interactable()) return Choose();
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  priceHint->SetTrigger("Show");
}

void DiamondShopItem::Update() {
  if (shopItemVO.countdown.count() <= 0) return;
  sinceCountdownStep += Vexo::Time::UI::DeltaTime();
  if (sinceCountdownStep < 1) return;
  sinceCountdownStep -= 1;
  --shopItemVO.countdown;
  UpdatePrice();
}

}  // namespace QIV::Metagame::UI
