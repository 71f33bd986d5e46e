// UserService: saves the record to its files and to the backend, and reads the files.
#include <algorithm>

#include "engine/describe/json.h"
#include "engine/system/files.h"
#include "engine/system/settings.h"
#include "game/backend/actions/player_data_actions.h"
#include "game/backend/actions/tuning_actions.h"
#include "game/backend/queue/action_factory.h"
#include "game/backend/queue/action_service.h"
#include "game/core/listeners/delayed_event_caller.h"
#include "game/core/time/date_utilities.h"
#include "game/core/time/time_provider_service.h"
#include "game/player/economy/doobering_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/util/crypto_helper.h"
#include "game/util/file_helper.h"
#include "platform/crash_reports.h"
#include "platform/service_settings.h"

namespace QIV::Backend {

namespace DateUtilities = Vexo::DateUtilities;
using Engine::Settings;

namespace {

constexpr const char* hasRatedKey = "hasRated";
constexpr std::int64_t secondsPerDay = 86400;

std::string FacebookTokenPath() { return Engine::Files::DataFolder() + "/facebook_token.dat"; }
std::string FacebookTokenPassword() { return Platform::ServiceSettings::Secret("facebook_token_password"); }

/// Replaces `record` with the one in the file. Leaves it unchanged if a part of the file can't be read.
template <class Record>
void ReadWholeRecord(CacheFile& file, Record& record) {
  file.Read([&](std::string_view json) {
    Record loaded;
    Engine::FromJsonText(loaded, json);
    record = std::move(loaded);
  });
}

}  // namespace

/// All deferred saves of a frame become one. That one is uploaded unless all of them were only for this
/// device.
void UserService::SaveUserData(SaveOptions options) {
  if (!options.deferred) {
    WriteUserData(options.onlySaveOffline);
  } else if (deferredSave) {
    deferredSave->onlySaveOffline &= options.onlySaveOffline;
  } else {
    deferredSave = options;
    // LateUpdateSaving runs at the end of this frame.
    Vexo::DelayedEventCaller::CallMeDelayed(Engine::Listen<&UserService::LateUpdateSaving>(this),
                                            /*frameDelay=*/0, /*inLatePhase=*/true);
  }
}

/// Runs the deferred save at the end of the frame.
void UserService::LateUpdateSaving() {
  const std::optional<SaveOptions> options = std::exchange(deferredSave, std::nullopt);
  if (options) WriteUserData(options->onlySaveOffline);
}

/// Writes all of the player's files and, unless `onlySaveOffline`, queues a copy of the record for the
/// backend. Returns false if the save file was not written.
bool UserService::WriteUserData(bool onlySaveOffline) {
  if (!isUserServiceInitDone) return false;  // the file has not been read yet
  RefreshDayCounters();
  // The time 0 tells ReadSaveData that the account's progress was not loaded yet.
  const std::int64_t savedAt = holdsAccountProgress ? DateUtilities::GetCurrentTimestamp() : 0;
  const Vexo::FTUE::FTUEStepSaveData tutorials = TutorialProgress().CreateFTUESaveData();

  // Write the queue file first. Otherwise, if the game were killed in between, the other files could contain
  // changes that never reach the backend.
  if (holdsAccountProgress && !onlySaveOffline) QueueUpload(savedAt, tutorials);
  ActionService::Instance().SaveQueueFile();
  const bool isSaveFileWritten = WriteFiles(savedAt, tutorials);
  if (holdsAccountProgress) lastSavedAt = savedAt;
  // During a change of account, the new files stay in memory until the new account has completely loaded.
  const bool canCommitAccountChange = accountChange && isCompletelyLoaded;
  if (canCommitAccountChange) CommitAccountChange();
  return isSaveFileWritten;
}

/// Returns false if the save file was not written.
bool UserService::WriteFiles(std::int64_t savedAt, const Vexo::FTUE::FTUEStepSaveData& tutorials) {
  InventoryService::Instance().CacheToDisk();
  // The islands were already saved after each change, but the disk may have been full then.
  IslandUpgradeService::Instance().Model().SaveUserIslandUpgradeDataToDisk();
  const bool isSaveFileWritten = userDataFile.Write(Engine::ToJsonText(ToSaveData(savedAt, tutorials)));
  unlocksFile.Write(Engine::ToJsonText(IslandUpgradeRarities));
  rarityPricesFile.Write(Engine::ToJsonText(RarityPrices));
  WriteFacebookToken();
  // -1: not stored yet
  if (Settings::Int(hasRatedKey, -1) != hasRated) Settings::SetInt(hasRatedKey, hasRated);
  Settings::Save();
  return isSaveFileWritten;
}

/// Replaces the old account's files on the disk by those of the new account, which are still in memory
/// (`accountChange` is a transaction).
void UserService::CommitAccountChange() {
  const bool isCommitted = accountChange->Commit();
  if (isCommitted) accountChange.reset();  // otherwise, the next save tries again
}

/// Queues a copy of the record and of the island upgrades for the backend. Does nothing if the upgrades are
/// missing, for example because their file was damaged.
void UserService::QueueUpload(std::int64_t savedAt, const Vexo::FTUE::FTUEStepSaveData& tutorials) {
  const auto& islands = IslandUpgradeService::Instance().Model();
  if (!islands.HasValidUserIslandUpgradeData()) return;
  // An empty text leaves the upgrades on the backend as they are.
  const std::string upgrades = backendIslandsUnreadable ? "" : islands.UserIslandUpgradeDataJson();
  const std::string record = Engine::ToJsonText(ToOnlineData(savedAt, tutorials));
  const auto upload =
      ActionFactory::CreateActionForVO(PlayFabSaveUserDataAndIslandProgressVO(upgrades, record));
  upload->OnDone().RegisterListener([this, record] { recordOnBackend = record; });
  ActionService::Instance().EnqueueAction(upload);
}

/// Reads the save file and the smaller files beside it. UserDataCacheValid then says whether the save file
/// could be read.
void UserService::ReadUserDataFromFile() {
  RefreshDayCounters();
  const auto result = userDataFile.Read([this](std::string_view json) { ReadSaveData(json); });
  UserDataCacheValid = result == CacheFile::ReadResult::Loaded;
  if (result == CacheFile::ReadResult::Damaged) ForgetDamagedSaveData();

  // These two records come from the backend. Their files are for players who start offline.
  ReadWholeRecord(unlocksFile, IslandUpgradeRarities);
  ReadWholeRecord(rarityPricesFile, RarityPrices);
  ReadFacebookToken();
  hasRated = Settings::Int(hasRatedKey) == 1;
  if (!UserDataCacheValid) return;
  // TunedHoppers, a part of the save file, says with how many shots the levels begin. It is empty until these
  // numbers have been downloaded once.
  if (TunedHoppers.empty()) FetchTuning();
  OnProgressLoaded.CallListeners();
}

/// The queue file holds what still has to be sent to the backend. If its copy of the record is ahead of the
/// save file, for example after the game was killed, loads level and upgrades from that copy. Otherwise an
/// offline player could win the same level again, and be paid for it twice.
void UserService::LoadProgressOfQueuedSave() {
  using Save = PlayFabSaveUserDataAndIslandProgressAction;
  const Save* save = ActionService::Instance().FindUnanswered<Save>(PlayFabUserId());
  // Without a readable save file, the game waits for a login, which also imports the queued save.
  if (!save || !UserDataCacheValid) return;
  auto& islands = IslandUpgradeService::Instance().Model();
  OnlineData queued;
  try {
    if (const std::string* json = Vexo::FindValue(save->Record().data, titleKeyIslandUpgrades);
        json && islands.IsBehind(*json)) {
      islands.SetUserIslandUpgradeDataJson(*json);
      islands.SaveUserIslandUpgradeDataToDisk();
    }
    if (const std::string* json = Vexo::FindValue(save->Record().data, titleKeyUserData))
      Engine::FromJsonText(queued, *json);
  } catch (const std::exception& fault) {
    return Engine::Log::Error(std::string("The save in the queue file can't be read: ") + fault.what());
  }
  if (queued.currentLevel <= CurrentLevel) return;
  CurrentLevel = queued.currentLevel;
  // Write the higher level to the save file now, as the queue deletes its copy after the upload.
  SaveUserData({.onlySaveOffline = true});
  OnProgressLoaded.CallListeners();
}

/// Copies the content of the save file into this record.
void UserService::ReadSaveData(std::string_view json) {
  SaveData data;
  Engine::FromJsonText(data, json);
  LoadSaveData(data);
  LoadFeeding(data);
  TutorialProgress().LoadFTUESaveData(data.ftueStepSaveData, data.currentLevel,
                                      /*acceptReloadWithLessProgress=*/false);
  // WriteUserData stores the time 0 if the account's progress was not loaded yet.
  holdsAccountProgress = data.savedAt > 0;
}

/// The device id stays, so the next login finds the same account and brings the progress back.
void UserService::ForgetDamagedSaveData() {
  UserData::Clear();
  holdsAccountProgress = false;
  TutorialProgress().ResetProgress();
  InitialiseDeviceRelatedData();
}

/// Loads, from a save file or the backend's copy, when the pets were last fed, when they are fed next, and
/// what they have brought today.
void UserService::LoadFeeding(const SharedUserData& data) {
  LoadFeedingTimes(data);
  LoadDayCounters(data);
}

/// Feeding the pets is called "doobering" here, as they thank the player with gifts ("doobers").
void UserService::LoadFeedingTimes(const SharedUserData& data) {
  // Old saves may count from 1970 instead of 1900, so convert their timestamps.
  dooberingData.lastGranted =
      DateUtilities::CheckTimestampAndAdjustForNewTimeProvider(data.lastDoobering, /*isUtc=*/false);
  dooberingData.nextGrant =
      DateUtilities::CheckTimestampAndAdjustForNewTimeProvider(data.nextDoobering, /*isUtc=*/false);
  LimitNextFeeding();  // the clock may have been wrong when the data was saved
}

/// Ignores the counters if they are from an earlier day.
void UserService::LoadDayCounters(const SharedUserData& data) {
  RefreshDayCounters();  // sets dayOfCounters to today
  const bool isOfToday = data.savedAt >= DateUtilities::ConvertToUnixTimestamp(dayOfCounters);
  TodaysXP = isOfToday ? data.todaysXP : 0;
  TodaysCoins = isOfToday ? data.todaysCoins : 0;
  TodaysPowerUps = isOfToday ? data.todaysPowerUps : 0;
}

/// Corrects the next feeding time if it is more than a day away, for example because the clock was wrong.
void UserService::LimitNextFeeding() {
  if (dooberingData.nextGrant > DateUtilities::GetCurrentLocalTimestamp() + secondsPerDay)
    dooberingData.nextGrant = DooberingService::NextFeedingTimestamp();
}

void UserService::RefreshDayCounters() {
  const auto today = std::chrono::floor<std::chrono::days>(ServerNow());
  // If the clock was ahead until now, `today` is before `dayOfCounters`, and the counters stay.
  if (today > dayOfCounters) TodaysXP = TodaysCoins = TodaysPowerUps = 0;
  dayOfCounters = today;
}

/// Downloads the tuned numbers of shots for the levels (hopper sizes), unless a download is already queued or
/// running.
void UserService::FetchTuning() {
  using Fetch = PlayFabFetchTuningAction;
  const ActionService& actions = ActionService::Instance();
  if (actions.IsInQueue<Fetch>() || !actions.Running<Fetch>().empty()) return;
  auto action = std::make_shared<Fetch>();
  action->OnDone().RegisterListener([this](const std::vector<TunedHopperData>& hoppers) {
    TunedHoppers = hoppers;
    LastTuningUpdate = DateUtilities::GetCurrentTimestamp();
  });
  action->RegisterErrorEvent(
      [](const std::string& error) { Engine::Log::Warning("No tuning values. " + error); });
  ActionService::Instance().ExecuteImmediate(action);
}

void UserService::ReadFacebookToken() {
  if (!Engine::Files::Exists(FacebookTokenPath())) return;
  const auto json = FileHelper::ReadEncryptedJsonFile(FacebookTokenPath(), FacebookTokenPassword());
  try {
    if (json) Engine::FromJsonText(FacebookToken, *json);
  } catch (const std::exception&) {
    FacebookToken.Clear();
    // Don't report the reason: it may quote the token.
    Platform::ReportCrash("Was not able to load the Facebook token", "");
  }
  facebookTokenOnDisk = FacebookToken;
}

/// Writes the token to its encrypted file, unless the file is up to date.
void UserService::WriteFacebookToken() {
  // Files::Write can return true and still fail later. Then the file is missing, and must be written again.
  const bool isFileMissing =
      !FacebookToken.tokenString.empty() && !Engine::Files::Exists(FacebookTokenPath());
  if (FacebookToken == facebookTokenOnDisk && !isFileMissing) return;
  // Delete the old token first, in case the new one can't be saved.
  Engine::Files::Delete(FacebookTokenPath());
  const std::string password = FacebookTokenPassword();  // the first call creates and saves a random password
  // Encrypted here, as FileHelper may write plain JSON for developers.
  const std::string encryptedToken = CryptoHelper::EncryptText(Engine::ToJsonText(FacebookToken), password);
  // Without its password, the file would be useless. SaveSecrets tries again if that couldn't be saved.
  const bool isPasswordSaved = Platform::ServiceSettings::SaveSecrets();
  if (isPasswordSaved && Engine::Files::Write(FacebookTokenPath(), encryptedToken))
    facebookTokenOnDisk = FacebookToken;  // otherwise, the next save writes the token again
}

}  // namespace QIV::Backend
