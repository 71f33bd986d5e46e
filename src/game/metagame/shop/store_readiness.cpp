#include "game/metagame/shop/store_readiness.h"

#include "game/core/service_locator.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"

namespace QIV {

namespace {
struct StoreWait {
  std::function<void()> onReady;  // empty when nobody waits
  Vexo::SpinnerToken spinner;
};

void EndStoreWait() {
  StoreWait& wait = Engine::State::Get<StoreWait>();
  const std::function<void()> onReady = std::move(wait.onReady);
  wait = {};  // also hides the spinner; first, as onReady may begin another wait
  if (onReady) onReady();
}
}  // namespace

void WhenStoreIsReady(float timeout, std::function<void()> onReady) {
  auto& store = Backend::InAppPurchaseService::Instance();
  if (store.IsInitialized()) return onReady();
  store.OnInitializedInAppPurchaseService.RegisterListener(Engine::Listen<&EndStoreWait>());  // calls onReady
  const auto giveUp = [] {
    Engine::State::Get<StoreWait>() = {};
    ServiceLocator::GetUIService()->GetUIContainer<OfflineNoticeUI>().ShowGoogleOfflineNotice();
  };
  Engine::State::Get<StoreWait>() = {std::move(onReady), Vexo::LoadingScreen::HoldSpinner(timeout, giveUp)};
  // Despite its name, Finalize connects to the store. At the start of the game, that may have failed.
  store.Finalize();
}

}  // namespace QIV
