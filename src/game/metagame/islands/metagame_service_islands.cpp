// Loads an island's bundle and scene, and initializes the island's IslandService.
#include "engine/scene/world.h"
#include "game/backend/backend_service.h"
#include "game/core/camera/smooth_orbit_camera.h"
#include "game/core/loading/asset_bundle_service.h"
#include "game/core/service_locator.h"
#include "game/metagame/islands/island_service.h"
#include "game/metagame/islands/metagame_element_pools.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV::Metagame {

using Engine::Listen;
using Vexo::LoadingScreen;

namespace {
constexpr int framesUntilIslandAppears = 3;  // from the end of loading until the loading screen hides

IslandData* IslandAt(int index) { return ServiceLocator::GetBackendService()->GetIslandData(index); }
}  // namespace

void MetagameService::TravelTo(int islandIndex) {
  LoadIsland(islandIndex, /*showLoadingScreen=*/true, [] { LoadingScreen::Hide(framesUntilIslandAppears); });
}

void MetagameService::ReloadIsland() { TravelTo(Backend::UserService::Instance().CurrentIsland); }

void MetagameService::LoadIsland(int islandIndex, bool showLoadingScreen, Action onDone) {
  PrepareIntroZoom();
  if (!showLoadingScreen) return LoadIsland(IslandAt(islandIndex), std::move(onDone));
  LoadingScreen::Show([this, islandIndex, onDone] { LoadIsland(IslandAt(islandIndex), onDone); },
                      /*waitAfterCallbackExecution=*/-1);  // stays until `onDone` hides it
}

/// Loads the first island instead if `island` is null or locked.
void MetagameService::LoadIsland(Metagame::IslandData* island, Action onDone) {
  if (!island || !IslandUpgradeService::Instance().IsIslandUnlocked(island->Index())) island = IslandAt(0);
  if (onDone) onLoadDone.push_back(std::move(onDone));
  if (islandBeingLoaded)
    nextIslandToLoad = island;  // EndLoad begins with it when the current load has ended
  else
    BeginLoad(*island);
}

void MetagameService::BeginLoad(Metagame::IslandData& island) {
  islandBeingLoaded = &island;
  ServiceLocator::GetAssetBundleService()->LoadAssetBundle(island.AssetBundleName(),
                                                           Listen<&MetagameService::OnBundleLoaded>(this),
                                                           Listen<&MetagameService::OnBundleFailed>(this));
}

void MetagameService::OnBundleFailed(WebRequestErrorEnum, const std::string& text) {
  Engine::Log::Warning("The bundle " + islandBeingLoaded->AssetBundleName() + " can't be loaded: " + text);
  EndLoad(/*loaded=*/false);
}

/// Replaces the shown island by the one whose bundle has loaded.
void MetagameService::OnBundleLoaded(Engine::Bundle*) {
  if (islandData) UnloadShownIsland(/*next=*/*islandBeingLoaded);
  islandData = islandBeingLoaded;
  Backend::UserService& user = Backend::UserService::Instance();
  user.CurrentIsland = islandData->Index();
  user.CurrentIslandId = islandData->Id();

  Engine::SceneLoad load = Engine::LoadSceneInBackground(islandData->SceneName(), Engine::SceneMode::Add);
  load.AddWhenLoaded();  // adds the scene to the world
  SetCameraSettings();
  onIslandLoad.CallListeners(*islandData);  // the island screen already shows this island's progress
  StartRoutine(InitializeIslandWhenLoaded(load));
}

/// Removes the shown island, so that `next` can replace it.
void MetagameService::UnloadShownIsland(const Metagame::IslandData& next) {
  if (islandService) islandService->Leave();
  islandService = {};
  Engine::UnloadScene(islandData->SceneName());
  if (islandData->Id() != next.Id())  // when an island is reloaded, it needs the same assets again
    ServiceLocator::GetAssetBundleService()->UnloadAssetBundleAssets(islandData->AssetBundleName());
  onIslandUnload.CallListeners(*islandData);
}

Engine::Routine MetagameService::InitializeIslandWhenLoaded(Engine::SceneLoad load) {
  co_await Engine::Until([&] { return load.Done() || load.Failed(); });
  EndLoad(!load.Failed() && InitializeIsland());
}

/// Finds the IslandService in the scene that has just loaded, and starts it. Returns false if there is none.
bool MetagameService::InitializeIsland() {
  Engine::World& world = Engine::World::Current();
  if (Engine::Scene* scene = world.FindScene(islandData->SceneName())) world.SetActiveScene(*scene);
  const Engine::SceneObject* root = world.FindByTag(islandTag);
  islandService = root ? root->Get<Metagame::IslandService>() : nullptr;
  if (!islandService) {
    Engine::Log::Error(islandData->SceneName() + " has no IslandService with the tag " + islandTag);
    return false;
  }
  Orbit().SetTarget(islandService->RotationCenter());
  islandService->Initialize(*islandData, *gameService, *metagameElementsPool, activated);
  onIslandInitialized.CallListeners(*islandService);
  return true;
}

void MetagameService::EndLoad(bool loaded) {
  islandBeingLoaded = nullptr;
  if (Metagame::IslandData* next = std::exchange(nextIslandToLoad, nullptr)) return BeginLoad(*next);
  const std::vector<Action> callbacks = std::exchange(onLoadDone, {});
  if (!loaded) return ShowLoadFailed();
  for (const Action& onDone : callbacks) onDone();
}

/// Tells the player that the island's files are missing.
void MetagameService::ShowLoadFailed() {
  namespace Terms = Loc::ScriptLocalization;
  // After a failure, EndLoad doesn't call the callback that usually hides the loading screen.
  LoadingScreen::Hide(framesUntilIslandAppears);
  if (!activated) return;  // the island isn't shown now, for example during a level
  auto& dialog = gameService->UI()->GetUIContainer<ConfirmUI>();
  dialog.Show(Terms::Misc::Sorry(), Terms::Error::GameFilesMissing());
  dialog.OnClosed.RegisterOnce(Listen<&MetagameService::LoadFailedDialogClosed>(this));
}

// Tries again if no island is loaded, as the player would see only an empty sea.
void MetagameService::LoadFailedDialogClosed(Vexo::UIContainer*) {
  if (activated && !IslandLoaded() && !islandBeingLoaded) ReloadIsland();
}

}  // namespace QIV::Metagame
