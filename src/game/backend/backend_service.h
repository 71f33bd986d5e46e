// The session with the backend, the copies of what it owns, and the game's levels and islands. Each block
// below names the source that holds it.
#pragma once
#include <bitset>
#include <functional>

#include "game/backend/actions/slack_messenger.h"
#include "game/backend/level_lists.h"
#include "game/core/loading/loading_screen_progress_part.h"
#include "game/core/time/duration.h"
#include "game/player/islands/all_island_data.h"
#include "game/player/records/backend_settings.h"
#include "game/player/records/play_fab_models.h"
#include "game/player/records/reward_data.h"

class UpdateAppUI;
namespace Vexo {
class UIContainer;
}

namespace QIV::Backend {

class UserService;

/// One part of the loading bar. Its road: login, flush of the queue, migration, live-ops hooks, import, then
/// catalog, drop tables, currency details and tuning. ServiceLocator::GetBackendService finds it.
class BackendService : public Vexo::LoadingScreenProgressPart {
 public:
  using CombinedInfo = PlayFab::GetPlayerCombinedInfoResultPayload;
  using Level = Engine::Asset<Gameplay::LevelData>;
  static constexpr int ProgressStepsGameStart = 4;
  static void Describe(Engine::Description<BackendService>& d);

  BackendSettings& Settings() const { return BackendSettings::Instance(); }
  Backend::UserService& UserService() const;
  /// The device has a network.
  bool IsOnline() const;
  bool IsOnlineAndLoggedIn() const;

  // ---- Start, background and quit: backend_service.cpp

  /// With the info of every login, before the player's record imports it.
  EventList<const CombinedInfo&> OnPlayFabPlayerInfoLoaded{1};

  void StartProgression() override;
  void Update() override;
  /// The bar has come to its end, and never comes back: the player may be in the middle of something.
  bool HasLetPlayerIn() const { return hasLetPlayerIn; }
  /// Of the four steps of this start-up, those that are done.
  int ProgressStep() const { return static_cast<int>(progressSteps.count()); }
  void RegisterInitializationDoneEvent(const Engine::Listener<>& callback) {
    InitializationDoneEvent.RegisterListener(callback);
  }
  void RegisterOnApplicationEvents();
  void InitForceUpdateProcess(UpdateAppUI* dialog);
  bool RequiresUpdate() const;
  /// The player is past the first level, and all caches are there.
  bool IsPlayerAllowedToPlayOffline() const;

  /// At once if the action is prioritized, else into the queue.
  void Execute(const ActionPtr& action);
  /// The one SlackMessenger, or a new action of a standalone class; throws for any other.
  template <class T>
  std::shared_ptr<T> GetAction();

  // ---- Logins: backend_service_login.cpp

  struct AccountSwitch {
    std::string accessToken{}, deviceId{};  // the token counts, if there is one
    std::function<void()> onLoggedIn{};     // before the player's record hears of the login
    std::function<void()> onFailed{};       // the old session stays, and nothing has changed
    std::function<void()> onUnknown{};      // the same when no account belongs to the token; else onFailed
    std::function<void(const CombinedInfo&)> onImported{};
  };
  /// Logs in to another account, whose data wins over the player's record.
  void SwitchToFacebookAccount(AccountSwitch change);
  /// Nothing happens before the game root exists, offline, while logged in, or while a login runs.
  void ReLoginToPlayFab(bool showSpinner);

  // ---- Refreshes: backend_service_refresh.cpp

  /// Of the last login or pull; none before.
  const std::optional<CombinedInfo>& PlayFabPlayerInfo() const { return playFabPlayerInfo; }
  /// Empty when the title data has none.
  std::string GetAdConfigJson() const;
  std::string GetRateUsConfigJson() const;

  /// The pull: title data, inventory and balances, but not the backend's copy of the player's record. It can
  /// wait until the backend has heard of all changes of the player's own. `onTaken` is called once its
  /// inventory, or a newer one, was taken.
  void UpdateCombinedPlayerInfo(bool afterInventoryChanges = false, std::function<void()> onTaken = {});
  struct InventoryAnswer {
    int changesBefore = 0;                      // ActionService::EndedInventoryChanges when it was asked for
    const ActionBaseGeneric* change = nullptr;  // whose own answer it is
    bool isOfNewAccount = false;                // then nothing of the player's own can be lost
  };
  /// The one way in for what replaces balances and items: the answer to a pull, a login or a redeemed order.
  /// One that lacks a change of the player's own would take back what he has just won or spent. It is
  /// dropped, and a pull brings a new one after that change. `onTaken` is called once one was taken.
  void TakeInventory(const CombinedInfo& info, InventoryAnswer answer, std::function<void()> onTaken = {});
  /// `done` runs before the CatalogService has the new items.
  void UpdateCatalog(std::function<void(const std::vector<PlayFab::CatalogItem>&)> done = {});
  void UpdateDropTableList();
  /// Once a calendar day at most. When it fails, the stored values stay.
  void FetchTuningData();

  // ---- Levels and islands: backend_service_content.cpp

  struct GameContent {
    Engine::Asset<Backend::AllLevelData> levels;
    Engine::Asset<Backend::AllIslandData> islands;
    Engine::Asset<AllBossLevelData> bossLevels;
    Engine::Asset<RewardData> rewards;
  };
  /// Before it there are no levels and no islands.
  void InitializeGame(GameContent gameContent);
  void ChangeLevelData(Engine::Asset<Backend::AllLevelData> levels);

  Backend::AllLevelData* GetAllLevelData() const { return content.levels.Get(); }
  /// The main level to play; the last one when all are won. An event's level is GetEventLevel.
  Level GetCurrentLevelData() const;
  /// From the event's list, else from the main list; none when neither has it.
  Level GetEventLevel(int levelId, const Backend::AllLevelData* eventLevelData) const;
  Level GetBossLevelData(int levelIndex) const;
  RewardData* GetRewardData() const { return content.rewards.Get(); }

  Backend::AllIslandData* AllIslandData() const { return content.islands.Get(); }
  std::span<const Engine::Asset<Metagame::IslandData>> GetIslandData() const;
  /// These give none where there is no such island.
  Metagame::IslandData* GetIslandData(int islandIndex) const;
  Metagame::IslandData* GetCurrentIslandData() const;
  /// One on which a pet lives; else the first, which is reported.
  Metagame::IslandData* GetRandomInhabitedIsland() const;

  /// The stored seeds are missing or stale, or lack the level three ahead.
  bool NeedMoreSeeds() const;
  /// Online, and if more are needed.
  void FetchSeeds();
  void ApplySeedsFromUserData();

 protected:
  void ProgressionRestarted() override;

 private:
  enum class StartStep { Import, Catalog, CurrencyDetails, AfterLogin };
  struct Login;
  using LoginPtr = std::shared_ptr<Login>;

  void Initialize();
  void UpdateProgress(StartStep step);
  void FinishProgression();
  void ShowError(std::string_view text);
  void ShowOffline();
  Engine::Routine WaitForLoginTimeout();
  void HandleFailedPlayfabLogin();
  void GoToErrorState(const std::string& message);
  void ShowUpdateDialog();
  void UpdateDialogCovered(Vexo::UIContainer* dialog, Vexo::UIContainer* popup);
  void UpdateDialogClosed(Vexo::UIContainer* dialog);
  void OnApplicationPause(bool paused);
  void OnApplicationQuit();

  void PlayfabLogin();
  void SendLogin(std::function<void(const PlayFab::LoginResult&)> onDone, std::function<void()> onError,
                 bool mayUseFacebook = true);
  void TakeLogin(const PlayFab::LoginResult& result);
  void LoggedIn(const LoginPtr& login);
  void MigratePlayerData(const LoginPtr& login, bool hasFlushed);
  void ExecuteLiveOpsHooks(const LoginPtr& login, bool hasFlushed);
  void CallLoginStep(const LoginPtr& login, const char* function, const Engine::Json& parameter,
                     BackendClient::OnScriptResult onResult, BackendClient::OnError onError, int retries = 2);
  void LoginStepFailed(const LoginPtr& login, const PlayFabError& error);
  void AfterLogin(const LoginPtr& login);
  void SaveAcceptedTermsOfServiceVersion(const CombinedInfo& info);
  void ProcessPlayerCombinedInfoResultPayload(const CombinedInfo& info, bool forcePlayfabDataCopy,
                                              InventoryAnswer answer);
  void ReLoggedIn(const PlayFab::LoginResult& result, int changesBefore);
  bool HasFacebookToken() const;

  std::string TitleData(std::string_view key) const;
  void UpdateVirtualCurrencyDetails();

  // ---- set up by content, in seconds
  float baseAssumedDuration = 2, additionalAssumedDurationPerActionQueueEntry = 0.1f;
  float playfabLoginTimeout = 15;
  float firstLoginTimeout = 60;  // of a player who can't play before it

  Vexo::Duration assumedProgressDuration{2};
  std::bitset<ProgressStepsGameStart> progressSteps;
  Engine::RoutineHandle playfabLoginTimeoutRoutine;
  EventList<> InitializationDoneEvent{2};
  bool isInitialized = false, hasLetPlayerIn = false;
  bool loginHasFailed = false;   // in this progression
  bool waitsForNetwork = false;  // to start it again

  int newestLogin = 0;  // the steps of an older one are dropped
  bool isCurrentlyInTheProcessOfRelogin = false;
  std::weak_ptr<ActionBaseGeneric> loginOfOtherAccount;  // while it is on its way
  std::optional<CombinedInfo> playFabPlayerInfo;
  std::vector<std::function<void()>> onInventoryTaken;

  Engine::Ref<UpdateAppUI> updateUI;
  bool lostFocusByForceUpdate = false;

  std::shared_ptr<SlackMessenger> slackMessenger = std::make_shared<SlackMessenger>();
  GameContent content;
};

template <class T>
std::shared_ptr<T> BackendService::GetAction() {
  if constexpr (std::is_same_v<T, SlackMessenger>) {
    return slackMessenger;
  } else {
    auto action = std::make_shared<T>();
    if (action->IsStandalone()) return action;
    throw std::logic_error(
        action->GetName() +
        " is not allowed to be created that way, add it to the actions dictionary in the backendService!");
  }
}

}  // namespace QIV::Backend
