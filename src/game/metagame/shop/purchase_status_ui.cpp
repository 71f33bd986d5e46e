#include "game/metagame/shop/purchase_status_ui.h"

#include "game/core/service_locator.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV::UI {

ENGINE_REGISTER(PurchaseStatusUI);

void PurchaseStatusUI::Describe(Engine::Description<PurchaseStatusUI>& d) {
  using P = PurchaseStatusUI;
  d.Base<UIContainer>()
      .Fields<&P::animator, &P::effects, &P::heart, &P::chest, &P::pet, &P::captionText, &P::lowerText>();
}

void PurchaseStatusUI::OnStorePurchaseEnded(ItemType item, bool success) {
  if (auto* ui = ServiceLocator::GetUIService()) ui->GetUIContainer<PurchaseStatusUI>().Show(item, success);
}

void PurchaseStatusUI::Show(ItemType item, bool success, std::function<void()> onClosed) {
  namespace Offers = Loc::ScriptLocalization::SpecialOffers;
  EndClosing();
  CallWhenClosed(std::move(onClosed));
  const bool lives = success && item == ItemType::Lives;
  pet->SetActive(!success);
  heart->SetActive(lives);
  chest->SetActive(success && (item == ItemType::Coins || item == ItemType::Diamonds));
  effects->SetActive(success);
  captionText->Set(lives     ? Offers::SpecialOfferHeader()
                   : success ? Loc::ScriptLocalization::PetStore::PurchaseSuccessHeader()
                             : Offers::PurchaseFailedHeader());
  lowerText->Set(success ? Offers::PurchaseSuccessfullBody() : Offers::PurchaseFailedBody());
  Show();
  animator->Set("PurchaseComplete", success);
  animator->Set("PurchaseFailed", !success);
}

void PurchaseStatusUI::Closed() {
  const auto callbacks = std::exchange(onUiClosed, {});
  UIContainer::Closed();
  for (const auto& callback : callbacks) callback();
}

}  // namespace QIV::UI
