// The functions of DailyChallengeService that read and write its files, and exchange data with the backend.
#include <nlohmann/json.hpp>
#include <tuple>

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
}  // namespace

void DailyChallengeService::LoadCacheFiles() {
  configFile.Read([&](std::string_view json) { config = ReadChallengeRecord<DailyChallengeConfigVO>(json); });
  playerFile.Read([&](std::string_view json) { playerData = ReadChallengeRecord<Player>(json); });
  resumableFile.Read([&](std::string_view json) { resumablePlayerData = ReadChallengeRecord<Player>(json); });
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
  std::optional<Player> remote;
  try {
    if (!json.empty()) remote = ReadChallengeRecord<Player>(json);
  } catch (const std::exception&) {
    Engine::Log::Warning("The backend's daily challenge progress can't be read: the local progress is kept");
  }
  SyncPlayerData(remote);
}

/// Replaces this device's record with `remote`, the backend's, if that is newer. Uploads ours if it is newer.
void DailyChallengeService::SyncPlayerData(const std::optional<Player>& remote) {
  const bool isBackendNewer = remote && (!playerData || MustReplaceLocal(*remote));
  if (isBackendNewer) return AdoptPlayerData(*remote);
  const bool isBackendOutdated = playerData && (!remote || IsOlderThanLocal(*remote));
  // If only a wrong clock has ended the challenge, the player's other devices must not get this record.
  if (isBackendOutdated && !MayWrongClockHaveEndedChallenge())
    ActionService::Instance().EnqueueAction(
        std::make_shared<action::PlayFabSaveDailyChallengePlayerAction>());
}

/// Whether the game has marked the player's challenge as failed only because its time seemed to be over. If a
/// wrong clock was the reason, the player will continue with the copy in resumablePlayerData.
bool DailyChallengeService::MayWrongClockHaveEndedChallenge() const {
  return resumablePlayerData && resumablePlayerData->Id == playerData->Id;
}

/// Replaces the player's progress on this device.
void DailyChallengeService::AdoptPlayerData(const Player& newData) {
  const bool isSameTheme =
      playerData && playerData->Id == newData.Id && playerData->ThemeIndex == newData.ThemeIndex;
  if (!isSameTheme) {
    isIntroDialogDone = false;   // the new theme has its own introduction
    themeAwaitingOutro.reset();  // its threats disappear at once, without an outro
  }
  playerData = newData;
  SavePlayerData(/*saveRemotely=*/false);
  UpdateCurrentChallenge();
  OnRemotePlayerDataAdopted.CallListeners();
}

/// Whether `remote`, the backend's record, must replace this device's record. Only if it belongs to the
/// current challenge.
bool DailyChallengeService::MustReplaceLocal(const Player& remote) const {
  if (!dailyChallenge || remote.Id != dailyChallenge->Id) return false;
  const Player& local = *playerData;
  if (remote.Id != local.Id) return true;  // this device's record belongs to another challenge
  if (remote.Failed && !local.Failed) return true;
  const auto nextLevel = [](const Player& record) { return std::pair(record.ThemeIndex, record.LevelIndex); };
  if (nextLevel(remote) != nextLevel(local)) return nextLevel(remote) > nextLevel(local);
  // At equal progress, the device that has seen more introductions wins.
  return remote.IntroductionDoneIndex > local.IntroductionDoneIndex;
}

/// Whether this device's record must replace `remote`, the backend's record.
bool DailyChallengeService::IsOlderThanLocal(const Player& remote) const {
  const bool isSameChallenge = remote.Id == playerData->Id;
  if (!isSameChallenge) {
    if (IsTutorialChallenge()) return false;  // it comes first, so the backend's challenge is newer
    const bool isLocalChallengeCurrent = dailyChallenge && dailyChallenge->Id == playerData->Id;
    return isLocalChallengeCurrent;
  }
  const auto progress = [](const Player& record) {
    return std::tuple(record.ThemeIndex, record.LevelIndex, record.Failed, record.IntroductionDoneIndex);
  };
  return progress(remote) < progress(*playerData);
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
  QIV::ServiceLocator::GetBackendService()->UpdateCombinedPlayerInfo(/*afterInventoryChanges=*/true);
}

}  // namespace com::kvib::qiv::service
