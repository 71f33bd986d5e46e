#include "game/backend/backend_service.h"

#include "engine/app/app.h"
#include "engine/system/clock.h"
#include "engine/system/device.h"
#include "game/backend/queue/action_service.h"
#include "game/core/app.h"
#include "game/core/build_info.h"
#include "game/core/service_locator.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/doobering_service.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_send_event_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/chat/helpshift_service.h"
#include "game/services/delta_dna_service.h"
#include "game/services/social/facebook_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen_progress.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"
#include "platform/crash_reports.h"

namespace QIV::Backend {

ENGINE_REGISTER(BackendService);

void BackendService::Describe(Engine::Description<BackendService>& d) {
  using B = BackendService;
  d.Base<LoadingScreenProgressPart>()
      .Fields<&B::baseAssumedDuration, &B::additionalAssumedDurationPerActionQueueEntry,
              &B::playfabLoginTimeout, &B::firstLoginTimeout>();
}

UserService& BackendService::UserService() const { return Backend::UserService::Instance(); }
bool BackendService::IsOnline() const { return Engine::Device::Network() != Engine::Reachability::None; }
bool BackendService::IsOnlineAndLoggedIn() const {
  return IsOnline() && BackendClient::Instance().IsClientLoggedIn();
}

/// Called once, when the backend's part of the loading bar begins. This part fills over an assumed duration.
void BackendService::StartProgression() {
  const auto queuedActions = static_cast<float>(ActionService::Instance().ActionQueueCount());
  assumedProgressDuration.SetDurationLength(baseAssumedDuration +
                                            queuedActions * additionalAssumedDurationPerActionQueueEntry);
  SetProgressState(ProgressStates::Progressing);
  // Continue even if Initialize throws an exception: the player may be able to play offline.
  Engine::CatchAndLog(this, [this] { Initialize(); });
  StartLogin();
}

/// Called when the loading bar starts again after an error.
void BackendService::ProgressionRestarted() { StartLogin(); }

/// Logs in. Without a network, starts the game offline or, if the player may not do that, shows an error.
void BackendService::StartLogin() {
  progressSteps.reset();
  assumedProgressDuration.Restart();
  loginHasFailed = false;
  if (!IsOnline()) {
    // FinishLoading starts the game, even without a login.
    IsPlayerAllowedToPlayOffline() ? FinishLoading() : ShowOfflineError();
    return;
  }
  playfabLoginTimeoutRoutine = StartRoutine(WaitForLoginTimeout());
  try {
    PlayfabLogin();
  } catch (const std::exception& fault) {
    Platform::ReportCrash("PlayfabLogin failed", fault.what(), Engine::StackOfThrow());
    HandleFailedPlayfabLogin();
  }
}

void BackendService::Update() {
  if (ProgressState() == ProgressStates::Progressing) SetProgress(assumedProgressDuration.PercentagePassed());
  if (waitsForNetwork && IsOnline()) {
    waitsForNetwork = false;
    if (ProgressState() == ProgressStates::Error) RestartProgression();
  }
}

void BackendService::RegisterOnApplicationEvents() {
  Vexo::App::OnApplicationPauseEvent().RegisterListener(
      Engine::Listen<&BackendService::OnApplicationPause>(this));
  Vexo::App::OnApplicationQuitEvent().RegisterListener(
      Engine::Listen<&BackendService::OnApplicationQuit>(this));
  Engine::App::OnFocus().Add(Engine::Listen<&BackendService::OnFocus>(this));
}

/// Sets the dialog that asks the player to update the game while the loading bar is shown.
void BackendService::InitForceUpdateProcess(UpdateAppUI* dialog) { updateUI = dialog; }

bool BackendService::RequiresUpdate() const {
  const OSUpdateData& update = UserService().UpdateData.androidData;
  return update.force && update.version > BuildInfo::VersionRawNumber;
}

bool BackendService::IsPlayerAllowedToPlayOffline() const {
  return UserService().CurrentLevel > 0 && UserService().UserDataCacheValid &&
         CatalogService::Instance().HasItems() && InventoryService::Instance().HasData() &&
         IslandUpgradeService::Instance().HasUserData();
}

void BackendService::Execute(const ActionPtr& action) {
  if (action->Prioritize())
    ActionService::Instance().ExecuteImmediate(action);
  else
    ActionService::Instance().EnqueueAction(action);
}

void BackendService::Initialize() {
  if (isInitialized) throw std::logic_error("The BackendService can only be initialized once!");
  UserService().Initialize();
  DooberingService::Instance().Initialize();  // the rewards for tapping and feeding pets
  BackendClient::Instance().SetTitleId(Settings().PlayFabTitleId());
  DataCortexTrackingService::Instance().SendSessionStartEvent();
  DataCortexTrackingService::Instance().SendColdStartDauEvent();
  isInitialized = true;
  InitializationDoneEvent.CallListeners();
  // Not part of the initialization, as this is repeated whenever the player returns to the game.
  FacebookService::Instance().InitializeOrActivateFacebook();
}

/// Marks the step as done. The last of the steps finishes the backend's part of the loading bar.
void BackendService::UpdateProgress(StartStep step) {
  if (progressSteps.all()) return;  // a later login repeats the steps
  progressSteps.set(static_cast<std::size_t>(step));
  if (progressSteps.all() && ProgressState() == ProgressStates::Progressing) FinishLoading();
}

/// Ends the backend's part of the loading bar. The game then starts, with or without a login.
void BackendService::FinishLoading() {
  StopRoutine(playfabLoginTimeoutRoutine);
  hasFinishedLoading = true;
  SetProgress(1);
  SetProgressState(ProgressStates::Done);
}

void BackendService::ShowError(std::string_view text) {
  StopRoutine(playfabLoginTimeoutRoutine);
  assumedProgressDuration.Reset(/*restartDirectly=*/false);
  SetProgressErrorText(text);
  SetProgressState(ProgressStates::Error);
}

void BackendService::ShowOfflineError() {
  waitsForNetwork = !IsOnline();
  ShowError(Loc::ScriptLocalization::Error::Offline());
}

/// Waits until the login fails or has taken too long. Players who may play offline only wait for
/// `playfabLoginTimeout`. All others can't play without a login, so they wait for `firstLoginTimeout`.
Engine::Routine BackendService::WaitForLoginTimeout() {
  const float seconds = IsPlayerAllowedToPlayOffline() ? playfabLoginTimeout : firstLoginTimeout;
  const Vexo::Duration timeout(seconds, /*startDirectly=*/true);
  co_await Engine::Until([&] { return loginHasFailed || timeout.Ended(); });
  if (ProgressState() == ProgressStates::Progressing) HandleFailedPlayfabLogin();
}

/// Starts the game offline if the player may play offline, and if no update is required. Otherwise, tells the
/// player why the game can't start.
void BackendService::HandleFailedPlayfabLogin() {
  if (!IsPlayerAllowedToPlayOffline())
    ShowOfflineError();
  else if (RequiresUpdate())
    ShowUpdateDialog();
  else
    FinishLoading();
}

/// Reports the error. If the player's data has been imported and the player may play offline, starts the
/// game. Otherwise, shows the error on the loading bar.
void BackendService::GoToErrorState(const std::string& message) {
  const bool isPlayerImported = progressSteps.test(static_cast<std::size_t>(StartStep::Import));
  if (isPlayerImported && IsPlayerAllowedToPlayOffline())
    FinishLoading();
  else
    ShowError(Loc::ScriptLocalization::Error::InternalServerError());
  Platform::ReportCrash("Playfab initialize request error", message, /*stack=*/{});
}

void BackendService::ShowUpdateDialog() {
  namespace Text = Loc::ScriptLocalization::StartScreen;
  StopRoutine(playfabLoginTimeoutRoutine);  // otherwise it could still report a failed login
  // Once the game has started, the dialog must block its input. Only the game's own dialog can do that, and
  // it can't be used before the loading bar has closed. So tries again until then.
  const bool isLoadingBarClosing = hasFinishedLoading && Vexo::LoadingScreenProgress::IsActive();
  if (isLoadingBarClosing)
    return CallLater(Engine::Listen<&BackendService::ShowUpdateDialog>(this), /*seconds=*/0);
  UpdateAppUI* dialog = PrepareUpdateDialog();
  if (!dialog) return;
  const auto openStore = [this](ConfirmUI&) {
    lostFocusByForceUpdate = true;
    Engine::Device::Open(UserService().UpdateData.androidData.link);
  };
  dialog->Show(Text::ForceUpdateHeading(), Text::ForceUpdateMessage(), openStore, /*cancel=*/{},
               /*confirmOnly=*/true);
}

/// Returns the loading screen's dialog while the loading bar is shown, and the game's dialog after that. The
/// player can't get past the game's dialog: when another screen covers or closes it, it opens again on top.
UpdateAppUI* BackendService::PrepareUpdateDialog() {
  Vexo::UIService* uiService = ServiceLocator::GetUIService();
  if (!uiService || Vexo::LoadingScreenProgress::IsActive()) return updateUI.Get();
  auto& dialog = uiService->GetUIContainer<UpdateAppUI>();
  dialog.OnPopupOpenedOnTop.RegisterListener(Engine::Listen<&BackendService::CloseCoveredUpdateDialog>(this));
  dialog.OnClosed.RegisterListener(Engine::Listen<&BackendService::ReopenUpdateDialog>(this));
  return &dialog;
}

void BackendService::CloseCoveredUpdateDialog(Vexo::UIContainer* dialog, Vexo::UIContainer*) {
  dialog->InstantClose();
}
void BackendService::ReopenUpdateDialog(Vexo::UIContainer*) {
  CallLater(Engine::Listen<&BackendService::ShowUpdateDialog>(this), /*seconds=*/0);
}

void BackendService::OnApplicationPause(bool paused) {
  paused ? EnterBackground() : ReturnFromBackground();
  DataCortexSendEventService::Instance().OnApplicationPaused(paused);
}

void BackendService::EnterBackground() {
  if (!isInitialized) return;
  const auto secondsSinceStart = static_cast<float>(Engine::Clock::SecondsSinceStart());
  DataCortexTrackingService::Instance().SendBackgroundSessionEvent("session_end", secondsSinceStart);
  ActionService::Instance().SetQueueProcessingPaused(true);
  ActionService::Instance().Save();
}

void BackendService::ReturnFromBackground() {
  auto& tracker = DataCortexTrackingService::Instance();
  tracker.SendDauTracking();
  if (isInitialized) FetchTuningData();
  ReLoginToPlayFab(/*showSpinner=*/true);
  if (hasFinishedLoading) UpdateCombinedPlayerInfo();  // the player may have played on another device
  if (isInitialized) {
    tracker.SendBackgroundSessionEvent("session_start");
    ActionService::Instance().SetQueueProcessingPaused(false);  // EnterBackground has paused it
  }
  // If the update dialog has sent the player to the store, quit, so that the player starts the updated game.
  if (lostFocusByForceUpdate) Engine::App::Quit();
  lostFocusByForceUpdate = false;
  FacebookService::Instance().InitializeOrActivateFacebook();
}

/// When the player changes to this window, friends who play in another one may have sent requests.
void BackendService::OnFocus(bool focused) {
  if (focused) FacebookService::Instance().ProcessAppLink();
}

void BackendService::OnApplicationQuit() {
  DataCortexTrackingService::Instance().SendSessionEndEvent();
  DeltaDNAService::Instance().Destroy();
  DataCortexSendEventService::Instance().Destroy();
  ActionService::Instance().Destroy();
  HelpshiftService::Instance().OnApplicationQuit();
}

}  // namespace QIV::Backend
