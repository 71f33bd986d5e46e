// The functions of DailyChallengeService that read and write its files, and exchange data with the backend.
#include <nlohmann/json.hpp>

#include "engine/base/log.h"
#include "engine/base/stack.h"
#include "game/backend/backend_service.h"
#include "game/backend/queue/action_service.h"
#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/events/challenge/save_daily_challenge_player_action.h"
#include "platform/crash_reports.h"

namespace com::kvib::qiv::service {

using vo::dailychallenge::DailyChallengeConfigVO;

namespace {
/// Throws unless the text is a JSON object that fits the record.
template <class Record>
Record ReadChallengeRecord(std::string_view text) {
  if (!Engine::Json::parse(text).is_object()) throw std::runtime_error("expected a JSON object");
  Record record;
  Engine::FromJsonText(record, text);
  return record;
}

/// Whether `a` has less progress than `b` in the same challenge.
bool HasLessProgress(const DailyChallengeService::Progress& a, const DailyChallengeService::Progress& b) {
  if (a.ThemeIndex != b.ThemeIndex) return a.ThemeIndex < b.ThemeIndex;
  if (a.LevelIndex != b.LevelIndex) return a.LevelIndex < b.LevelIndex;
  if (a.Failed != b.Failed) return b.Failed;  // `b` has already played this level, and lost it
  return a.IntroductionDoneIndex < b.IntroductionDoneIndex;
}
}  // namespace

void DailyChallengeService::LoadCacheFiles() {
  configFile.Read([&](std::string_view json) { config = ReadChallengeRecord<DailyChallengeConfigVO>(json); });
  playerFile.Read([&](std::string_view json) { playerData = ReadChallengeRecord<Progress>(json); });
  resumableFile.Read(
      [&](std::string_view json) { resumablePlayerData = ReadChallengeRecord<Progress>(json); });
}

void DailyChallengeService::DeserializeRemoteConfig(const std::string& json) {
  if (json.empty() || json == remoteConfigJson) return;
  try {
    config = ReadChallengeRecord<DailyChallengeConfigVO>(json);
  } catch (const std::exception& fault) {
    return Platform::ReportCrash("DailyChallenge config JSON exception", fault.what(),
                                 Engine::StackOfThrow());
  }
  remoteConfigJson = json;
  configFile.Write(Engine::ToJsonText(*config));
  UpdateCurrentChallenge();
  OnRemoteConfigChanged.CallListeners();
}

void DailyChallengeService::DeserializeRemotePlayerData(const std::string& json) {
  std::optional<Progress> remote;
  try {
    if (!json.empty()) remote = ReadChallengeRecord<Progress>(json);
  } catch (const std::exception&) {
    Engine::Log::Warning("The backend's daily challenge progress can't be read: the local progress is kept");
  }
  SyncPlayerData(remote);
}

/// This device and the backend both have a record of the player's progress. Replaces the older one with the
/// newer one. `remote` is the backend's record, if it has one.
void DailyChallengeService::SyncPlayerData(const std::optional<Progress>& remote) {
  if (remote && MustReplaceLocal(*remote)) return AdoptPlayerData(*remote);
  if (playerData && MustUploadLocal(remote))
    ActionService::Instance().EnqueueAction(
        std::make_shared<action::PlayFabSaveDailyChallengePlayerAction>());
}

/// Whether the backend needs this device's record, as it has an older one or none.
bool DailyChallengeService::MustUploadLocal(const std::optional<Progress>& remote) const {
  // This device may have marked the challenge as failed by mistake. Other devices must not learn of that.
  if (MayWrongClockHaveEndedChallenge()) return false;
  return !remote || IsOlderThanLocal(*remote);
}

/// Whether the game has marked the player's challenge as failed only because its time seemed to be over. If a
/// wrong clock was the reason, the player will continue with the copy in resumablePlayerData.
bool DailyChallengeService::MayWrongClockHaveEndedChallenge() const {
  return resumablePlayerData && resumablePlayerData->Id == playerData->Id;
}

/// Replaces the player's progress on this device.
void DailyChallengeService::AdoptPlayerData(const Progress& newData) {
  const bool isSameTheme =
      playerData && playerData->Id == newData.Id && playerData->ThemeIndex == newData.ThemeIndex;
  if (!isSameTheme) {
    isIntroDialogDone = false;       // the new theme has its own introduction
    challengeAwaitingOutro.reset();  // its threats disappear at once, without an outro
  }
  playerData = newData;
  endedDailyChallengeThemeId = ThemeId::None;  // don't announce an end that belongs to the old progress
  SavePlayerData(/*saveRemotely=*/false);
  UpdateCurrentChallenge();
  OnRemotePlayerDataAdopted.CallListeners();
}

/// Whether `remote`, the backend's record of the player's progress, must replace this device's record.
bool DailyChallengeService::MustReplaceLocal(const Progress& remote) const {
  if (!playerData) return true;
  const Progress& local = *playerData;
  const bool isRemoteCurrent = dailyChallenge && dailyChallenge->Id == remote.Id;
  if (!isRemoteCurrent) return false;
  if (remote.Id != local.Id) return true;           // this device's record belongs to another challenge
  if (remote.Failed && !local.Failed) return true;  // a player who has failed elsewhere can't go on here
  // Otherwise, the record with more progress wins, even if the player has failed on this device.
  if (remote.ThemeIndex != local.ThemeIndex) return remote.ThemeIndex > local.ThemeIndex;
  if (remote.LevelIndex != local.LevelIndex) return remote.LevelIndex > local.LevelIndex;
  return remote.IntroductionDoneIndex > local.IntroductionDoneIndex;
}

/// Whether `remote`, the backend's record of the player's progress, is older than this device's record.
bool DailyChallengeService::IsOlderThanLocal(const Progress& remote) const {
  const Progress& local = *playerData;
  if (remote.Id == local.Id) return HasLessProgress(remote, local);
  // The records belong to different challenges. The tutorial challenge is always the older one.
  const bool isLocalCurrent = dailyChallenge && dailyChallenge->Id == local.Id;
  return isLocalCurrent && local.Id != TUTORIAL_ID;
}

void DailyChallengeService::Clear() {
  CleanUp();  // forgets the old account's challenge
  playerData.reset();
  resumablePlayerData.reset();
  playerDataAtLevelStart.reset();
  playedDailyChallenge.reset();
  endedDailyChallengeThemeId = ThemeId::None;
  playerFile.Delete();
  resumableFile.Delete();
  SetCurrentChallenge(CreateDailyChallengeData());  // the new account gets the calendar's challenge
}

void DailyChallengeService::SavePlayerData(bool saveRemotely) {
  if (!playerData) return;
  playerFile.Write(Engine::ToJsonText(*playerData));
  if (!saveRemotely) return;
  // Another device may have saved newer progress, which must not be overwritten. So this first downloads the
  // backend's record. DeserializeRemotePlayerData then compares the two, and uploads ours if it is newer.
  // The download also replaces the inventory, so it waits until the backend knows all changes of that.
  QIV::ServiceLocator::GetBackendService()->UpdateCombinedPlayerInfo(/*waitForInventoryChanges=*/true);
}

}  // namespace com::kvib::qiv::service
