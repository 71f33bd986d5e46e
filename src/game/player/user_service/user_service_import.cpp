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

/// Calls `take`, unless `value` is null. An exception is reported, and the import goes on.
void ImportValue(const std::string* value, std::string_view reportName,
                 const std::function<void(const std::string&)>& take) {
  if (!value) return;
  try {
    take(*value);
  } catch (const std::exception& fault) {
    Platform::ReportCrash(reportName, fault.what(), Engine::StackOfThrow());
  }
}

std::string ImportReportName(std::string_view key) { return std::string(key) + " JSON exception"; }

/// Replaces `record` with the title data under `key`, and returns whether it did.
template <class Record>
bool ImportTitleRecord(const UserService::CombinedInfo& info, std::string_view key, Record& record,
                       std::string_view reportName = {}) {
  bool replaced = false;
  ImportValue(info.FindTitleData(key), reportName.empty() ? ImportReportName(key) : reportName,
              [&](const std::string& json) {
                Record read;
                Engine::FromJsonText(read, json);
                record = std::move(read);
                replaced = true;
              });
  return replaced;
}

/// Accepts numbers that are stored as text. Skips unreadable members, but throws if `currentLevel` is
/// unreadable.
UserData::OnlineData ReadOnlineData(const std::string& json) {
  UserData::OnlineData online;
  try {
    Engine::FromJsonText(online, json);
    return online;
  } catch (const std::exception& fault) {
    online = {};
    constexpr int deepest = 16;  // deeper values are skipped, as they could overflow the stack
    const auto keep = [](int depth, Engine::Json::parse_event_t, const Engine::Json&) {
      return depth <= deepest;
    };
    const Engine::Json members = Engine::Json::parse(json, keep);
    if (!members.is_object()) throw;
    const auto takes = [&online](const std::string& key, const Engine::Json& value) {
      UserData::OnlineData withMember = online;
      try {
        Engine::FromJsonText(withMember, Engine::Json::object({{key, value}}).dump());
      } catch (const std::exception&) {
        return false;
      }
      online = std::move(withMember);
      return true;
    };
    for (const auto& [key, value] : members.items()) {
      if (takes(key, value)) continue;
      const Engine::Json quoted =
          value.is_string() ? Engine::Json::parse(value.get<std::string>(), nullptr, false) : Engine::Json();
      if (!(quoted.is_number() && takes(key, quoted)) && key == "currentLevel") throw;
    }
    Platform::ReportCrash(ImportReportName(UserData::titleKeyUserData), fault.what(), Engine::StackOfThrow());
    return online;
  }
}

}  // namespace

void UserService::ImportPlayFabUserData(const CombinedInfo& info, bool forcePlayfabDataCopy,
                                        bool processUserData) {
  ImportDeviceId(info);
  ImportTitleData(info);
  if (const std::string* granted = info.FindUserData(titleKeyLastDailyDiamondsGrantedTimestamp))
    LastDailyDiamondsGrantedTimestamp =  // a late answer may be out of date
        std::max(LastDailyDiamondsGrantedTimestamp, Vexo::ParseDateTime(*granted));

  const std::string* onlineData = processUserData ? info.FindUserData(titleKeyUserData) : nullptr;
  ImportIslandUpgrades(info, /*compareScores*/ onlineData != nullptr);
  if (ILiveEvents* events = LiveEvents(); events && !info.UserData.empty()) {
    const std::string none, *challenge = info.FindUserData(ILiveEvents::dailyChallengeUserKey);
    ImportValue(challenge ? challenge : &none, ImportReportName(ILiveEvents::dailyChallengeUserKey),
                [&](const std::string& json) { events->ImportPlayerData(json); });
  }
  if (const std::string* rewards = info.FindUserData(RewardService::PLAYFAB_TITLE_DATA_KEY))
    RewardService::Instance().UpdateRewards(*rewards);

  if (processUserData) {
    ImportValue(onlineData, ImportReportName(titleKeyUserData),
                [&](const std::string& json) { ImportOnlineData(json, forcePlayfabDataCopy); });
    if (!onlineData) holdsAccountProgress = true;
    if (softNotificationOptIn == SoftNotificationOptIn::unintialized)
      softNotificationOptIn = SoftNotificationOptIn::notYetAsked;
    // Load the tutorials again with the new CurrentLevel, so that those of passed levels count as done.
    ITutorialProgress& tutorials = TutorialProgress();
    tutorials.LoadFTUESaveData(tutorials.CreateFTUESaveData(), CurrentLevel,
                               /*acceptReloadWithLessProgress*/ false);
    OnProgressLoaded.CallListeners();
  }
}

void UserService::ImportDeviceId(const CombinedInfo& info) {
  const std::string& linkedId = info.AccountInfo.AndroidDeviceInfo.AndroidDeviceId;
  if (!linkedId.empty()) SetDeviceId(linkedId);
  InitialiseDeviceRelatedData();  // creates a new device id if Clear() has deleted the old one
  if (linkedId.empty())
    ActionService::Instance().EnqueueAction(
        ActionFactory::CreateActionForVO(PlayFabLinkAndroidAccountVO{DeviceId()}));
}

void UserService::ImportTitleData(const CombinedInfo& info) {
  if (PetIDStringList pets; ImportTitleRecord(info, titleKeyFTUEFirstPetStorePetIDs, pets))
    ftuePetStorePetIds = std::move(pets.Items);
  ImportTitleRecord(info, titleKeyHardLevelIds, HardLevelIds);
  ImportTitleRecord(info, titleKeyLinks, Links, "Links title data JSON exception");
  ImportTitleRecord(info, titleKeyConvertCoinsGemsTable, ConvertCoinsGemsTable,
                    "ConvertCoinsGemsTable config from JSON exception");
  ImportTitleRecord(info, titleKeyPetBonusItems, PetBonusItems);

  InitializeAds();
  RateUsService::Instance().Initialize();

  if (ImportTitleRecord(info, titleKeyPromotions, PromotionData)) OnPromotionsUpdate.CallListeners();
  if (const std::string* config = info.FindTitleData(PLAYFAB_TITLE_KEY_GAME_CONFIG))
    GameConfig::DeserializeConfig(*config);
  if (ILiveEvents* events = LiveEvents())
    for (const std::string_view key :
         {ILiveEvents::dailyChallengeTitleKey, ILiveEvents::collectionEventTitleKey})
      ImportValue(info.FindTitleData(key), ImportReportName(key),
                  [&](const std::string& json) { events->ImportTitleData(key, json); });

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
  if (json && !json->empty() && (compareScores || !islands.HasUserData())) {
    backendIslandsUnreadable = true;
    ImportValue(json, ImportReportName(titleKeyIslandUpgrades), [&](const std::string& text) {
      if (!islands.HasUserData() || islands.Model().IsBehind(text)) {
        islands.Model().SetUserIslandUpgradeDataJson(text);
        islands.Model().SaveUserIslandUpgradeDataToDisk();
      }
      backendIslandsUnreadable = false;
    });
  }
  if (islands.HasUserData()) return;
  islands.CreateInitialIslandUpgradeUserData();
  constexpr const char* missing = "No online and offline island upgrade user data found!";
  Platform::ReportCrash(missing, missing);
}

void UserService::ImportOnlineData(const std::string& json, bool forcePlayfabDataCopy) {
  const OnlineData online = ReadOnlineData(json);
  CurrentLevel = std::max(CurrentLevel, online.currentLevel);
  // Players pay for unlimited lives. So keep the later end time, even if it comes from an older save.
  TryUpdateUnlimitedLivesTargetDate(Vexo::ParseDateTime(online.targetUnlimitedLivesDateTime));

  // At the start of the game, the backend's copy replaces a record of the same age. Later, only a newer copy
  // replaces the record, as the player may have changed it.
  const auto* backend = ServiceLocator::GetBackendService();
  const bool hasChanged = lastSavedAt || (backend && backend->HasFinishedLoading());
  const std::int64_t savedHere = lastSavedAt.value_or(SavedAtDisk);
  const bool isNewer = hasChanged ? online.savedAt > savedHere : online.savedAt >= savedHere;
  if (holdsAccountProgress && !forcePlayfabDataCopy && !isNewer) return;
  TakeOnlineData(online);
  TakeTimers(online);
  TutorialProgress().LoadFTUESaveData(online.ftueStepSaveData, online.currentLevel,
                                      /*acceptReloadWithLessProgress*/ false);
  holdsAccountProgress = true;
}

void UserService::OnInventoryResult(const CombinedInfo& info) {
  using Messages = MessageService;
  RawInventoryResult = info;
  Messages::Instance().Load();
  std::vector<std::string> senders;
  for (const auto* message : Messages::Instance().GetMessages(Messages::MessageType::SendLives)) {
    const auto* sender = message->Payload<SendLivesMessagePayloadVO>();
    if (sender && !sender->facebookId.empty()) senders.push_back(sender->facebookId);
  }
  if (!senders.empty()) FacebookService::Instance().LoadAndCachedProfilePictures(senders, profilePictureSize);

  InventoryService::Instance().UpdateInventory(info);
  // Set the balances before calling any listener. Listeners may save, and this would write the old balances
  // into the new inventory.
  SetCurrenciesToInventoryValues();
  OnPetsUpdated.CallListeners();
  isCompletelyLoaded = true;
  OnInventoryLoaded.CallListeners();
}

}  // namespace QIV::Backend
