#include "game/metagame/islands/metagame_service.h"

#include "engine/ui/ui_events.h"
#include "game/backend/backend_service.h"
#include "game/core/app.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/camera/camera_service.h"
#include "game/core/camera/smooth_orbit_camera.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/core/time/time_provider_service.h"
#include "game/metagame/islands/i_island_events.h"
#include "game/metagame/islands/island_service.h"
#include "game/metagame/islands/metagame_element_pools.h"
#include "game/metagame/level_flow/pre_game_ui.h"
#include "game/metagame/screens/end_of_content_ui.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/player/user_service/user_service.h"
#include "game/services/notifications/notification_service.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV::Metagame {

using Backend::UserService;
using Engine::Listen;
using Vexo::LoadingScreen;

ENGINE_REGISTER(MetagameService);

namespace {
constexpr int framesUntilFirstIslandAppears = 60;
constexpr float remainingDistanceThatEndsZoom = 5;
}  // namespace

void MetagameService::Describe(Engine::Description<MetagameService>& d) {
  using Self = MetagameService;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::islandTag, &Self::elements, &Self::cameraContainer, &Self::metagameCamera,
              &Self::metagameElementsPool, &Self::secondsBetweenUserDataPulls>();
}

void MetagameService::Initialize(IGameService& game, bool loadIslandOnInitialize) {
  CameraService& cameras = *ServiceLocator::GetCameraService();
  cameras.SetMetagameCamera(metagameCamera.Get());
  cameras.SetOrbitCamera(&Orbit());
  gameService = &game;
  ui = &game.UI()->GetCachedUIContainer<UI::MetagameUI>();
  metagameElementsPool->Initialize(game);
  ServiceLocator::SetMetaGameService(this);

  game.OnGameplayStarted().RegisterListener(Listen<&MetagameService::OnGameplayStarted>(this));
  game.OnMetagameStarted().RegisterListener(Listen<&MetagameService::OnMetagameStarted>(this));
  Vexo::App::OnApplicationPauseEvent().RegisterListener(Listen<&MetagameService::OnApplicationPause>(this));
  InitializeWelcomeChain();
  if (loadIslandOnInitialize)
    LoadIsland(ServiceLocator::GetBackendService()->GetCurrentIslandData(),
               [] { LoadingScreen::Hide(framesUntilFirstIslandAppears); });
}

// ---- Activation

/// Called at the start of the game, and when the player returns from a level.
void MetagameService::OnMetagameStarted() {
  Activate();
  gameService->Input()->UnPause(this);
  if (firstTimeStarted) gameService->Audio()->PlayMusic(Audio::AudioActionNames::InitializeMusic);
  firstTimeStarted = false;
  gameService->Audio()->PlayMusic(Audio::AudioActionNames::PlayMetagameBackgroundMusic);
  SetCameraSettings();
  // If the intro zoom is still to come, its end calls these listeners.
  if (startMetagameCameraZoom == CameraZoom::Finished) onMetagameReadyForInteraction.CallListeners();
  // Does nothing unless the login was lost.
  ServiceLocator::GetBackendService()->ReLoginToPlayFab(/*showSpinner=*/false);
  CheckPetShopHighlighter();
}

/// Shows the island and its screen, and keeps the player's data up to date.
void MetagameService::Activate() {
  activated = true;
  for (const auto& element : elements) element->SetActive(true);
  ServiceLocator::GetCameraService()->SetCurrentMode(CameraService::CameraMode::Metagame);
  Vexo::UIService::SetCamera(metagameCamera.Get());
  ui->Show(*this, *gameService);
  RestartPullingUserData();
}

void MetagameService::Deactivate() {
  activated = false;
  for (const auto& element : elements) element->SetActive(false);
  ui->Hide(*this);
  StopRoutine(pullUserData);
}

bool MetagameService::IsAtRest() const {
  return activated && IslandLoaded() && !IsLoadingIsland() &&
         startMetagameCameraZoom == CameraZoom::Finished && !gameService->UI()->HasActivePopups() &&
         !gameService->UI()->IsPopupFading() && !gameService->UI()->IsInLetterboxMode() &&
         !ui->IsCinematicModeActive() && !LoadingScreen::IsActive() && !LoadingScreen::IsSpinnerActive() &&
         ServiceLocator::GetCameraService()->AnimationState() == CameraService::State::Idle &&
         Engine::UIEvents::Enabled();
}

bool MetagameService::HasYetToPresent(PetId pet) const {
  return std::ranges::count(waitingForRest, pet, &WaitingForRest::newPet) > 0 ||
         IIslandEvents::Current().IsPetWaiting(pet);
}

/// Shows the next popup that was passed to ShowWhenAtRest. Runs late, after everything that may open a popup
/// in this frame.
void MetagameService::LateUpdate() {
  if (waitingForRest.empty() || !IsAtRest()) return;
  const Action show = std::move(waitingForRest.front().show);
  waitingForRest.erase(waitingForRest.begin());
  show();
}

void MetagameService::RestartPullingUserData() {
  StopRoutine(pullUserData);
  pullUserData = StartRoutine(PullUserData());
}

/// Updates the player's data from the backend at regular intervals, and as soon as the game is online again.
Engine::Routine MetagameService::PullUserData() {
  for (;;) {
    Backend::BackendService& backend = *ServiceLocator::GetBackendService();
    backend.FetchSeeds();  // the random seeds of the next levels
    if (backend.IsOnlineAndLoggedIn())
      backend.UpdateCombinedPlayerInfo();
    else
      backend.ReLoginToPlayFab(/*showSpinner=*/false);
    const bool wasOnline = backend.IsOnline();
    const Vexo::Duration pauseBetweenPulls(secondsBetweenUserDataPulls, /*startDirectly=*/true);
    co_await Engine::Until([&] { return pauseBetweenPulls.Ended() || (!wasOnline && backend.IsOnline()); });
  }
}

void MetagameService::OnApplicationPause(bool paused) {
  if (paused) return ScheduleFreeDiamondsNotification();
  if (!activated) return;
  RestartPullingUserData();
  if (startMetagameCameraZoom == CameraZoom::Finished) onMetagameReadyForInteraction.CallListeners();
}

/// Lets the device notify the player when the next daily free gems are available.
void MetagameService::ScheduleFreeDiamondsNotification() {
  auto* notifications = ServiceLocator::GetNotificationService();
  if (!notifications) return;
  std::chrono::milliseconds timeLeft{};  // until the next free gems
  const bool areGemsAvailable = UserService::Instance().IsDailyFreeDiamondsAllowed(timeLeft);
  if (areGemsAvailable) return;
  const auto seconds = std::chrono::floor<std::chrono::seconds>(timeLeft);
  if (seconds.count() <= 0) return;
  notifications->ScheduleLocalNotification(TimeProviderService::Instance().DeviceTimeIn(seconds),
                                           Loc::ScriptLocalization::Notifications::ClaimFreeDiamondsNotif());
}

// ---- The camera and the intro zoom

/// Places the camera at the distance and angle that suit the island. Before the intro zoom, the camera is
/// further away.
void MetagameService::SetCameraSettings() {
  const CameraSettings& settings = ServiceLocator::GetCameraService()->Settings();
  SmoothOrbitCamera& orbit = Orbit();
  defaultCameraDistance = settings.DefaultCameraDistance();
  if (islandData) {
    if (islandData->DefaultCameraDistance() > 0) defaultCameraDistance = islandData->DefaultCameraDistance();
    const Engine::Vec3 angles = orbit.GetTransform().Angles();
    orbit.GetTransform().SetAngles({angles.x, islandData->DefaultCameraRotation(), angles.z});
  }
  const bool beforeZoom = startMetagameCameraZoom == CameraZoom::Start;
  orbit.SetMaxDistance(beforeZoom ? settings.StartMetagameCameraDistance() : settings.MaxCameraDistance());
  orbit.SetDistance(beforeZoom ? settings.StartMetagameCameraDistance() : defaultCameraDistance);
  orbit.ResetValues();  // moves the camera there at once
}

/// When the player arrives on an island, the camera zooms in on it. Begins this intro zoom when the loading
/// screen disappears, and ends it when the camera is close enough.
void MetagameService::Update() {
  if (!gameService) return;
  const LoadingScreen::States loadingScreen = LoadingScreen::State();
  const bool isUncovered =
      loadingScreen == LoadingScreen::States::Idle || loadingScreen == LoadingScreen::States::Hide;
  if (IsIntroZoomComplete()) EndIntroZoom();
  // Checked only now, as the end of a zoom may have begun a journey to another island.
  const bool isIslandVisible = isUncovered && IslandLoaded() && !IsLoadingIsland();
  const bool isZoomDue = startMetagameCameraZoom == CameraZoom::Start;
  if (isZoomDue && isIslandVisible) BeginIntroZoom();
}

/// Whether the camera has come close enough to the island.
bool MetagameService::IsIntroZoomComplete() const {
  const bool isZooming = startMetagameCameraZoom == CameraZoom::Zooming;
  const bool isCameraFlying =
      ServiceLocator::GetCameraService()->AnimationState() != CameraService::State::Idle;
  const float remainingDistance = std::fabs(Orbit().SmoothedDistance() - Orbit().Distance());
  return isZooming && !isCameraFlying && remainingDistance < remainingDistanceThatEndsZoom;
}

void MetagameService::PrepareIntroZoom() {
  if (startMetagameCameraZoom == CameraZoom::Zooming) Orbit().SetSmoothTime(defaultSmoothTime);
  startMetagameCameraZoom = CameraZoom::Start;
}

void MetagameService::BeginIntroZoom() {
  startMetagameCameraZoom = CameraZoom::Zooming;
  defaultSmoothTime = Orbit().SmoothTime();
  Orbit().SetDistance(defaultCameraDistance);
  Orbit().SetUserZoom(false);
  Orbit().SetSmoothTime(ServiceLocator::GetCameraService()->Settings().StartMetagameCameraZoomTime());
}

void MetagameService::EndIntroZoom() {
  startMetagameCameraZoom = CameraZoom::Finished;
  Orbit().SetUserZoom(true);
  Orbit().SetSmoothTime(defaultSmoothTime);
  Orbit().SetMaxDistance(ServiceLocator::GetCameraService()->Settings().MaxCameraDistance());
  if (activated) onMetagameReadyForInteraction.CallListeners();
}

// ---- The island screen

UI::MetagameUI* MetagameService::UI() const { return ui.Get(); }

/// Opens the screen from which the player starts a level. If the player has won all standard levels, opens
/// the end-of-content screen instead.
void MetagameService::StartLevel(PreGameUIState state) {
  const bool isEventLevel =
      state == PreGameUIState::DailyChallengeStandard || state == PreGameUIState::CollectionEventStandard;
  if (!isEventLevel && UserService::Instance().ReachedEndOfLevelContent())
    return gameService->UI()->GetUIContainer<UI::EndOfContentUI>().Show();
  // For an event level, the screen ignores the mode, and takes it from `state`.
  gameService->UI()->GetUIContainer<Gameplay::UI::PreGameUI>().Show(*gameService, state,
                                                                    Gameplay::GameplayMode::Standard);
}

/// Highlights the button of the pet shop if a pet was unlocked that the player hasn't seen there yet.
void MetagameService::CheckPetShopHighlighter() {
  TogglePetListHighlighter(!UserService::Instance().LatestUnlockedPet.empty());
}

void MetagameService::TogglePetListHighlighter(bool active) { ui->TogglePetListHighlighter(active); }

}  // namespace QIV::Metagame
