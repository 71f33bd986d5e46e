// UserService: imports player data and title data from the backend, and decides whether the local record or
// the backend's copy wins.
#include <algorithm>
#include <nlohmann/json.hpp>

#include "engine/base/stack.h"
#include "engine/describe/json.h"
#include "game/backend/actions/account_actions.h"
#include "game/backend/backend_service.h"
#include "game/backend/game_config.h"
#include "game/backend/queue/action_factory.h"
#include "game/backend/queue/action_service.h"
#include "game/core/service_locator.h"
#include "game/player/economy/reward_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/services/ads/ad_service.h"
#include "game/services/analytics/event_trigger.h"
#include "game/services/messages/message_service.h"
#include "game/services/rate_us_service.h"
#include "game/services/social/facebook_service.h"
#include "platform/crash_reports.h"

namespace QIV::Backend {

namespace {

/// Calls `importJson`, unless `value` is null. Reports an exception, so that the other values are still
/// imported.
void ImportValue(const std::string* value, std::string_view crashReportTitle,
                 const std::function<void(const std::string&)>& importJson) {
  if (!value) return;
  try {
    importJson(*value);
  } catch (const std::exception& fault) {
    Platform::ReportCrash(crashReportTitle, fault.what(), Engine::StackOfThrow());
  }
}

std::string CrashReportTitle(std::string_view key) { return std::string(key) + " JSON exception"; }

/// Replaces `record` with the title data under `key`, and returns whether it did.
template <class Record>
bool ImportTitleRecord(const UserService::CombinedInfo& info, std::string_view key, Record& record,
                       std::string_view crashReportTitle = {}) {
  bool replaced = false;
  ImportValue(info.FindTitleData(key), crashReportTitle.empty() ? CrashReportTitle(key) : crashReportTitle,
              [&](const std::string& json) {
                Record imported;
                Engine::FromJsonText(imported, json);
                record = std::move(imported);
                replaced = true;
              });
  return replaced;
}

/// Sets one member of `online`. Returns false, and changes nothing, if the value can't be read.
bool ReadMember(UserData::OnlineData& online, const std::string& key, const Engine::Json& value) {
  UserData::OnlineData withMember = online;
  try {
    Engine::FromJsonText(withMember, Engine::Json::object({{key, value}}).dump());
  } catch (const std::exception&) {
    return false;
  }
  online = std::move(withMember);
  return true;
}

/// Like ReadMember, for a number that is stored as text.
bool ReadQuotedNumber(UserData::OnlineData& online, const std::string& key, const Engine::Json& value) {
  if (!value.is_string()) return false;
  const Engine::Json number =
      Engine::Json::parse(value.get<std::string>(), /*cb=*/nullptr, /*allow_exceptions=*/false);
  return number.is_number() && ReadMember(online, key, number);
}

/// If the JSON can't be read as a whole, reads each member on its own, and skips the unreadable ones. But
/// throws if `currentLevel` is unreadable.
UserData::OnlineData ReadOnlineData(const std::string& json) {
  UserData::OnlineData online;
  try {
    Engine::FromJsonText(online, json);
    return online;
  } catch (const std::exception& fault) {
    online = {};
    constexpr int maxDepth = 16;  // deeper values are skipped, as they could overflow the stack
    const auto isShallow = [](int depth, Engine::Json::parse_event_t, const Engine::Json&) {
      return depth <= maxDepth;
    };
    const Engine::Json members = Engine::Json::parse(json, isShallow);
    if (!members.is_object()) throw;  // there are no members to read
    for (const auto& [key, value] : members.items()) {
      // Some numbers are stored as text.
      const bool isRead = ReadMember(online, key, value) || ReadQuotedNumber(online, key, value);
      if (!isRead && key == "currentLevel") throw;
    }
    Platform::ReportCrash(CrashReportTitle(UserData::titleKeyUserData), fault.what(), Engine::StackOfThrow());
    return online;
  }
}

void ImportEventSettings(const UserService::CombinedInfo& info, ILiveEvents& events) {
  for (const std::string_view key :
       {ILiveEvents::dailyChallengeTitleKey, ILiveEvents::collectionEventTitleKey})
    ImportValue(info.FindTitleData(key), CrashReportTitle(key),
                [&](const std::string& json) { events.ImportTitleData(key, json); });
}

/// Passes on an empty text if the backend has no progress.
void ImportEventProgress(const UserService::CombinedInfo& info, ILiveEvents& events) {
  const std::string* json = info.FindUserData(ILiveEvents::dailyChallengeUserKey);
  const std::string progress = json ? *json : "";
  ImportValue(&progress, CrashReportTitle(ILiveEvents::dailyChallengeUserKey),
              [&](const std::string& text) { events.ImportPlayerData(text); });
}

/// The Facebook ids of the friends who have sent lives to the player.
std::vector<std::string> SendersOfLives() {
  std::vector<std::string> facebookIds;
  for (const auto* message : MessageService::Instance().GetMessages(MessageService::MessageType::SendLives)) {
    const auto* sender = message->Payload<SendLivesMessagePayloadVO>();
    if (sender && !sender->facebookId.empty()) facebookIds.push_back(sender->facebookId);
  }
  return facebookIds;
}

/// Starts anew on the first island if the island upgrades are lost: both on this device and on the backend.
/// New players never get here, as the first start of the game has created their upgrades.
void ReplaceLostIslandUpgrades() {
  auto& islands = IslandUpgradeService::Instance();
  if (islands.HasUserData()) return;
  islands.CreateInitialIslandUpgradeUserData();
  constexpr const char* missing = "No online and offline island upgrade user data found!";
  Platform::ReportCrash(missing, missing);
}

}  // namespace

/// Imports title data and player data, but not the inventory. The player's record is only imported if
/// `processUserData` is true.
void UserService::ImportPlayFabUserData(const CombinedInfo& info, bool forcePlayfabDataCopy,
                                        bool processUserData) {
  ImportOrLinkDeviceId(info);
  ImportTitleData(info);
  if (const std::string* granted = info.FindUserData(titleKeyLastDailyDiamondsGrantedTimestamp))
    LastDailyDiamondsGrantedTimestamp =  // a late answer may be out of date
        std::max(LastDailyDiamondsGrantedTimestamp, Vexo::ParseDateTime(*granted));

  const std::string* onlineData = processUserData ? info.FindUserData(titleKeyUserData) : nullptr;
  ImportIslandUpgrades(info, /*compareScores=*/onlineData != nullptr);
  ReplaceLostIslandUpgrades();
  if (ILiveEvents* events = LiveEvents(); events && !info.UserData.empty())
    ImportEventProgress(info, *events);
  if (const std::string* rewards = info.FindUserData(RewardService::PLAYFAB_TITLE_DATA_KEY))
    RewardService::Instance().UpdateRewards(*rewards);

  if (!processUserData) return;
  if (onlineData) recordOnBackend = *onlineData;
  ImportValue(onlineData, CrashReportTitle(titleKeyUserData),
              [&](const std::string& json) { ImportOnlineData(json, forcePlayfabDataCopy); });
  if (!onlineData) holdsAccountProgress = true;  // a new account has no progress yet
  if (softNotificationOptIn == SoftNotificationOptIn::unintialized)
    softNotificationOptIn = SoftNotificationOptIn::notYetAsked;
  // Load the tutorials again with the new CurrentLevel, so that those of passed levels count as done.
  ITutorialProgress& tutorials = TutorialProgress();
  tutorials.LoadFTUESaveData(tutorials.CreateFTUESaveData(), CurrentLevel,
                             /*acceptReloadWithLessProgress=*/false);
  OnProgressLoaded.CallListeners();
}

bool UserService::WasSavedElsewhere(const CombinedInfo& info) const {
  const std::string* record = info.FindUserData(titleKeyUserData);
  return record && *record != recordOnBackend;
}

/// The game logs in with a device id. Takes the id that the account is linked to. If there is none, links the
/// account to the id of this device.
void UserService::ImportOrLinkDeviceId(const CombinedInfo& info) {
  const std::string& linkedId = info.AccountInfo.AndroidDeviceInfo.AndroidDeviceId;
  if (!linkedId.empty()) SetDeviceId(linkedId);
  InitialiseDeviceRelatedData();  // creates a new device id if Clear() has deleted the old one
  if (linkedId.empty())
    ActionService::Instance().EnqueueAction(
        ActionFactory::CreateActionForVO(PlayFabLinkAndroidAccountVO{DeviceId()}));
}

/// Title data are the game's settings that the backend sends at login. ImportTitleRecord leaves a record
/// unchanged if its title data are missing or unreadable.
void UserService::ImportTitleData(const CombinedInfo& info) {
  if (PetIDStringList pets; ImportTitleRecord(info, titleKeyFTUEFirstPetStorePetIDs, pets))
    ftuePetStorePetIds = std::move(pets.Items);
  ImportTitleRecord(info, titleKeyHardLevelIds, HardLevelIds);
  ImportTitleRecord(info, titleKeyLinks, Links, /*crashReportTitle=*/"Links title data JSON exception");
  ImportTitleRecord(info, titleKeyConvertCoinsGemsTable, ConvertCoinsGemsTable,
                    /*crashReportTitle=*/"ConvertCoinsGemsTable config from JSON exception");
  ImportTitleRecord(info, titleKeyPetBonusItems, PetBonusItems);

  // These two services read their settings from the title data, too.
  InitializeAds();
  RateUsService::Instance().Initialize();

  if (ImportTitleRecord(info, titleKeyPromotions, PromotionData)) OnPromotionsUpdate.CallListeners();
  if (const std::string* config = info.FindTitleData(PLAYFAB_TITLE_KEY_GAME_CONFIG))
    GameConfig::DeserializeConfig(*config);
  if (ILiveEvents* events = LiveEvents()) ImportEventSettings(info, *events);

  const std::string talkingHeadsBefore = Engine::ToJsonText(IslandToasterTalkingHeads);
  ImportTitleRecord(info, titleKeyIslandToasterTalkingHeads, IslandToasterTalkingHeads);
  if (Engine::ToJsonText(IslandToasterTalkingHeads) != talkingHeadsBefore)
    IslandToasterTalkingHeads.SerializeToDisk();

  ImportTitleRecord(info, titleKeyForceUpdateToVersion, UpdateData);
  ImportTitleRecord(info, titleKeyRarityCosts, RarityPrices);
  ImportTitleRecord(info, titleKeyIslandUpgradeRarities, IslandUpgradeRarities);
}

void UserService::InitializeAds() {
  auto* ads = ServiceLocator::GetAdService();
  if (!ads || ads->Initialized()) return;
  ads->Initialize();
  ads->OnAdFinished.RegisterListener(Engine::Listen<&UserService::AdWatchFinished>(this));
  ads->OnAdFinished.RegisterListener(Engine::Listen<&EventTrigger::AdWatch>());
}

/// Takes the backend's upgrades if this device has none. With `compareScores`, also takes them if they are
/// ahead of this device's upgrades.
void UserService::ImportIslandUpgrades(const CombinedInfo& info, bool compareScores) {
  auto& islands = IslandUpgradeService::Instance();
  const std::string* json = info.FindUserData(titleKeyIslandUpgrades);
  if (!json || json->empty()) return;
  if (islands.HasUserData() && !compareScores) return;
  // Stays true if ImportValue catches an exception. Then no save overwrites the backend's upgrades, so that
  // they can still be repaired.
  backendIslandsUnreadable = true;
  ImportValue(json, CrashReportTitle(titleKeyIslandUpgrades), [&](const std::string& upgrades) {
    if (!islands.HasUserData() || islands.Model().IsBehind(upgrades)) {
      islands.Model().SetUserIslandUpgradeDataJson(upgrades);
      islands.Model().SaveUserIslandUpgradeDataToDisk();
    }
    backendIslandsUnreadable = false;
  });
}

/// Replaces the player's record with the backend's copy if that is at least as new, or if
/// `forcePlayfabDataCopy` is true. In any case, nothing is lost that OnlineData::Merge keeps.
void UserService::ImportOnlineData(const std::string& json, bool forcePlayfabDataCopy) {
  const OnlineData online = ReadOnlineData(json);
  const OnlineData own = ToOnlineData(/*savedAt=*/0, /*tutorials=*/{});
  CurrentLevel = std::max(CurrentLevel, online.currentLevel);
  // A record that doesn't hold the account's progress yet is always replaced.
  const bool replacesRecord =
      !holdsAccountProgress || forcePlayfabDataCopy || IsAtLeastAsNewAsRecord(online.savedAt);
  LoadOnlineData(replacesRecord ? OnlineData::Merge(online, own) : OnlineData::Merge(own, online));
  if (!replacesRecord) return;
  LoadFeeding(online);
  TutorialProgress().LoadFTUESaveData(online.ftueStepSaveData, online.currentLevel,
                                      /*acceptReloadWithLessProgress=*/false);
  holdsAccountProgress = true;
}

/// Whether the backend's copy, which was saved at this time, contains everything that the player's record
/// does.
bool UserService::IsAtLeastAsNewAsRecord(std::int64_t savedAt) const {
  // Before the first save of this session, the record is as old as the save file that the game has read.
  const std::int64_t recordSavedAt = lastSavedAt.value_or(SavedAtDisk);
  const bool isSameSave = savedAt == recordSavedAt;
  return isSameSave ? !MayHaveChangedSinceSave() : savedAt > recordSavedAt;
}

/// Whether the player may have changed the record since it was last saved. That is impossible while the game
/// is loading and hasn't saved yet.
bool UserService::MayHaveChangedSinceSave() const {
  const auto* backend = ServiceLocator::GetBackendService();
  const bool isLoading = !backend || !backend->HasFinishedLoading();
  return !isLoading || lastSavedAt.has_value();
}

/// Loads messages, inventory and balances from the backend's answer.
void UserService::OnInventoryResult(const CombinedInfo& info) {
  RawInventoryResult = info;
  MessageService::Instance().Load();  // reads RawInventoryResult
  if (const std::vector<std::string> facebookIds = SendersOfLives(); !facebookIds.empty())
    FacebookService::Instance().LoadAndCachedProfilePictures(facebookIds, profilePictureSize);

  InventoryService::Instance().UpdateInventory(info);
  // Set the balances before calling the listeners below. They may save, and this would write the old balances
  // into the new inventory.
  SetCurrenciesToInventoryValues();
  OnPetsUpdated.CallListeners();
  isCompletelyLoaded = true;
  OnInventoryLoaded.CallListeners();
}

}  // namespace QIV::Backend
