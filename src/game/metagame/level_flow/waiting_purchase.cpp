/*
 * Keeps purchases around a level to one at a time: Begin raises a flag and remembers the selling
 * dialog, and End lowers the flag once the answer is in. In between, the dialog's close event
 * drops the reference, so that End can't close a dialog that has closed already. The free
 * functions close a dialog and look up the texts of items.
 */
#include "game/metagame/level_flow/waiting_purchase.h"

#include "game/core/service_locator.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/ui/close_with_popups_above.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV {

// When diamonds can't be bought, this returns true with `waiting` still false, so no End is
// needed.
bool WaitingPurchase::Begin(ItemType currency, Engine::Ref<Vexo::UIContainer> sellingDialog) {
  // PurchaseItem refuses this one with a notice, and never answers.
  if (!waiting && currency == ItemType::Diamonds &&
      !Backend::InAppPurchaseService::Instance().IsAllowedToMakePurchase())
    return true;
  // Comes before the check of the flag, so a repeated tap shows the spinner again.
  Vexo::LoadingScreen::ShowSpinner();
  if (std::exchange(waiting, true)) return false;
  // Also replaces the last dialog with an empty one, so that End can't close the dialog of an
  // earlier purchase.
  dialog = sellingDialog;
  if (dialog) dialog->OnClose.RegisterListener(Engine::Listen<&WaitingPurchase::DialogCloses>(this));
  return true;
}

void WaitingPurchase::End(bool closeDialog) {
  waiting = false;
  Vexo::LoadingScreen::HideSpinner();
  if (closeDialog) CloseWithPopupsAbove(dialog.Get());
}

void WaitingPurchase::DialogCloses(Vexo::UIContainer* closing) {
  closing->OnClose.DeregisterListener(Engine::Listen<&WaitingPurchase::DialogCloses>(this));
  // After End(false), dialog A may still be open when a purchase from dialog B begins. If A closes
  // then, B must stay remembered.
  if (dialog.Get() == closing) dialog = nullptr;
}

void CloseIfOpen(const Engine::Ref<Vexo::UIContainer>& dialog) {
  if (dialog && dialog->InitializedOrOpen()) dialog->Close();
}

void WaitingPurchase::ShowFailure() {
  namespace Bank = Loc::ScriptLocalization::Bank;
  ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().Show(Bank::PurchaseFailedHeadline(),
                                                                   Bank::PurchaseFailedText());
}

const std::string& DescriptionOf(ItemType item) {
  namespace Text = Loc::ScriptLocalization::PurchaseFlow;
  switch (item) {
    case ItemType::PowerUpFireball: return Text::PowerUpFireballDescription();
    case ItemType::PowerUpClusterBomb: return Text::PowerUpClusterBombDescription();
    case ItemType::PowerUpRainbowBlast: return Text::PowerUpRainbowBlastDescription();
    case ItemType::AimLineExtension: return Text::AimLineExtensionDescription();
    case ItemType::AdditionalLauncherSlot: return Text::AdditionalLauncherSlotDescription();
    case ItemType::AdditionalHopperBubbles: return Text::AdditionalHopperBubblesDescription();
    default: throw std::logic_error("this item is not sold around a level");
  }
}

}  // namespace QIV
