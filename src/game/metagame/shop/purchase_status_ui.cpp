/*
 * Shows the result of a purchase on a screen that is reused, so Show sets the pictures, texts and
 * animator flags anew for success and failure alike. Callbacks gather in onUiClosed until Closed
 * runs them.
 */
#include "game/metagame/shop/purchase_status_ui.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/ui/ui_service.h"
#include "game/ui/widgets/grouped_digits.h"
#include "game/util/script_localization.h"

namespace QIV::UI {

ENGINE_REGISTER(PurchaseStatusUI);

void PurchaseStatusUI::Describe(Engine::Description<PurchaseStatusUI>& d) {
  using P = PurchaseStatusUI;
  d.Base<UIContainer>()
      .Fields<&P::animator, &P::effects, &P::heart, &P::chest, &P::coinChest, &P::mixedChest, &P::pet,
              &P::captionText, &P::lowerText, &P::coins, &P::coinAmount>();
}

void PurchaseStatusUI::OnStorePurchaseEnded(ItemType item, bool success) {
  if (auto* ui = ServiceLocator::GetUIService()) ui->GetUIContainer<PurchaseStatusUI>().Show(item, success);
}

void PurchaseStatusUI::Show(ItemType item, bool success, std::function<void()> onClosed,
                            std::uint32_t boughtCoins) {
  namespace Offers = Loc::ScriptLocalization::SpecialOffers;
  // Must come before CallWhenClosed: finishing an earlier closing runs Closed, which would call
  // the new callback at once.
  FinishClosingNow();
  CallWhenClosed(std::move(onClosed));
  const bool hasBoughtLives = success && item == ItemType::Lives;
  pet->SetActive(!success);
  heart->SetActive(hasBoughtLives);
  // A successful purchase of anything but lives, coins or gems shows neither heart nor chest.
  chest->Object().SetActive(success && (item == ItemType::Coins || item == ItemType::Diamonds));
  chest->SetSprite(item == ItemType::Coins ? coinChest : mixedChest);
  coins->SetActive(boughtCoins > 0);
  coinAmount->Set(Grouped(boughtCoins));
  effects->SetActive(success);
  captionText->Set(hasBoughtLives ? Offers::SpecialOfferHeader()
                   : success      ? Loc::ScriptLocalization::PetStore::PurchaseSuccessHeader()
                                  : Offers::PurchaseFailedHeader());
  lowerText->Set(success ? Offers::PurchaseSuccessfullBody() : Offers::PurchaseFailedBody());
  Show();
  if (success) Audio::PlaySound(Audio::AudioActionNames::PlayRewardSound);
  animator->Set("PurchaseComplete", success);
  animator->Set("PurchaseFailed", !success);
}

void PurchaseStatusUI::Closed() {
  // The list is emptied before the calls, so a callback may show this screen again and add a new
  // callback without disturbing the loop or being called too early.
  const auto callbacks = std::exchange(onUiClosed, {});
  UIContainer::Closed();
  for (const auto& callback : callbacks) callback();
}

}  // namespace QIV::UI
