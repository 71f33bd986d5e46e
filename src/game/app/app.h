// The application object: starts the services of the process, then loads the game behind the loading bar.
#pragma once
#include "engine/scene/scenes.h"
#include "game/core/app.h"
#include "game/core/loading/asset_bundle_service.h"
#include "game/core/service_locator.h"
#include "game/services/ads/ad_service.h"
#include "game/services/notifications/notification_service.h"
#include "game/ui/loading_screen_progress.h"

class UpdateAppUI;

namespace QIV {

namespace Backend {
class BackendService;
}

class App : public Vexo::App {
 public:
  static void Describe(Engine::Description<App>& d);
  App();
  ~App() override;
  void Started() override;

 private:
  void RegisterServices();
  void InitServices();
  void OnProgressIsDone();

  Engine::Ref<AssetBundleService> assetBundleService;
  Engine::Ref<Backend::BackendService> backendService;
  Engine::Ref<UpdateAppUI> updateAppUI;
  Vexo::LoadingScreenProgress::Parts loadingScreenProgress;
  std::unique_ptr<NotificationService> notificationService;
  std::unique_ptr<AdService> adService;
};

}  // namespace QIV

namespace Vexo {

/// Loads a scene while the loading bar is shown. The scene replaces the open scenes, or is added to them.
class AsyncSceneLoader : public LoadingScreenProgressPart {
 public:
  static void Describe(Engine::Description<AsyncSceneLoader>& d);
  void StartProgression() override;
  void Update() override;

 protected:
  void ProgressionRestarted() override { StartProgression(); }

 private:
  std::string scene;
  Engine::SceneMode loadSceneMode = Engine::SceneMode::Replace;
  Engine::SceneLoad asyncOperation;
};

}  // namespace Vexo
