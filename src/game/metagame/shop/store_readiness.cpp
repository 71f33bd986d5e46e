#include "game/metagame/shop/store_readiness.h"

#include "game/core/service_locator.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"

namespace QIV {

namespace {
struct StoreWait {
  std::function<void()> onReady;
};

void EndStoreWait() {
  const auto onReady = std::exchange(Engine::State::Part<StoreWait>().onReady, {});
  if (!onReady || !Vexo::LoadingScreen::IsSpinnerActive()) return;  // the player has gone on
  Vexo::LoadingScreen::HideSpinner();
  onReady();
}
}  // namespace

void WhenStoreIsReady(float timeout, std::function<void()> onReady) {
  auto& store = Backend::InAppPurchaseService::Instance();
  if (store.IsInitialized()) return onReady();
  Engine::State::Part<StoreWait>().onReady = std::move(onReady);
  store.OnInitializedInAppPurchaseService.RegisterListener(Engine::Listen<&EndStoreWait>());
  const auto giveUp = [] {
    Engine::State::Part<StoreWait>().onReady = {};
    ServiceLocator::GetUIService()->GetUIContainer<OfflineNoticeUI>().ShowGoogleOfflineNotice();
  };
  Vexo::LoadingScreen::ShowSpinner(giveUp, timeout);
  store.Finalize();  // it may have been out of reach at the start
}

}  // namespace QIV
