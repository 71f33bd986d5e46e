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
  secondsSinceCountdownStep = 0;
  Object().SetActive(true);
  UpdateContents();
  UpdateCollectibles();
  UpdateBanner();
  UpdatePrice();
}

/// Shows how many gems or coins the player gets, and a picture of them. An offer with both looks like a gem
/// offer, except that the coins' glow is in its background, too.
void DiamondShopItem::UpdateContents() {
  const bool givesGems = shopItemVO.gemAmount > 0, givesCoins = shopItemVO.coinAmount > 0;
  amountText->Set(QIV::UI::Grouped(givesGems ? shopItemVO.gemAmount : shopItemVO.coinAmount));
  coinBackground->SetActive(givesCoins);
  gemsBackground->SetActive(givesGems);
  coinCurrencyImage->SetActive(!givesGems);
  gemsCurrencyImage->SetActive(givesGems);
  ShowImageOfTier(coinImages, /*visible=*/!givesGems);
  ShowImageOfTier(gemImages, /*visible=*/givesGems);
}

/// Larger offers have a higher tier, and a picture with more coins or gems.
void DiamondShopItem::ShowImageOfTier(const Objects& images, bool visible) {
  const auto tier = static_cast<std::size_t>(shopItemVO.tier);
  for (std::size_t i = 0; i < images.size(); ++i)
    images[i]->SetActive(visible && i == std::min(tier, images.size() - 1));
}

/// During a collection event, some offers come with the items that the players collect in that event.
void DiamondShopItem::UpdateCollectibles() {
  const auto& event = CollectionEventService::Instance();
  const bool hasCollectibles = shopItemVO.collectibleItemAmount > 0 && event.IsAllowedToPlay();
  collectibleItem->Object().SetActive(hasCollectibles);
  if (!hasCollectibles) return;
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

/// Shows a banner such as "Favourite", and the discount, if the offer has them.
void DiamondShopItem::UpdateBanner() {
  const std::string& id = shopItemVO.bannerId;
  const bool hasText = id == bannerIdBestValue || id == bannerIdMostPopular;
  bannerText->Set(hasText ? Loc::ScriptLocalization::Get("Bank/" + id) : "");
  banner->SetActive(!id.empty());
  for (const auto& effect : highlightEffects) effect->SetActive(!id.empty());
  const std::string percentOff =  // such as "−30%"
      FormatTerm(Loc::ScriptLocalization::SpecialOffers::Sticket(), shopItemVO.discount);
  discount->SetActive(shopItemVO.discount > 0);
  discountText->Set(percentOff);
}

/// Shows the price in gems or money, or a countdown until the free gems are available again.
void DiamondShopItem::UpdatePrice() {
  const bool isWaiting = shopItemVO.countdown.count() > 0;
  const bool costsGems = shopItemVO.priceCurrency == gemsCode, isFree = IsFree(shopItemVO);
  priceCurrencyGem->SetActive(costsGems && !isWaiting);
  priceTextWithCurrency->Object().SetActive(costsGems && !isWaiting);
  priceTextWithCurrency->Set(QIV::UI::Grouped(shopItemVO.priceAmount));
  priceTextNoCurrency->Object().SetActive(!costsGems && !isWaiting);
  priceTextNoCurrency->Set(
      isFree ? Loc::ScriptLocalization::Misc::Free()
             : Backend::InAppPurchaseService::Instance().GetCurrencyString(shopItemVO.itemId).value_or("…"));
  availableBadge->SetActive(isFree && !isWaiting);
  countdownText->Object().SetActive(isWaiting);
  buttonDisabledImage->SetActive(isWaiting);
  button->SetInteractable(!isWaiting);
  if (isWaiting) DrawCountdown();
}

void DiamondShopItem::DrawCountdown() {
  countdownText->Set(TimeHelper::FormatDuration(shopItemVO.countdown.count()));
}

void DiamondShopItem::TapCard() {
  if (IsFree(shopItemVO) && button->Interactable()) return Choose();
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  priceHint->SetTrigger("Show");
}

/// Counts down the seconds until the free gems are available again.
void DiamondShopItem::Update() {
  if (shopItemVO.countdown.count() <= 0) return;
  secondsSinceCountdownStep += Vexo::Time::UI::DeltaTime();
  if (secondsSinceCountdownStep < 1) return;
  secondsSinceCountdownStep -= 1;
  --shopItemVO.countdown;
  UpdatePrice();
}

}  // namespace QIV::Metagame::UI
