#include "game/app/game_service.h"

#include "engine/scene/world.h"
#include "engine/system/device.h"
#include "engine/text/terms.h"
#include "game/app/start_steps.h"
#include "game/core/input/touch_input_handler.h"
#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/events/collection/collection_event_service.h"
#include "game/metagame/dialogs/rate_us_ui.h"
#include "game/metagame/islands/island_service.h"
#include "game/metagame/pets/pet_graphics_pools.h"
#include "game/metagame/shop/purchase_status_ui.h"
#include "game/player/audio_status_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/social/social_account.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/player/user_service/user_service.h"
#include "game/services/notifications/notification_service.h"
#include "game/services/rate_us_service.h"
#include "game/ui/loading_screen.h"

namespace QIV {

using Vexo::LoadingScreen;

ENGINE_REGISTER(GameService);

namespace {
constexpr int framesToSettle = 3;  // the loading screen still covers the first frames after loading

struct InitializationEvents {
  EventList<> onFinished;
};
}  // namespace

/// Content sets these fields, in GameService.tree.
void GameService::Describe(Engine::Description<GameService>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&GameService::audioService, &GameService::uiService, &GameService::cameraService,
              &GameService::petGraphicsPools, &GameService::gameplay, &GameService::levels,
              &GameService::metagame, &GameService::startCamera, &GameService::textureConfig,
              &GameService::rewardData, &GameService::allIslandData, &GameService::allLevelData,
              &GameService::allBossLevelData, &GameService::tutorials>();
}

EventList<>& GameService::OnFinishedInitialization() {
  return Engine::State::Get<InitializationEvents>().onFinished;
}
Vexo::Input::IEventInput* GameService::Input() const { return ServiceLocator::GetInputService(); }

Metagame::IMetagameService* GameService::Metagame() const { return ServiceLocator::GetMetagameService(); }
Metagame::IIslandService* GameService::Island() const { return metagame->IslandService(); }

void GameService::Created() {
  ServiceLocator::SetGameService(this);
  Engine::World::Current().KeepForever(Object());
  IslandUpgradeService& islands = IslandUpgradeService::Instance();
  RunStartSteps({
      {"experiments", [this] { experiments.Join(); }},
      {"islands",
       [&] {
         if (allIslandData) islands.Model().LoadIslandUpgradeData(*allIslandData);
       }},
      {"services", [this] { RegisterServices(); }},
      {"audio", [this] { SwitchAudioOn(); }},
      {"localization", [this] { InitializeLocalization(); }},
      {"notifications", [this] { RegisterForNotifications(); }},
      {"input", [this] { AddInputHandler(); }},
      {"screens", [this] { uiService->Initialize(); }},
      {"account screens",
       [this] {
         accountScreens.Initialize(*this);
         IPictureSource::Set(&pictureSource);
       }},
      {"pets", [this] { InitializePets(); }},
      {"levels",
       [this] {
         levels->Initialize(*this);
         gameplay->Initialize(*this, *levels);
       }},
      {"live events",
       [this] {
         levels->SetEventLevels(&eventLevels);
         IEventScreens::Set(&eventScreens);
         islandEvents.Initialize();
       }},
      {"tutorials",
       [this] {
         if (tutorials && !FTUE::FTUEService::IsSwitchedOff())
           tutorials.Instantiate({.parent = &Object()}).ConnectToGame(*this);
       }},
      {"island colours", [&] { islands.HandleMigrationOfUserIslandUpgradeDataForCustomColors(); }},
  });
}

void GameService::RegisterServices() {
  ServiceLocator::SetAudioService(audioService.Get());
  ServiceLocator::SetUIService(uiService.Get());
  ServiceLocator::SetCameraService(cameraService.Get());
}

void GameService::SwitchAudioOn() {
  const auto& user = Backend::UserService::Instance();
  audioService->EnableMusic(user.PlayMusic);
  audioService->EnableSFX(user.PlaySFX);
  AudioStatusService::Instance().Initialize();
}

// The first start sets the language: changing the device's language later doesn't change the game's.
void GameService::InitializeLocalization() {
  if (Engine::Terms::HasStoredChoice()) return;
  std::string code = Engine::Device::Locale();
  std::replace(code.begin(), code.end(), '_', '-');
  Engine::Terms::SetLanguage(Engine::Terms::Language(), code, /*remember=*/true, /*force=*/true);
}

void GameService::RegisterForNotifications() {
  auto* notifications = ServiceLocator::GetNotificationService();
  if (notifications && ServiceLocator::GetBackendService()->IsOnline() &&
      Backend::UserService::Instance().softNotificationOptIn == SoftNotificationOptIn::softOptIn)
    notifications->RegisterForNotifications();
}

/// Does nothing if there is an input service already, such as a robot's.
void GameService::AddInputHandler() {
  if (Input()) return;
  Engine::World::Current().Make("InputHandler", &Object()).Add<Input::TouchInputHandler>();
}

void GameService::InitializePets() {
  if (!petGraphicsPools) return;  // null unless Game.tree has set it
  petGraphicsPools->Initialize(Engine::Load<PetConfiguration>(PetConfiguration::path));
  ServiceLocator::SetPetGraphicsPools(petGraphicsPools.Get());
}

void GameService::StartGame(bool finishInitialization) {
  InitializeBackend();
  InitializeMetagame(/*loadIslandOnInitialize=*/finishInitialization);
  if (finishInitialization) FinishInitialization();
}

/// Gives the backend's services the game's data, and lets them open the game's screens.
void GameService::InitializeBackend() {
  if (backendIsInitialized) return;
  backendIsInitialized = true;
  onResetPlayerProgress.RegisterListener(
      Engine::Listen<&Backend::UserService::OnResetPlayerProgress>(&Backend::UserService::Instance()));
  ServiceLocator::GetBackendService()->InitializeGame({.levels = AllLevelData(),
                                                       .islands = allIslandData,
                                                       .bossLevels = allBossLevelData,
                                                       .rewards = rewardData});
  Backend::SocialAccount::Instance().PayLinkReward();  // if the player linked an account but wasn't paid yet
  RateUsService::Instance().OnRateUsDue.RegisterListener(Engine::Listen<&RateUsUI::OnRateUsDue>());
  Backend::InAppPurchaseService::Instance().OnShowPurchaseStatus.RegisterListener(
      Engine::Listen<&QIV::UI::PurchaseStatusUI::OnStorePurchaseEnded>());
  Backend::InAppPurchaseService::Instance().Finalize();  // tells the store what the game sells
}

/// Returns the island that a daily challenge threatens. Otherwise, returns the player's active island.
Metagame::IslandData& GameService::IslandToShow() const {
  if (const auto& challenge = DailyChallengeService::Instance(); challenge.IsIslandThreatened())
    if (auto* threatenedIsland =
            ServiceLocator::GetBackendService()->GetIslandData(challenge.PlayerData()->AffectedIslandIndex))
      return *threatenedIsland;
  Metagame::IslandData* activeIsland = Backend::UserService::Instance().GetActiveIsland();
  return activeIsland ? *activeIsland : *ServiceLocator::GetBackendService()->GetIslandData(0);
}

/// Prepares the islands. With `loadIslandOnInitialize`, also loads the island to show.
void GameService::InitializeMetagame(bool loadIslandOnInitialize) {
  const Metagame::IslandData& island = IslandToShow();
  Backend::UserService::Instance().CurrentIsland = island.Index();
  Backend::UserService::Instance().CurrentIslandId = island.Id();
  // The field `metagame` is never null, but it only registers itself when it is initialized.
  const bool isInitialized = ServiceLocator::GetMetagameService() != nullptr;
  if (!isInitialized)
    metagame->Initialize(*this, loadIslandOnInitialize);
  else if (loadIslandOnInitialize)  // the start screen's Connect button has already set up the metagame
    metagame->TravelTo(island.Index());
}

/// Shows the island. At the first call, also starts the tutorials.
void GameService::FinishInitialization() {
  startCamera->SetActive(false);
  onMetagameStarted.CallListeners();
  if (initializationIsFinished) return;
  initializationIsFinished = true;
  if (auto* ftue = ServiceLocator::GetFTUEService()) ftue->Initialize();
  CollectionEventService::Instance().GameInitializationFinished();
  OnFinishedInitialization().CallListeners();
  // Only now, as the first call of onMetagameStarted isn't a return from a level.
  onMetagameStarted.RegisterListener(Engine::Listen<&GameService::OnReturnToMetagame>(this));
}

int GameService::GetHopperExperimentGroup() const {
  using Group = ExperimentGroups::Group;
  const Group group = ExperimentGroups::HopperGroup();
  if (group != Group::None)
    Engine::Log::Info(group == Group::A ? "HOPPER EXPERIMENT A" : "HOPPER EXPERIMENT B");
  return static_cast<int>(group);
}

void GameService::SwitchExperiment(bool experimentA) {
  experiments.SetFunnelGroup(experimentA ? ExperimentGroups::Group::A : ExperimentGroups::Group::B);
  ServiceLocator::GetBackendService()->ChangeLevelData(AllLevelData());
  Engine::Log::Info(experimentA ? "experiment A: Trueexperiment B:False"
                                : "experiment A: Falseexperiment B:True");
}

/// Called when the player returns from a level, behind the loading screen. Loads another island if necessary.
void GameService::OnReturnToMetagame() {
  Backend::InAppPurchaseService::Instance().Finalize();  // tries again if the store was unreachable
  if (metagame->IsLoadingIsland()) return;  // the code that loads the island also hides the loading screen
  const int index = IslandToShow().Index();
  if (metagame->IslandLoaded() && index == Backend::UserService::Instance().CurrentIsland)
    LoadingScreen::Hide(framesToSettle);
  else
    metagame->LoadIsland(index, /*showLoadingScreen=*/false, [] { LoadingScreen::Hide(framesToSettle); });
}

void GameService::StartGameplay(Action onDoneStarting, Action onDoneLoading,
                                Gameplay::GameplayMode gameplayMode) {
  LoadingScreen::Show(
      [=, this] {
        if (onDoneLoading) onDoneLoading();
        onGameplayStarted.CallListeners(gameplayMode);
        if (onDoneStarting) onDoneStarting();
      },
      framesToSettle);
}

void GameService::StartMetagame(bool levelWon) {
  levelFinishedEventNeedsFiring = levelWon;
  constexpr int untilHidden = -1;  // the loading screen stays until the island has loaded
  LoadingScreen::Show([this] { onMetagameStarted.CallListeners(); }, untilHidden);
}

}  // namespace QIV
