/*
 * Turns down a second purchase of an item while the first is still pending. Begin lists each
 * purchase by weak pointer, and the callbacks from WhenAnswered and WhenRefused keep it alive.
 * When the last of them is destroyed, the item can be bought again, without any call to report the
 * end.
 */
#include "game/metagame/shop/pending_purchase.h"

#include <vector>

#include "game/core/service_locator.h"
#include "game/ui/close_with_popups_above.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV {

using Vexo::LoadingScreen;
namespace Bank = Loc::ScriptLocalization::Bank;

namespace {
void ShowPurchaseNotice(std::string_view headline, std::string_view text) {
  ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().Show(headline, text);
}
}  // namespace

std::shared_ptr<PendingPurchase> PendingPurchase::Begin(std::string_view itemId, Options options) {
  struct Purchases {
    // Shared pointers here would keep each purchase alive, and so its item blocked, for good.
    std::vector<std::weak_ptr<PendingPurchase>> list;
  };
  auto& pending = Engine::State::Get<Purchases>().list;
  // This must come before the loop, which uses the result of lock() without a null check.
  std::erase_if(pending, [](const auto& purchase) { return purchase.expired(); });
  for (const auto& purchase : pending) {
    if (purchase.lock()->itemId != itemId) continue;
    // The spinner already tells the player to wait.
    if (!LoadingScreen::IsSpinnerActive()) ShowWaitNotice();
    return nullptr;
  }
  const auto purchase = std::make_shared<PendingPurchase>();
  purchase->itemId = itemId;
  purchase->dialog = options.dialog;
  // Notices when the player closes the dialog. If it is opened again, that has nothing to do with this
  // purchase.
  if (options.dialog)
    options.dialog->OnClose.RegisterListener(Engine::Listen<&PendingPurchase::DialogCloses>(purchase.get()));
  pending.push_back(purchase);
  purchase->spinner = LoadingScreen::HoldSpinner(options.spinnerSeconds);
  return purchase;
}

// Without a dialog, only the spinner counts: with 20 seconds, a refusal after 25 shows no notice.
// WhenRefused must ask before it resets the spinner.
bool PendingPurchase::IsAwaited() const { return dialog || LoadingScreen::IsSpinnerHeld(spinner); }

void PendingPurchase::CloseDialog() { CloseWithPopupsAbove(dialog.Get()); }

void PendingPurchase::ShowFailure() {
  ShowPurchaseNotice(Bank::PurchaseFailedHeadline(), Bank::PurchaseFailedText());
}

void PendingPurchase::ShowWaitNotice() {
  ShowPurchaseNotice(Bank::WaitForPurchaseFinishedHeader(), Bank::WaitForPurchaseFinishedMessage());
}

}  // namespace QIV
