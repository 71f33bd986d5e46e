#include "game/app/app.h"

#include "engine/system/device.h"
#include "game/app/start_screen_ui.h"
#include "game/app/start_steps.h"
#include "game/core/service_locator.h"
#include "game/core/time/time_provider_service.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV {

ENGINE_REGISTER(App, Vexo::AsyncSceneLoader);

void App::Describe(Engine::Description<App>& d) {
  d.Base<Vexo::App>().Fields<&App::assetBundleService, &App::loadingScreenProgress>();
}

void App::Started() {
  Vexo::App::Started();
  Engine::Device::KeepAwake(true);
  Start<App>(
      *this,
      {{"services", &App::RegisterServices}, {"time", &App::InitializeTime}, {"loading", &App::ShowLoading}});
}

void App::RegisterServices() { ServiceLocator::SetAssetBundleService(assetBundleService.Get()); }
void App::InitializeTime() { com::kvib::lib::time::TimeProviderService::Instance().Initialize(); }
void App::ShowLoading() {
  Vexo::LoadingScreenProgress::Show([this] { OnProgressIsDone(); }, loadingScreenProgress);
}

void App::OnProgressIsDone() {
  Engine::Device::KeepAwake(false);
  IGameService& game = *ServiceLocator::GetGameService();
  if (LevelPlay::HasLevelToBeginWith())
    game.StartGame();
  else
    game.UI()->GetUIContainer<UI::StartScreenUI>().Show(game);
}

}  // namespace QIV

namespace Vexo {

namespace {
constexpr float LoadSceneAsynchronouslyDone = 0.9f;  // the scene waits there for its release
}

void AsyncSceneLoader::Describe(Engine::Description<AsyncSceneLoader>& d) {
  d.Base<LoadingScreenProgressPart>().Fields<&AsyncSceneLoader::scene>();
}

void AsyncSceneLoader::StartProgression() {
  SetProgressState(ProgressStates::Progressing);
  asyncOperation = Engine::LoadSceneInBackground(scene, Engine::SceneMode::Replace);
}

void AsyncSceneLoader::Update() {
  if (ProgressState() != ProgressStates::Progressing) return;
  if (asyncOperation.Failed()) {
    SetProgressErrorText(Loc::ScriptLocalization::Error::InternalServerError());
    return SetProgressState(ProgressStates::Error);
  }
  const float progress = asyncOperation.Progress();
  SetProgress(std::min(progress / LoadSceneAsynchronouslyDone, 1.f));
  if (progress < LoadSceneAsynchronouslyDone) return;
  SetProgressState(ProgressStates::Done);
  asyncOperation.Release();
}

}  // namespace Vexo
