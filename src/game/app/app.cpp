/*
 * Brings the game from launch to its first screen. Started registers the services, starts those of
 * the account, and shows the loading bar, whose end leads to the start screen or straight into a
 * level. The scene loader at the end is a part of that loading: it fetches a scene in the
 * background, reports its progress, and adds the scene when it is ready. App and the loader don't
 * call each other.
 */
#include "game/app/app.h"

#include "engine/system/device.h"
#include "game/app/game_service.h"
#include "game/app/start_screen_ui.h"
#include "game/app/start_steps.h"
#include "game/backend/backend_service.h"
#include "game/backend/experiment_unlock_service_qiv.h"
#include "game/backend/queue/action_service.h"
#include "game/core/service_locator.h"
#include "game/core/time/time_provider_service.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/events/collection/collection_event_service.h"
#include "game/events/live_events.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/message_dao.h"
#include "game/player/user_service/user_service.h"
#include "game/services/ads/ad_service.h"
#include "game/services/analytics/data_cortex_send_event_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/analytics/event_trigger.h"
#include "game/services/experiments/experiment_manager_service.h"
#include "game/services/notifications/notification_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV {

ENGINE_REGISTER(App, Vexo::AsyncSceneLoader);

void App::Describe(Engine::Description<App>& d) {
  d.Base<Vexo::App>()
      .Fields<&App::assetBundleService, &App::backendService, &App::updateAppUI,
              &App::loadingScreenProgress>();
}

// Defaulted here, where the headers of the notification and ad services are included: a unique_ptr
// can only destroy a complete type.
App::App() = default;
App::~App() = default;

void App::Started() {
  Vexo::App::Started();
  // Keeps the screen on while the bar fills without any touches. OnProgressIsDone ends this.
  Engine::Device::KeepAwake(true);
  // The order matters. The account's services use what the first two steps set up, and the loading
  // bar comes last because its callback opens the game, which needs all of them.
  RunStartSteps({
      {"services", [this] { RegisterServices(); }},
      {"time", [] { TimeProviderService::Instance().Initialize(); }},
      {"account", [this] { InitServices(); }},
      {"loading",
       [this] { Vexo::LoadingScreenProgress::Show([this] { OnProgressIsDone(); }, loadingScreenProgress); }},
  });
}

void App::RegisterServices() {
  // Reads the backend's settings, so `backendService` must be assigned before App starts.
  notificationService =
      std::make_unique<NotificationService>(backendService->Settings().notificationsSettings);
  adService = std::make_unique<AdService>();
  // The locator gets plain pointers, while App keeps the ownership of the ad and notification
  // services. They must not be used after App is gone.
  ServiceLocator::SetAdService(adService.get());
  ServiceLocator::SetNotificationService(notificationService.get());
  ServiceLocator::SetAssetBundleService(assetBundleService.Get());
  ServiceLocator::SetBackendService(backendService.Get());
  backendService->InitForceUpdateProcess(updateAppUI.Get());  // the screen for outdated versions of the game
}

/// Starts the services of the player's account. Keep "user events" after "backend events": both listen for
/// the app being paused or closed, and the newest listener is called first. The player's record must be saved
/// before the action queue.
void App::InitServices() {
  RunStartSteps({
      {"actions", [] { ActionService::Instance().Init(); }},
      {"catalog", [] { CatalogService::Instance().Initialize(); }},
      {"lives", [] { LivesService::Instance().Initialize(); }},
      {"inventory", [] { InventoryService::Instance().Initialize(); }},
      {"island upgrades", [] { IslandUpgradeService::Instance().Initialize(); }},
      {"messages", [] { MessageService::Instance().Initialize(std::make_unique<MessageDAO>()); }},
      {"collection event", [] { CollectionEventService::Instance().Initialize(); }},
      {"event triggers", [] { Backend::EventTrigger::Initialize(); }},
      {"backend events", [this] { backendService->RegisterOnApplicationEvents(); }},
      {"user events", [] { Backend::UserService::Instance().RegisterOnApplicationEvents(); }},
      {"user", [] { Backend::UserService::Instance().Initialize(); }},
      {"analytics", [] { DataCortexSendEventService::Instance().Init(); }},
      {"daily challenge",
       [] {
         auto& challenge = DailyChallengeService::Instance();
         // Listens before its own initialization, so that it can't miss the moment when the game
         // service has finished.
         GameService::OnFinishedInitialization().RegisterListener(
             Engine::Listen<&DailyChallengeService::GameInitializationFinished>(&challenge));
         challenge.Initialize();
       }},
      {"live events", [] { LiveEvents::Instance().Register(); }},
      {"experiments",
       [this] {
         // The manager takes ownership of the unlock service, which is built from the backend's
         // settings.
         ExperimentManagerService::Instance().Init(
             std::make_unique<ExperimentUnlockServiceQiv>(backendService->Settings()));
       }},
      {"launch event", [] { DataCortexTrackingService::Instance().SendAppLaunchedEvent(); }},
  });
}

/// Called when the loading bar is full. Opens the start screen or, with the option --level, that level.
void App::OnProgressIsDone() {
  Engine::Device::KeepAwake(false);
  DataCortexTrackingService::Instance().SendDauTracking();  // counts the player as active today
  // RegisterServices doesn't set the game service. It must have been registered elsewhere by the
  // time the bar is full, as the pointer is used without a check.
  IGameService& game = *ServiceLocator::GetGameService();
  // Leaves here in the usual case. The two calls below are only for beginning with a level, and
  // the start screen gets the game instead.
  if (!LevelPlay::HasLevelToBeginWith()) return game.UI()->GetUIContainer<UI::StartScreenUI>().Show(game);
  // The game must be started before the gameplay. Both callbacks stay empty, as nothing here waits
  // for the level.
  game.StartGame();
  game.StartGameplay(/*onDoneStarting=*/{}, /*onDoneLoading=*/{}, Gameplay::GameplayMode::Standard);
}

}  // namespace QIV

namespace Vexo {

namespace {
// The progress at which a loaded scene waits for AddWhenLoaded().
constexpr float LoadSceneAsynchronouslyDone = 0.9f;
}  // namespace

// The scene and its mode are fields, so each loader object can be set up for another scene.
void AsyncSceneLoader::Describe(Engine::Description<AsyncSceneLoader>& d) {
  d.Base<LoadingScreenProgressPart>().Fields<&AsyncSceneLoader::scene, &AsyncSceneLoader::loadSceneMode>();
}

// Update does nothing until the state is Progressing, so it begins to ask for progress only once
// there is an operation to ask.
void AsyncSceneLoader::StartProgression() {
  SetProgressState(ProgressStates::Progressing);
  asyncOperation = Engine::LoadSceneInBackground(scene, loadSceneMode);
}

/// Reports the progress to the loading bar. When the scene has loaded, adds it to the world.
void AsyncSceneLoader::Update() {
  if (ProgressState() != ProgressStates::Progressing) return;
  // Checked before the progress, as a failed operation would not get to the end. The Error state
  // also stops further updates, so the failure is reported once.
  if (asyncOperation.Failed()) {
    // The text is set before the state, so that it is in place when the state turns to Error.
    SetProgressErrorText(Loc::ScriptLocalization::Error::InternalServerError());
    return SetProgressState(ProgressStates::Error);
  }
  const float progress = asyncOperation.Progress();
  constexpr float progressWhenLoaded = LoadSceneAsynchronouslyDone;
  // Stretches the range up to 0.9 over the whole bar: 0.45 gives 0.5, and 0.9 gives 1. Without the
  // limit, a progress of 1 would give about 1.11.
  SetProgress(std::min(progress / progressWhenLoaded, 1.f));
  if (progress < progressWhenLoaded) return;
  // Done makes later updates return at the top, so the scene is added only once.
  SetProgressState(ProgressStates::Done);
  asyncOperation.AddWhenLoaded();
}

}  // namespace Vexo
