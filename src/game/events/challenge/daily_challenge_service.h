// The daily challenge: which one runs, how far the player is in it, and what a level's end means for it.
#pragma once
#include <functional>
#include <optional>

#include "engine/scene/routine.h"
#include "game/backend/level_lists.h"
#include "game/core/listeners/event_list.h"
#include "game/core/singleton.h"
#include "game/events/challenge/daily_challenge_config_vo.h"
#include "game/events/challenge/daily_challenge_vo.h"
#include "game/player/cache_file.h"
#include "game/player/i_live_events.h"

namespace com::kvib::qiv::service {

/// All dates are in server time. A challenge may end in any frame, so copy it if you need it later. A
/// player's first challenge is the tutorial challenge, which has its own levels, and runs from the moment
/// that the player gets it.
class DailyChallengeService : public Vexo::Singleton<DailyChallengeService> {
 public:
  using Challenge = vo::dailychallenge::DailyChallengeVO;
  using Progress = vo::dailychallenge::DailyChallengePlayerVO;
  using Entry = vo::dailychallenge::DailyChallengeConfigEntryVO;
  using ThemeId = data::DailyChallengeThemeId;

  static constexpr std::string_view PLAYFAB_TITLE_DATA_CONFIG_KEY =
      QIV::Backend::ILiveEvents::dailyChallengeTitleKey;
  static constexpr std::string_view PLAYFAB_USER_TITLE_DATA_KEY =
      QIV::Backend::ILiveEvents::dailyChallengeUserKey;
  static constexpr const char* TUTORIAL_ID = "tutorial";
  static constexpr const char* TUTORIAL_REWARD_ITEM_ID = "DailyChallengeTutorialReward";
  static constexpr const char* LEVEL_DATA_RESOURCE_FOLDER = "LevelData";
  static constexpr const char* LEVEL_DATA_FILE = "DailyChallengeLevelData";
  static constexpr const char* CONFIG_FILE = "daily_challenge_config.dat";
  static constexpr const char* PLAYER_FILE = "daily_challenge_player.dat";
  static constexpr const char* RESUMABLE_FILE = "daily_challenge_overtaken.dat";
  static constexpr QIV::Backend::CacheFile::Salt FILE_ENCRYPTION_KEY{"daily_challenge_file_salt",
                                                                     "Hd3QwL9xTn6BvKe2RpYm8FzCs4JaUg7N"};

  /// Called when the player has been given a challenge.
  EventList<> OnDailyChallengeStarted;
  /// Called when the challenge's time is over, or it is no longer in the configuration. During the call,
  /// there is no current challenge.
  EventList<const Challenge&> OnDailyChallengeEnded;
  /// The last level of a theme was won.
  EventList<> OnDailyChallengeFinished;
  /// A level was lost or quit.
  EventList<> OnDailyChallengeFailed;
  EventList<> OnRemoteConfigChanged;
  /// Progress from another device has replaced ours: theme, island and pet may have changed, or the challenge
  /// may be over.
  EventList<> OnRemotePlayerDataAdopted;

  /// Reads the cache files. Only the first call counts.
  void Initialize();
  /// Called when levels and islands are known. Before that, no challenge can start, and levels don't count
  /// for a challenge.
  void GameInitializationFinished();

  // ---- what the player may do
  bool IsFeatureEnabled() const;
  bool HasReachedLevelToPlay() const;
  /// True in the last levels before the player can play challenges.
  bool ShowSignPost() const;
  /// Whether the player has been given the current challenge, and has neither completed nor failed it.
  bool IsAbleToPlay() const;
  bool IsAbleToStart() const;
  /// The first level at which challenges can be played, counted from 1.
  int AvailableFromLevel() const { return config ? config->AvailableFromLevel() : 0; }
  ThemeId TutorialThemeId() const { return IsFeatureEnabled() ? config->TutorialTheme() : ThemeId::None; }

  // ---- the current challenge; it runs whether the player takes part or not
  const std::optional<Challenge>& DailyChallenge() const { return dailyChallenge; }
  bool IsRunning() const { return dailyChallenge.has_value(); }
  ThemeId CurrentThemeId() const { return dailyChallenge ? dailyChallenge->Theme : ThemeId::None; }
  /// The category of the current theme's terms; empty without a challenge.
  std::string LocalizationPrefix() const;
  /// Seconds; -1 without a challenge.
  int TimeLeft() const;
  /// "-" without a challenge.
  std::string TimeLeftFormated() const;
  /// Empty before the player's first challenge.
  const std::optional<Progress>& PlayerData() const { return playerData; }
  /// Whether the player's latest challenge is the tutorial challenge, which may be over.
  bool IsTutorialChallenge() const { return playerData && playerData->Id == TUTORIAL_ID; }
  /// 0 when there is no level to play.
  int CurrentLevelId() const;
  /// The index of the current level, counted across all themes.
  int CurrentLevelIndex() const;
  /// Loaded on first use, and unloaded when the challenge ends.
  const Engine::Asset<QIV::Backend::AllLevelData>& LevelData();
  /// The challenge as it was when its latest level began. It may have ended since then.
  const std::optional<Challenge>& PlayedDailyChallenge() const { return playedDailyChallenge; }

  // ---- what the island must still show: the introduction, when a theme's threats arrive, and the outro,
  // when they leave

  /// The theme that was just finished, until its threats have left or the challenge ends.
  const std::optional<Challenge>& OldDailyChallenge() const { return challengeAwaitingOutro; }
  void SetOldDailyChallenge(std::optional<Challenge> value) { challengeAwaitingOutro = std::move(value); }
  const std::optional<Challenge>& VisibleDailyChallenge() const {
    return challengeAwaitingOutro ? challengeAwaitingOutro : dailyChallenge;
  }
  /// Whether the challenge is completed, but the threats of its last theme haven't left yet. Not stored.
  bool IsLastOutroDue() const { return isLastOutroDue && playerData->Completed; }
  /// Whether the threats of a finished theme are still on the island.
  bool IsOutroDue() const { return challengeAwaitingOutro || IsLastOutroDue(); }
  void SetOutroDone();
  /// Whether the current challenge threatens the island AffectedIslandIndex. After a completed challenge,
  /// true until the last threats have left.
  bool IsIslandThreatened() const { return IsAbleToPlay() || IsLastOutroDue(); }
  /// Whether the toaster that precedes the current theme's introduction was shown in this run of the game.
  bool IsIntroDialogDone() const { return isIntroDialogDone; }
  void SetIsIntroDialogDone(bool value) { isIntroDialogDone = value; }
  bool IsIntroductionDue() const { return IsAbleToPlay() && !playerData->IsCurrentThemeIntroductionDone(); }
  void SetCurrentThemeIntroductionDone();
  /// The last theme of an ended challenge, until the player has been told about its end. Otherwise None.
  ThemeId EndedDailyChallengeThemeId() const { return endedDailyChallengeThemeId; }
  /// The player's progress in the last ended challenge. PlayerData() may already belong to the next one.
  const std::optional<Progress>& EndedPlayerData() const {
    return IsAbleToPlay() ? previousPlayerData : playerData;
  }
  /// Tells the player that the challenge has ended, and then calls `onContinue`, which may be empty. If no
  /// popup can open, calls it immediately.
  void ShowEndOfChallengeUI(const std::function<void()>& onContinue);

  // ---- the configuration; pointers to its entries are valid until the next configuration arrives
  /// Returns the first challenge in the configuration that hasn't begun. Null if there is none.
  const Entry* GetNextDailyChallengeConfigEntry() const;
  const Entry* GetDailyChallengConfigById(std::string_view id) const;

  // ---- playing

  /// Gives the player the current challenge, or the tutorial challenge if the player has never had one.
  /// Chooses the island and the pet that the challenge threatens. Does nothing if IsAbleToStart() is false,
  /// unless `forceStart` is true.
  void StartDailyChallenge(bool forceStart);
  /// Called at the end of every level, before the player's CurrentLevel changes.
  void LevelEnded(bool won);
  /// The running level counts as lost, and the overview opens.
  void Quit();

  // ---- files and backend (daily_challenge_service_storage.cpp)
  void DeserializeRemoteConfig(const std::string& json);
  /// Compares the backend's record of the player's progress with ours. The newer one replaces the other. An
  /// empty text means that the backend has no record.
  void DeserializeRemotePlayerData(const std::string& json);
  /// Saves the progress on this device. With `saveRemotely`, also syncs it with the backend: the newer record
  /// wins.
  void SavePlayerData(bool saveRemotely);
  /// Called when the player changes to another account. Deletes the progress and its files, but not the
  /// configuration.
  void Clear();

 private:
  void HandleChallengeEndedWhileClosed();
  void KeepResumablePlayerData();
  bool IsResumableChallengeRunning();
  bool IsScheduleCertain() const;
  void ResumeOrForgetEndedChallenge();
  void RestoreResumablePlayerData();
  std::optional<Challenge> CreateDailyChallengeData() const;
  std::optional<Challenge> ChallengeAfterFinishedTutorial(Vexo::DateTime now) const;
  std::optional<Challenge> CreateScheduledChallenge(Vexo::DateTime now) const;
  ThemeId ReachedThemeId(const Entry& challenge) const;
  Challenge CreateTutorialChallenge() const;
  bool IsCurrentTutorialFinished() const;
  void RepairMistakesOfWrongClock();
  void CorrectTutorialDates();
  void UpdateCurrentChallenge();
  void SetCurrentChallenge(std::optional<Challenge> challenge);
  void EndCurrentChallenge();
  void ScheduleEvents();
  Engine::Routine UpdateCurrentChallengeAfter(Vexo::DateTime date);
  void CleanUp();

  Progress CreatePlayerData(const std::string& challengeId) const;
  void StartChallengeIfAble() { StartDailyChallenge(/*forceStart=*/false); }
  bool ShowEndPopup(ThemeId endedTheme, const std::function<void()>& onContinue) const;
  void LevelStarted();
  void StartChallengeAfterLevel(bool won);
  bool PlayedLevelCountsForChallenge() const;
  void FinishTheme();
  void BeginNextTheme();
  void AddThemeReward();
  void FailChallenge();
  void FinishChallenge(ThemeId lastTheme);
  void ApplicationQuitEvent();
  void ApplicationPauseEvent(bool paused);
  void ScheduleNotifications() const;

  void LoadCacheFiles();
  void SyncPlayerData(const std::optional<Progress>& remote);
  void AdoptPlayerData(const Progress& newData);
  bool MustReplaceLocal(const Progress& remote) const;
  bool MustUploadLocal(const std::optional<Progress>& remote) const;
  bool IsOlderThanLocal(const Progress& remote) const;
  bool MayWrongClockHaveEndedChallenge() const;

  bool initialized = false, gameIsInitialized = false;
  QIV::Backend::CacheFile configFile{CONFIG_FILE, FILE_ENCRYPTION_KEY,
                                     "Was not able to load daily challenge config from disk"};
  QIV::Backend::CacheFile playerFile{PLAYER_FILE, FILE_ENCRYPTION_KEY,
                                     "Was not able to load daily challenge player data from disk"};
  QIV::Backend::CacheFile resumableFile{RESUMABLE_FILE, FILE_ENCRYPTION_KEY,
                                        "Was not able to load resumable daily challenge data from disk"};
  std::optional<vo::dailychallenge::DailyChallengeConfigVO> config;
  std::string remoteConfigJson;          // the last configuration from the backend
  Engine::RoutineHandle eventExecution;  // waits for the next UpdateCurrentChallenge
  ThemeId endedDailyChallengeThemeId = ThemeId::None;
  Engine::Asset<QIV::Backend::AllLevelData> levelData;
  std::optional<Progress> playerData;
  std::optional<Progress> previousPlayerData;  // in the challenge before the current one
  /// The progress in a challenge that a wrong clock may have ended too early. If the time server shows that
  /// the challenge still runs, the player can continue it. Also stored in a file.
  std::optional<Progress> resumablePlayerData;
  std::optional<Progress> playerDataAtLevelStart;  // empty unless a challenge level runs
  std::optional<Challenge> dailyChallenge, challengeAwaitingOutro, playedDailyChallenge;
  bool isIntroDialogDone = false, isLastOutroDue = false;
};

}  // namespace com::kvib::qiv::service

namespace QIV {
using com::kvib::qiv::service::DailyChallengeService;
}
