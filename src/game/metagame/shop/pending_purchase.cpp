#include "game/metagame/shop/pending_purchase.h"

#include <vector>

#include "game/core/service_locator.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV {

std::shared_ptr<PendingPurchase> PendingPurchase::Begin(std::string_view itemId) {
  struct Purchases {
    std::vector<std::weak_ptr<PendingPurchase>> list;
  };
  auto& pending = Engine::State::Part<Purchases>().list;
  std::erase_if(pending, [](const auto& purchase) { return purchase.expired(); });
  for (const auto& purchase : pending) {
    if (purchase.lock()->itemId != itemId) continue;
    namespace Bank = Loc::ScriptLocalization::Bank;
    if (!Vexo::LoadingScreen::IsSpinnerActive())
      ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().Show(
          Bank::WaitForPurchaseFinishedHeader(), Bank::WaitForPurchaseFinishedMessage());
    return nullptr;
  }
  auto purchase = std::make_shared<PendingPurchase>(itemId);
  pending.push_back(purchase);
  return purchase;
}

}  // namespace QIV
