#include "game/metagame/shop/store_readiness.h"

#include "game/core/service_locator.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"

namespace QIV {

namespace {
/// The screen that waits for the store. Empty when none waits.
struct StoreWait {
  std::function<void()> onReady;
  Vexo::SpinnerToken spinner;  // shows the spinner until it is destroyed
};

void EndWait() { Engine::State::Get<StoreWait>() = {}; }

void OnStoreReady() {
  const std::function<void()> onReady = std::move(Engine::State::Get<StoreWait>().onReady);
  EndWait();  // before calling onReady, which may begin another wait
  if (onReady) onReady();
}

void OnStoreTimeout() {
  EndWait();
  ServiceLocator::GetUIService()->GetUIContainer<OfflineNoticeUI>().ShowGoogleOfflineNotice();
}

/// Despite its name, Finalize connects to the store. At the start of the game, that may have failed.
void ConnectAgain(Backend::InAppPurchaseService& store) { store.Finalize(); }
}  // namespace

void WhenStoreIsReady(float timeout, std::function<void()> onReady) {
  auto& store = Backend::InAppPurchaseService::Instance();
  if (store.IsInitialized()) return onReady();
  // One of these two functions ends the wait: OnStoreReady, which calls onReady, or OnStoreTimeout.
  store.OnInitializedInAppPurchaseService.RegisterListener(Engine::Listen<&OnStoreReady>());
  Engine::State::Get<StoreWait>() = {.onReady = std::move(onReady),
                                     .spinner = Vexo::LoadingScreen::HoldSpinner(timeout, OnStoreTimeout)};
  ConnectAgain(store);
}

}  // namespace QIV
