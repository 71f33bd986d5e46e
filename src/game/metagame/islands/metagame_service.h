// Shows an island between levels, plays the intro zoom, and loads another island when the player travels.
#pragma once
#include "engine/render/camera.h"
#include "engine/scene/scenes.h"
#include "game/core/camera/smooth_orbit_camera.h"
#include "game/core/i_game_service.h"
#include "game/core/loading/web_request.h"
#include "game/core/scene_behaviour.h"
#include "game/metagame/islands/i_metagame_service.h"
#include "game/metagame/islands/island_service.h"
#include "game/metagame/islands/metagame_element_pools.h"
#include "game/metagame/level_flow/pre_game_ui.h"
#include "game/player/islands/island_data.h"
#include "game/player/records/reward_vo.h"
#include "game/tutorial/steps.h"
#include "game/ui/ui_container.h"

namespace QIV::Metagame {

/// Available as ServiceLocator::GetMetagameService() from Initialize on. Each heading below names the source
/// file of its functions.
class MetagameService : public Vexo::SceneBehaviour, public IMetagameService, public IMetagameServiceForUI {
 public:
  using PetId = Backend::Data::PetData::PetId;
  static void Describe(Engine::Description<MetagameService>& d);

  // ---- Activation, the intro zoom and the way into a level: metagame_service.cpp

  void Initialize(IGameService& game, bool loadIslandOnInitialize);
  /// True from the start of the metagame until the next level starts.
  bool Activated() const { return activated; }
  /// Whether the player is free to act on the island: no popup, no flight of the camera, no loading.
  bool IsAtRest() const;
  /// Calls `show` as soon as IsAtRest() is true, so that a late answer from the backend doesn't interrupt a
  /// level. If `show` presents a new pet, pass that pet as `newPet`. The island then doesn't place it too
  /// early.
  void ShowWhenAtRest(Action show, PetId newPet = PetId::None) {
    waitingForRest.push_back({std::move(show), newPet});
  }
  bool HasYetToPresent(PetId pet) const;
  /// Whether something given to ShowWhenAtRest still waits.
  bool HasYetToShow() const { return !waitingForRest.empty(); }
  /// Called when the account changes: drops all that was given to ShowWhenAtRest.
  void ForgetWaitingPopups() { waitingForRest.clear(); }
  UI::MetagameUI* UI() const override;
  EventList<>& OnMetagameReadyForInteraction() override { return onMetagameReadyForInteraction; }
  CameraZoom StartMetagameCameraZoomState() const override { return startMetagameCameraZoom; }
  MetaGameElementPools& MetagameElementsPool() const override { return *metagameElementsPool; }
  Metagame::PetGraphicsPools& PetGraphicsPools() const { return metagameElementsPool->PetGraphicsPools(); }
  Vexo::PoolSystem::EmptySceneObjectPool& EmptySceneObjectPool() const {
    return metagameElementsPool->EmptySceneObjectPool();
  }

  using PreGameUIState = Gameplay::UI::PreGameUI::PreGameUIState;
  void StartLevel() override { StartLevel(PreGameUIState::Standard); }
  /// `state` selects the next standard level or an event's level.
  void StartLevel(PreGameUIState state);
  bool UpdateLivesTimer() const override { return updateLivesTimer; }
  void SetUpdateLivesTimer(bool value) override { updateLivesTimer = value; }
  void CheckPetShopHighlighter() override;
  void TogglePetListHighlighter(bool active);

  void Update() override;
  void LateUpdate() override;

  // ---- Loading islands: metagame_service_islands.cpp

  EventList<IIslandService&>& OnIslandInitialized() override { return onIslandInitialized; }
  EventList<Metagame::IslandData&>& OnIslandLoad() override { return onIslandLoad; }
  EventList<Metagame::IslandData&>& OnIslandUnload() override { return onIslandUnload; }
  Metagame::IslandData* IslandData() const override { return islandData; }
  /// Null before the first island, and while the scene of another one loads.
  Metagame::IslandService* IslandService() const { return islandService.Get(); }
  bool IslandLoaded() const { return islandService.Get() != nullptr; }
  bool IsLoadingIsland() const { return islandBeingLoaded != nullptr; }

  void LoadIsland(int islandIndex, bool showLoadingScreen, Action onDone) override;
  /// One load runs at a time. If several others are requested meanwhile, only the latest of them runs next.
  void LoadIsland(Metagame::IslandData* island, Action onDone);
  void TravelTo(int islandIndex) override;
  void ReloadIsland() override;

  // ---- The welcome chain: metagame_service_welcome.cpp

  /// Opens the first popup that is due, unless one is open or the camera flies.
  void MetagameReadyForInteraction();
  void ShowDailyChallengeIntroduction();
  void ShowDailyChallengeEndedUI();
  /// These three may be called at any time, and do nothing while a popup is open.
  void OnDailyChallengeEnded() { ShowDailyChallengeEndedUI(); }
  void OnNeedToBeConnectedToFacebook();
  void OnCollectionEventLevelNotReached();

 private:
  void OnMetagameStarted();
  void OnGameplayStarted(Gameplay::GameplayMode) { Deactivate(); }
  void Activate();
  void Deactivate();
  void RestartPullingUserData();
  Engine::Routine PullUserData();
  void OnApplicationPause(bool paused);
  void ScheduleFreeDiamondsNotification();
  SmoothOrbitCamera& Orbit() const { return *cameraContainer; }
  void SetCameraSettings();
  void PrepareIntroZoom();
  void BeginIntroZoom();
  bool IsIntroZoomComplete() const;
  void EndIntroZoom();

  void BeginLoad(Metagame::IslandData& island);
  void OnBundleLoaded(Engine::Bundle*);
  void OnBundleFailed(WebRequestErrorEnum, const std::string& text);
  void UnloadShownIsland(const Metagame::IslandData& next);
  Engine::Routine InitializeIslandWhenLoaded(Engine::SceneLoad load);
  bool InitializeIsland();
  void EndLoad(bool loaded);
  void ShowLoadFailed();
  void LoadFailedDialogClosed(Vexo::UIContainer* dialog);

  void InitializeWelcomeChain();
  void ContinueWelcomeChain() { MetagameReadyForInteraction(); }
  void OnWelcomePopupClosed(Vexo::UIContainer*) { ContinueWelcomeChain(); }
  void OnChallengeIntroductionClosed(Vexo::UIContainer* toaster);
  void ClaimPendingReward();
  void ShowClaimedReward(const RewardVO& reward);
  void ShowWhatsNew();
  void ShowPromotionWhenStoreIsReady();
  void ShowPromotionUIDelayed();
  void IntroduceCollectionEvent();
  void IntroduceCollectionEventAfter(FTUE::FTUEStep completed);
  void IntroduceProgressBar();

  std::string islandTag = "Island";
  std::vector<Engine::Ref<Engine::SceneObject>> elements;  // active only in the island view
  Engine::Ref<SmoothOrbitCamera> cameraContainer;
  Engine::Ref<Engine::Camera> metagameCamera;
  Engine::Ref<MetaGameElementPools> metagameElementsPool;
  float secondsBetweenUserDataPulls = 60;

  EventList<Metagame::IslandData&> onIslandLoad{2}, onIslandUnload{2};
  EventList<IIslandService&> onIslandInitialized{2};
  EventList<> onMetagameReadyForInteraction{5};
  Engine::Ref<IGameService> gameService;
  Engine::Ref<UI::MetagameUI> ui;
  Engine::Ref<Metagame::IslandService> islandService;
  Metagame::IslandData* islandData = nullptr;
  Metagame::IslandData *islandBeingLoaded = nullptr, *nextIslandToLoad = nullptr;
  struct WaitingForRest {
    Action show;
    PetId newPet;
  };
  std::vector<WaitingForRest> waitingForRest;
  std::vector<Action> onLoadDone;  // called when an island has loaded and no other load waits
  Engine::RoutineHandle pullUserData;
  std::string introducedChallenge;  // the localization prefix of the challenge that was introduced last
  CameraZoom startMetagameCameraZoom = CameraZoom::Start;
  float defaultCameraDistance = -1, defaultSmoothTime = -1;
  bool activated = false, firstTimeStarted = true, updateLivesTimer = false;
  bool claimingReward = false, hasAskedForNotifications = false;
};

}  // namespace QIV::Metagame
