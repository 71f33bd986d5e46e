#include "game/app/game_service.h"

#include "engine/scene/world.h"
#include "engine/system/device.h"
#include "engine/text/terms.h"
#include "game/app/start_steps.h"
#include "game/backend/experiment_unlock_service_qiv.h"
#include "game/core/input/touch_input_handler.h"
#include "game/core/service_locator.h"
#include "game/metagame/pets/pet_graphics_pools.h"
#include "game/player/audio_status_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/player/user_service.h"
#include "game/services/experiments/experiment_manager_service.h"
#include "game/ui/loading_screen.h"

namespace QIV {

using com::kvib::qiv::service::IslandUpgradeService;
using Vexo::LoadingScreen;

ENGINE_REGISTER(GameService);

namespace {
constexpr int framesToSettle = 3;  // behind the curtain, after everything is in place

struct Finished {
  EventList<> initialization;
};
}  // namespace

void GameService::Describe(Engine::Description<GameService>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&GameService::audioService, &GameService::uiService, &GameService::cameraService,
              &GameService::petGraphicsPools, &GameService::gameplay, &GameService::levels,
              &GameService::levelChain, &GameService::textureConfig, &GameService::rewardData,
              &GameService::allIslandData, &GameService::allLevelData, &GameService::allBossLevelData>();
}

EventList<>& GameService::OnFinishedInitialization() {
  return Engine::State::Part<Finished>().initialization;
}
Vexo::Input::IEventInput* GameService::Input() const { return ServiceLocator::GetInputService(); }

void GameService::Created() {
  ServiceLocator::SetGameService(this);
  Engine::World::Current().KeepForever(Object());
  Start<GameService>(*this, {{"islands", &GameService::LoadIslandUpgradeData},
                             {"services", &GameService::RegisterServices},
                             {"audio", &GameService::SwitchAudioOn},
                             {"localization", &GameService::InitializeLocalization},
                             {"input", &GameService::AddInputHandler},
                             {"screens", &GameService::InitializeUI},
                             {"pets", &GameService::InitializePets},
                             {"levels", &GameService::InitializeLevels},
                             {"island colours", &GameService::MigrateIslandColors}});
}

void GameService::LoadIslandUpgradeData() {
  if (allIslandData) IslandUpgradeService::Instance().Model().LoadIslandUpgradeData(*allIslandData);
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
  com::kvib::qiv::service::AudioStatusService::Instance().Initialize();
}

// The first start settles the language: a device that is switched to another one later doesn't change the
// game.
void GameService::InitializeLocalization() {
  if (Engine::Terms::HasStoredChoice()) return;
  std::string code = Engine::Device::Locale();
  std::replace(code.begin(), code.end(), '_', '-');
  Engine::Terms::SetLanguage(Engine::Terms::Language(), code, true, true);
}

/// A robot brings its own hand.
void GameService::AddInputHandler() {
  if (Input()) return;
  Engine::World::Current().Make("InputHandler", &Object()).Add<Input::TouchInputHandler>();
}

void GameService::InitializePets() {
  if (!petGraphicsPools) return;  // a robot's scene shows none
  petGraphicsPools->Initialize(Engine::Load<PetConfiguration>(PetConfiguration::path));
  ServiceLocator::SetPetGraphicsPools(petGraphicsPools.Get());
}

void GameService::InitializeLevels() {
  levels->Initialize(*this);
  levelChain->Initialize(*this);
  gameplay->Initialize(*this, *levels);
}

void GameService::MigrateIslandColors() {
  IslandUpgradeService::Instance().HandleMigrationOfUserIslandUpgradeDataForCustomColors();
}

void GameService::StartGame(bool finishInitialization) {
  InitializeBackend();
  if (finishInitialization) FinishInitialization();
}

void GameService::InitializeBackend() {
  if (std::exchange(backendIsInitialized, true)) return;
  onResetPlayerProgress.RegisterListener(
      Engine::Listen<&Backend::UserService::OnResetPlayerProgress>(&Backend::UserService::Instance()));
  ServiceLocator::GetBackendService()->InitializeGame({.levels = allLevelData,
                                                       .islands = allIslandData,
                                                       .bossLevels = allBossLevelData,
                                                       .rewards = rewardData});
  Backend::InAppPurchaseService::Instance().Finalize();
}

void GameService::FinishInitialization() {
  onMetagameStarted.CallListeners();
  if (std::exchange(initializationIsFinished, true)) return;
  OnFinishedInitialization().CallListeners();
  onMetagameStarted.RegisterListener(Engine::Listen<&GameService::OnReturnToMetagame>(this));
}

int GameService::GetHopperExperimentGroup() const {
  namespace Experiments = com::kvib::qiv::util::ExperimentConstants;
  using com::kvib::lib::expmgr::service::ExperimentManagerService;
  const std::string variant =
      ExperimentManagerService::Instance().GetVariant(Experiments::EXPR_HOPPER_CHANGE);
  const int group = variant == Experiments::VARIANT_HOPPER_A_ENABLED   ? 1
                    : variant == Experiments::VARIANT_HOPPER_B_ENABLED ? 2
                                                                       : 0;
  if (group != 0) Engine::Log::Info(group == 1 ? "HOPPER EXPERIMENT A" : "HOPPER EXPERIMENT B");
  return group;
}

void GameService::OnReturnToMetagame() { LoadingScreen::Hide(framesToSettle); }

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
  LoadingScreen::Show([this] { onMetagameStarted.CallListeners(); }, -1);
}

}  // namespace QIV
