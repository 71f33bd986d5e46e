// Logs in to the backend, keeps copies of its data, and knows the game's levels and islands. Each block below
// names its source file.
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

/// While its part of the loading bar fills, this service logs in, sends the queued actions, migrates old
/// accounts, runs the live-ops hooks, imports the player's data, and loads catalog, drop tables, currency
/// details and tuning. ServiceLocator::GetBackendService returns it.
class BackendService : public Vexo::LoadingScreenProgressPart {
 public:
  using CombinedInfo = PlayFab::GetPlayerCombinedInfoResultPayload;
  using Level = Engine::Asset<Gameplay::LevelData>;
  static constexpr int ProgressStepsGameStart = 4;
  static void Describe(Engine::Description<BackendService>& d);

  BackendSettings& Settings() const { return BackendSettings::Instance(); }
  Backend::UserService& UserService() const;
  /// Whether the device has a network, even if the backend can't be reached.
  bool IsOnline() const;
  bool IsOnlineAndLoggedIn() const;

  // ---- Start, background and quit: backend_service.cpp

  /// Called after every login, before the player's data is imported.
  EventList<const CombinedInfo&> OnPlayFabPlayerInfoLoaded{1};

  void StartProgression() override;
  void Update() override;
  /// Becomes true when the backend's part of the loading bar has finished, and stays true until the game
  /// quits.
  bool HasFinishedLoading() const { return hasFinishedLoading; }
  /// The number of StartSteps that are done.
  int ProgressStep() const { return static_cast<int>(progressSteps.count()); }
  void RegisterInitializationDoneEvent(const Engine::Listener<>& callback) {
    InitializationDoneEvent.RegisterListener(callback);
  }
  void RegisterOnApplicationEvents();
  void InitForceUpdateProcess(UpdateAppUI* dialog);
  bool RequiresUpdate() const;
  /// Whether the player is past the first level, and save file, catalog, inventory and islands were loaded.
  bool IsPlayerAllowedToPlayOffline() const;

  /// Runs a prioritized action immediately, and queues any other action.
  void Execute(const ActionPtr& action);
  /// Returns a new action or, for SlackMessenger, the one that all callers share. Throws if the class's
  /// IsStandalone returns false.
  template <class T>
  std::shared_ptr<T> GetAction();

  // ---- Logins: backend_service_login.cpp

  struct AccountSwitch {
    std::string accessToken{}, deviceId{};      // the id is used if the token is empty
    std::function<void()> onLoggedIn{};         // called before UserService::OnPlayFabLogin
    std::function<void()> onFailed{};           // the old session stays, and nothing has changed
    std::function<void()> onAccountNotFound{};  // called instead of onFailed if the account doesn't exist
    std::function<void(const CombinedInfo&)> onImported{};
  };
  /// Logs in to another account. That account's data replaces the player's progress on this device.
  void SwitchToFacebookAccount(AccountSwitch accountSwitch);
  /// Logs in again if the device is online, the session was lost, and no other login is running. While the
  /// game is loading, sends no login. Without `showSpinner`, the loading bar's login then counts as failed.
  void ReLoginToPlayFab(bool showSpinner);

  // ---- Refreshes: backend_service_refresh.cpp

  /// The data from the last login or pull; empty before the first login.
  const std::optional<CombinedInfo>& PlayFabPlayerInfo() const { return playFabPlayerInfo; }
  /// Empty when the title data has none.
  std::string GetAdConfigJson() const;
  std::string GetRateUsConfigJson() const;

  /// Pulls title data, inventory and balances, and the player's record if another device has saved it. With
  /// `waitForInventoryChanges`, first waits until the backend has answered all inventory changes. Calls
  /// `onApplied` when the inventory is up to date.
  void UpdateCombinedPlayerInfo(bool waitForInventoryChanges = false, std::function<void()> onApplied = {});
  struct InventoryAnswer {
    int inventoryVersion = 0;                   // ActionService::InventoryVersion() when the request was sent
    const ActionBaseGeneric* change = nullptr;  // the inventory change that got this answer, or null
    bool isAfterAccountSwitch = false;          // if true, the answer is applied in any case
  };
  /// Replaces balances and items with those in `info`. If `info` lacks a recent change by the player, pulls
  /// again instead. Calls `onApplied` when the inventory is up to date.
  void ApplyInventory(const CombinedInfo& info, InventoryAnswer answer, std::function<void()> onApplied = {});
  /// `onItems` is called before the CatalogService has the new items.
  void UpdateCatalog(std::function<void(const std::vector<PlayFab::CatalogItem>&)> onItems = {});
  void UpdateDropTableList();
  /// Does nothing if the data was already downloaded today. If the download fails, the stored data stays.
  void FetchTuningData();

  // ---- Levels and islands: backend_service_content.cpp

  struct GameContent {
    Engine::Asset<Backend::AllLevelData> levels;
    Engine::Asset<Backend::AllIslandData> islands;
    Engine::Asset<AllBossLevelData> bossLevels;
    Engine::Asset<RewardData> rewards;
  };
  /// Until this is called, there are no levels or islands.
  void InitializeGame(GameContent gameContent);
  void ChangeLevelData(Engine::Asset<Backend::AllLevelData> levels);

  Backend::AllLevelData* GetAllLevelData() const { return content.levels.Get(); }
  /// The main level to play, or the last one when all are won. For an event's level, call GetEventLevel.
  Level GetCurrentLevelData() const;
  /// Looks in the event's list, then in the main list. Null when neither has the level.
  Level GetEventLevel(int levelId, const Backend::AllLevelData* eventLevelData) const;
  Level GetBossLevelData(int levelIndex) const;
  RewardData* GetRewardData() const { return content.rewards.Get(); }

  Backend::AllIslandData* AllIslandData() const { return content.islands.Get(); }
  std::span<const Engine::Asset<Metagame::IslandData>> GetIslandData() const;
  /// This function and GetCurrentIslandData return null if the island doesn't exist.
  Metagame::IslandData* GetIslandData(int islandIndex) const;
  Metagame::IslandData* GetCurrentIslandData() const;
  /// Returns an island with pets. If there is none, reports that and returns the first island.
  Metagame::IslandData* GetRandomInhabitedIsland() const;

  /// Whether the stored seeds are missing or outdated, or don't reach three levels ahead.
  bool NeedMoreSeeds() const;
  /// Does nothing offline, or when no more seeds are needed.
  void FetchSeeds();
  void ApplySeedsFromUserData();

 protected:
  void ProgressionRestarted() override;

 private:
  enum class StartStep { Import, Catalog, CurrencyDetails, FinishLogin };
  struct Login;
  using LoginPtr = std::shared_ptr<Login>;

  void Initialize();
  void StartLogin();
  void UpdateProgress(StartStep step);
  void FinishLoading();
  void ShowError(std::string_view text);
  void ShowOfflineError();
  Engine::Routine WaitForLoginTimeout();
  void HandleFailedPlayfabLogin();
  void GoToErrorState(const std::string& message);
  void ShowUpdateDialog();
  UpdateAppUI* PrepareUpdateDialog();
  void CloseCoveredUpdateDialog(Vexo::UIContainer* dialog, Vexo::UIContainer* popup);
  void ReopenUpdateDialog(Vexo::UIContainer* dialog);
  void OnApplicationPause(bool paused);
  void EnterBackground();
  void ReturnFromBackground();
  void OnFocus(bool focused);
  void OnApplicationQuit();

  using OnLoggedIn = std::function<void(const PlayFab::LoginResult&)>;
  void HandleFailedAccountSwitch(const AccountSwitch& accountSwitch, bool isAccountUnknown);
  void SendReLogin(bool showSpinner);
  void PlayfabLogin();
  void SendLogin(OnLoggedIn onDone, std::function<void()> onError);
  /// If the login fails, usually tries SendDeviceLogin before it calls `onError`.
  void SendFacebookLogin(OnLoggedIn onDone, std::function<void()> onError);
  bool CanLogInWithDevice() const;
  void SendDeviceLogin(OnLoggedIn onDone, std::function<void()> onError);
  void ApplyLoginResult(const PlayFab::LoginResult& result);
  void RunLoginSteps(const LoginPtr& login);
  void MigratePlayerData(const LoginPtr& login);
  void ExecuteLiveOpsHooks(const LoginPtr& login);
  void ContinueWithoutHooks(const LoginPtr& login, const PlayFabError& error);
  void CallLoginScript(const LoginPtr& login, const char* function, const Engine::Json& parameter,
                       BackendClient::OnScriptResult onResult, BackendClient::OnError onError,
                       int retries = 2);
  void HandleLoginStepError(const LoginPtr& login, const PlayFabError& error);
  void FinishLogin(const LoginPtr& login);
  void ImportLoginData(Login& login);
  bool MustReplaceProgress(const Login& login) const;
  void SaveAcceptedTermsOfServiceVersion(const CombinedInfo& info);
  void ProcessPlayerCombinedInfoResultPayload(const CombinedInfo& info, bool forcePlayfabDataCopy,
                                              InventoryAnswer answer);
  void FinishReLogin(const Login& login);
  void ReplaceWaitingSave();
  bool HasFacebookToken() const;

  std::string GetTitleData(std::string_view key) const;
  void UpdateVirtualCurrencyDetails();

  // ---- set up by content, in seconds
  float baseAssumedDuration = 2, additionalAssumedDurationPerActionQueueEntry = 0.1f;
  float playfabLoginTimeout = 15;
  float firstLoginTimeout = 60;  // for players who can't play without a login

  Vexo::Duration assumedProgressDuration{2};
  std::bitset<ProgressStepsGameStart> progressSteps;
  Engine::RoutineHandle playfabLoginTimeoutRoutine;
  EventList<> InitializationDoneEvent{2};
  bool isInitialized = false, hasFinishedLoading = false;
  bool loginHasFailed = false;   // since the loading bar last started
  bool waitsForNetwork = false;  // restarts the loading bar when the device is online

  int newestLoginNumber = 0;  // steps of older logins are ignored
  bool isCurrentlyInTheProcessOfRelogin = false;
  std::weak_ptr<ActionBaseGeneric> loginOfOtherAccount;  // set while it runs
  std::optional<CombinedInfo> playFabPlayerInfo;
  std::vector<std::function<void()>> onInventoryApplied;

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
