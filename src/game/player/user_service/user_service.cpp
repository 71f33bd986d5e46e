#include "game/player/user_service/user_service.h"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <tuple>

#include "engine/app/app.h"
#include "engine/system/device.h"
#include "engine/system/settings.h"
#include "game/backend/backend_client.h"
#include "game/backend/backend_helpers.h"
#include "game/backend/backend_service.h"
#include "game/backend/experiment_unlock_service_qiv.h"
#include "game/core/app.h"
#include "game/core/service_locator.h"
#include "game/core/time/time_provider_service.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/economy/reward_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/records/backend_settings.h"
#include "game/services/messages/message_service.h"
#include "game/services/notifications/notification_service.h"
#include "game/services/social/facebook_service.h"
#include "game/ui/confirm_ui.h"
#include "game/util/string_helper.h"

namespace QIV::Backend {

using Engine::Listen;

namespace {

constexpr CacheFile::Salt userDataSalt{"user_data_cache_password", UserData::USER_DATA_CACHE_PASSWORD};
constexpr int frameRate = 60, frameRateOfEnergySaver = 30;

std::string NewRandomId() {
  constexpr int length = 32;
  return StringHelper::GenerateRandomAlphaNumericStringOfLength(length);
}

/// The first numbers that are joined by dots: "8.1.0" of "Android OS 8.1.0 / API-27".
std::string FindVersion(std::string_view text) {
  constexpr std::string_view digits = "0123456789";
  const auto endOfDigits = [&](std::size_t from) {
    return std::min(text.find_first_not_of(digits, from), text.size());
  };
  for (std::size_t start = text.find_first_of(digits); start != text.npos;) {
    const std::size_t endOfFirstNumber = endOfDigits(start);
    std::size_t end = endOfFirstNumber;
    while (end < text.size() && text[end] == '.' && endOfDigits(end + 1) > end + 1)
      end = endOfDigits(end + 1);
    const bool hasDot = end > endOfFirstNumber;  // a single number isn't a version
    if (hasDot) return std::string(text.substr(start, end - start));
    start = text.find_first_of(digits, end);
  }
  return {};
}

}  // namespace

UserService::UserService()
    : userDataFile(USER_DATA_FILE, userDataSalt, "Was not able to load the user data cache "),
      unlocksFile(UNLOCKS_DATA_FILE, userDataSalt, "Was not able to load the island upgrades rarity cache "),
      rarityPricesFile(RARITY_PRICES_FILE, userDataSalt, "Was not able to load the rarity prices cache ") {}

void UserService::Initialize() {
  if (isUserServiceInitDone) return;
  ListenToOtherServices();
  InitialiseDeviceRelatedData();
  ReadUserDataFromFile();
  SetCurrenciesToInventoryValues();                 // the save file doesn't contain the balances
  IslandToasterTalkingHeads.DeserializeFromDisk();  // who speaks when an upgrade is built
  UpdatePreGameBoosters();
  isUserServiceInitDone = true;  // from now on, the game may save
  // After a crash, the action queue may contain a newer save than the file.
  LoadProgressOfQueuedSave();
  UpdateEnergySaverMode();
}

void UserService::ListenToOtherServices() {
  InventoryService::Instance().OnInventoryCacheToDisk.RegisterListener(
      Listen<&UserService::OnInventoryCacheToDisk>(this));
  CatalogService::Instance().OnCatalogUpdated.RegisterListener(
      Listen<&UserService::UpdatePreGameBoosters>(this));
  ConfirmUI::OnSoftNotificationOptIn().RegisterListener(Listen<&UserService::OnSoftNotificationOptIn>(this));
  TimeProviderService::Instance().EventOnNtpSyncDone().RegisterListener(
      Listen<&UserService::LimitNextFeeding>(this));
}

void UserService::RegisterOnApplicationEvents() {
  Vexo::App::OnApplicationQuitEvent().RegisterListener(Listen<&UserService::OnQuitApplication>(this));
  Vexo::App::OnApplicationPauseEvent().RegisterListener(Listen<&UserService::OnPauseApplication>(this));
}

void UserService::OnPauseApplication(bool pause) {
  if (!pause) return;
  SaveUserData();
  ScheduleReturnNotifications();
}

void UserService::InitializeGame() {
  InventoryService::Instance().OnInventoryUpdated.RegisterListener(
      Listen<&UserService::OnInventoryUpdated>(this));
  AssignPetsToIslands(/*upload=*/false);
  if (!PlayFabFacebookId.empty())
    FacebookService::Instance().LoadAndCachedProfilePictures({PlayFabFacebookId}, profilePictureSize);
}

void UserService::InitialiseDeviceRelatedData() {
  if (DeviceId().empty()) SetDeviceId(Engine::Settings::Text(SETTINGS_DEVICE_ID_KEY));
  if (DeviceId().empty()) SetDeviceId(NewRandomId());
  if (DeviceModel.empty()) DeviceModel = Engine::Device::Model();
  if (DeviceOs.empty()) DeviceOs = Vexo::BackendHelpers::GetOperatingSystem();
  if (DeviceOsVersion.empty()) DeviceOsVersion = FindVersion(Engine::Device::System());
  if (SessionId.empty()) SessionId = NewRandomId();
  if (SessionStart == Vexo::minDateTime) SessionStart = ServerNow();
}

void UserService::OnPlayFabLogin(const PlayFab::LoginResult& result) {
  SetPlayFabUserId(result.PlayFabId);
  Engine::Log::Info("Play Fab UserId: " + result.PlayFabId);
  const std::string& facebookId = result.InfoResultPayload.AccountInfo.FacebookInfo.FacebookId;
  if (!facebookId.empty()) PlayFabFacebookId = facebookId;
  LastLogin = result.LastLoginTime;
}

void UserService::UpdatePlayFabPushToken() {
  NotificationService::SubscribeForAndroidTokenUpdate(Listen<&UserService::RegisterPlayFabPush>(this));
}

void UserService::RegisterPlayFabPush(const std::string& token) {
  BackendClient::Instance().Call(
      "AndroidDevicePushNotificationRegistration", {{"DeviceToken", token}},
      [](const Engine::Json&) { Engine::Log::Info("PlayFab push notifications registered successfully"); },
      [](const PlayFabError&) {});  // an error does no harm: each login registers the token again
}

/// Called when the player has answered the game's question about notifications.
void UserService::OnSoftNotificationOptIn(SoftNotificationOptIn answer) {
  softNotificationOptIn = answer;
  SaveUserData({.onlySaveOffline = true, .deferred = true});
  auto* notifications = ServiceLocator::GetNotificationService();
  if (notifications && answer == SoftNotificationOptIn::softOptIn) notifications->RegisterForNotifications();
  if (notifications && answer == SoftNotificationOptIn::softOptOut)
    notifications->CancelAndClearLocalNotifications();
}

void UserService::Clear() {
  UserData::Clear();
  SetDeviceId("");
  RewardService::Instance().Clear();
  holdsAccountProgress = false;  // so that the next import takes the backend's copy
  UpdateEnergySaverMode();
}

void UserService::OnResetPlayerProgress() {
  Clear();
  holdsAccountProgress = true;  // so that the empty record replaces the backend's copy
  InventoryService::Instance().Clear();
  TutorialProgress().ResetProgress();
  IslandUpgradeService::Instance().CreateInitialIslandUpgradeUserData();
  SaveUserData();  // otherwise the next login would restore the old progress
}

void UserService::ForgetOldAccount(std::string newDeviceId) {
  // Begin a transaction: the files change only when WriteUserData commits it.
  if (!accountChange) accountChange.emplace();
  ForgetRecord();
  ForgetProgressInServices();
  const auto* backend = ServiceLocator::GetBackendService();
  if (const auto* firstIsland = backend ? backend->GetIslandData(0) : nullptr)
    CurrentIslandId = firstIsland->Id();
  SetDeviceId(std::move(newDeviceId));
  InitialiseDeviceRelatedData();
}

/// Resets everything in this record that belongs to the old account, and deletes the save file.
void UserService::ForgetRecord() {
  // The record contains some settings of the device, such as PlayMusic. All accounts share them, so they
  // stay.
  DeviceSettings& deviceSettings = *this;
  const DeviceSettings settingsBefore = deviceSettings;
  Clear();
  deviceSettings = settingsBefore;
  UpdateEnergySaverMode();
  isCompletelyLoaded = backendIslandsUnreadable = false;
  // Clear() doesn't reset these members, but the new account must not inherit them.
  CollectionEventLevelIndex = 0;
  LatestUnlockedPet.clear();
  exhaustedPets = {};
  currentPetIfExhausted = PetId::None;
  dooberingData = {};  // when the pets were fed, and when they can be fed again
  hasRated = false;
  for (const char* key : {LatestPurchasedPetPrefsKey, ExperimentConstants::SETTINGS_KEY_UNLOCKED_EXPR_LIST})
    Engine::Settings::Delete(key);
  userDataFile.Delete();
}

/// Deletes the old account's upgrades, inventory, messages and progress in events and tutorials.
void UserService::ForgetProgressInServices() {
  auto& islands = IslandUpgradeService::Instance();
  islands.Model().DeleteFromDisk();
  islands.CreateInitialIslandUpgradeUserData();
  InventoryService::Instance().ClearAndDeleteCache();
  // Fill up the lives, so that none recharges before the new account's data is imported. Otherwise, the game
  // would send the old account's number of lives to the new account.
  auto& lives = LivesService::Instance();
  lives.SetLives(lives.MaxLives(), {.skipPlayFabUpdate = true});
  MessageService::Instance().Clear();
  if (ILiveEvents* events = LiveEvents()) events->Clear();
  TutorialProgress().ResetProgress();
  ResetPetAndIslandAssociationData();
}

void UserService::SetTutorialProgress(Engine::Ref<ITutorialProgress> progress) {
  const Vexo::FTUE::FTUEStepSaveData progressSoFar = TutorialProgress().CreateFTUESaveData();
  tutorialProgress = progress;
  TutorialProgress().LoadFTUESaveData(progressSoFar, CurrentLevel, /*acceptReloadWithLessProgress=*/false);
}

/// Until the tutorials have set their object, storedTutorialProgress keeps their progress.
ITutorialProgress& UserService::TutorialProgress() {
  if (ITutorialProgress* tutorials = tutorialProgress.Get()) return *tutorials;
  return storedTutorialProgress;
}

int UserService::ToNextLevel(std::optional<int> level) {
  LastFinishedLevel = CurrentLevel;
  CurrentLevel = level.value_or(CurrentLevel + 1);
  if (!level) OnJustReachedLevel.CallListeners(CurrentLevel);
  return CurrentLevel;
}

bool UserService::IsHardLevel(int levelId) const {
  return std::ranges::count(HardLevelIds.LevelIds, levelId) > 0;
}

bool UserService::ReachedEndOfLevelContent() const {
  const auto* backend = ServiceLocator::GetBackendService();
  const AllLevelData* levels = backend ? backend->GetAllLevelData() : nullptr;
  return levels && CurrentLevel >= levels->Count();
}

/// Whether the player wins often enough to get the level seeds for experts.
bool UserService::IsExpert() const {
  if (CurrentLevel == 0) return false;
  if (LostLevels <= CurrentLevel) return true;
  const float winRatio = static_cast<float>(CurrentLevel) / static_cast<float>(LostLevels);
  return LostLevels >= 1 && winRatio > BackendSettings::Instance().expertWinRatio;
}

UserData::PetId UserService::FirstPetToPurchase() const {
  return ftuePetStorePetIds.empty() ? PetId::None
                                    : ItemTypeStringExtension::ToPetId(ftuePetStorePetIds.front());
}

void UserService::StartedPetShopReroll() {
  CurrentlyProcessingReroll = true;
  SaveUserData({.onlySaveOffline = true});
}

void UserService::UpdateEnergySaverMode() {
  Engine::App::SetFrameRate(EnergySaverModeEnabled ? frameRateOfEnergySaver : frameRate);
}

Vexo::DateTime UserService::LocalTime() { return TimeProviderService::Instance().DeviceTimeNow(); }

}  // namespace QIV::Backend
