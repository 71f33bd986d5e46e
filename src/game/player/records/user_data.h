// The player's record, and its two stored forms. Timestamps are seconds since 1900 (DateUtilities).
#pragma once
#include <optional>

#include "game/core/ids/soft_notification_opt_in.h"
#include "game/core/ids/tutorial_ids.h"
#include "game/core/listeners/event_list.h"
#include "game/player/records/ad_user_data.h"
#include "game/player/records/force_update_data.h"
#include "game/player/records/ftue_step_save_data.h"
#include "game/player/records/island_toaster_talking_heads.h"
#include "game/player/records/level_records.h"
#include "game/player/records/links_vo.h"
#include "game/player/records/promotion_data.h"
#include "game/player/records/shop_records.h"
#include "game/player/records/social_records.h"
#include "game/util/fresh.h"

namespace QIV::Backend {

/// The timestamps are in local time.
struct DooberingData {
  std::string fetchSession;
  std::int64_t lastGranted = 0, nextGrant = 0;
};

/// The pets that rest after a level.
struct PetExhaustionData {
  static void Describe(Engine::Description<PetExhaustionData>& d);
  std::int64_t nextRefresh = 0;  // server time
  std::vector<Data::PetData::PetId> pets;
  bool noticeShown = false;
};

/// Settings that stay when the device changes to another account.
struct DeviceSettings {
  bool PlaySFX = true, PlayMusic = true, EnergySaverModeEnabled = false;
};

/// Fields that the save file stores unchanged, and that the backend's copy lacks. To add a field, declare it
/// here and add its key to SaveData::Describe.
struct LocalUserData : DeviceSettings {
  bool CurrentlyProcessingReroll = false;
  std::string FacebookName, PlayFabFacebookId, LastLogin;
  SoftNotificationOptIn softNotificationOptIn = SoftNotificationOptIn::unintialized;
  bool NotificationStatusTracked = false;

  // Level seeds from the level server, and hopper sizes from the tuning server.
  static constexpr const char* noTuningVersion = "00000000000000";
  std::int64_t LastSeedUpdate = 0, LastTuningUpdate = 0;
  std::optional<LevelSeedsListVO> LevelSeedsList;
  std::vector<TunedHopperData> TunedHoppers;
  std::string TuningVersion = noTuningVersion;

  // From title data.
  Backend::HardLevelIds HardLevelIds;
  std::optional<LinksVO> Links;
  std::optional<ConvertCoinsGemsTableVO> ConvertCoinsGemsTable;
  QIV::PetBonusItems PetBonusItems;
  QIV::PromotionData PromotionData;
  ForceUpdateData UpdateData;
};

/// The player's record. UserService derives from this class. After changing a field, call
/// UserService::SaveUserData.
class UserData : public LocalUserData {
 public:
  using PetId = Data::PetData::PetId;
  struct SaveData;
  struct OnlineData;

  static constexpr const char *SETTINGS_PLAYFAB_ID_KEY = "PlayfabId", *SETTINGS_DEVICE_ID_KEY = "DeviceId";
  static constexpr const char *USER_DATA_FILE = "user_data.dat", *UNLOCKS_DATA_FILE = "island_unlocks.dat",
                              *RARITY_PRICES_FILE = "rarity_data.dat";
  /// A salt for these three files, not a secret. The setting "user_data_cache_password" can replace it.
  static constexpr const char* USER_DATA_CACHE_PASSWORD = "Pw7kQ2mZr9TuX4bLc8NhV3sJd6GyA1fE";

  // Keys of the backend's user data.
  static constexpr const char* titleKeyUserData = "UserData";
  static constexpr const char* titleKeyIslandUpgrades = "IslandUpgrades";
  static constexpr const char* titleKeyMessages = "Messages";
  static constexpr const char* titleKeyLastDailyDiamondsGrantedTimestamp =
      "LastDailyDiamondsGrantedTimestamp";
  static constexpr const char* titleKeyClientVersion = "ClientVersion";
  static constexpr const char* titleKeyAcceptedTermsOfServiceVersion = "AcceptedTermsOfServiceVersion";
  // Keys of the backend's title data.
  static constexpr const char* titleKeyFTUEFirstPetStorePetIDs = "ftueFirstPetStorePetIDs";
  static constexpr const char* titleKeyHardLevelIds = "hardLevelIds";
  static constexpr const char* titleKeyLinks = "links";
  static constexpr const char* titleKeyConvertCoinsGemsTable = "convertCoinsGemsTable";
  static constexpr const char* titleKeyPromotions = "specialOffers_clientVersion1006002";
  static constexpr const char* titleKeyIslandToasterTalkingHeads = "islandToasterTalkingHeads";
  static constexpr const char* titleKeyAdConfig = "adConfig";
  static constexpr const char* titleKeyUpdate = "update";
  static constexpr const char* titleKeyForceUpdateToVersion = "forceUpdateToVersion";
  static constexpr const char* titleKeyExperimentUnlockList = "experimentUnlockList";
  static constexpr const char* titleKeyRateUsConfig = "rateUsConfig";
  static constexpr const char* titleKeyPetBonusItems = "petLevelStartItems";
  static constexpr const char* titleKeyRarityCosts = "pricesByRarity";
  static constexpr const char* titleKeyIslandUpgradeRarities = "islandUpgradeRarities";
  static constexpr const char* PLAYFAB_TITLE_KEY_GAME_CONFIG = "gameConfig";

  static constexpr int amountOfPromotions = 3;
  static constexpr int firstIslandId = 8;

  /// Also called with an empty id, when the record is cleared.
  static EventList<const std::string&>& OnPlayfabIdSet();

  /// DeviceId is the credential for the login. Both ids are also in the settings, in case the save file is
  /// lost.
  const std::string& DeviceId() const { return deviceId; }
  void SetDeviceId(std::string id);
  const std::string& PlayFabUserId() const { return playFabUserId; }
  void SetPlayFabUserId(std::string id);

  // Balances. Change them only through UserService, which also tells the backend.
  Vexo::Fresh<int> Coins{0}, Gems{0}, XP{0};

  // Progress.
  int CurrentLevel = 0;     // index of the next main level to play
  int CurrentIsland = 0;    // index of the island in view
  int CurrentIslandId = 0;  // its id
  int LostLevels = 0;
  int CollectionEventLevelIndex = 0;
  int WhatsNewVersionDisplayed = 0;
  std::string LatestUnlockedPet;  // item id
  std::vector<FTUE::DataCortexFTUEEvent> FiredDataCortexFTUEEvents;
  std::vector<std::string> FinishedEventTriggers;
  std::vector<FlexiblePromotionData> StartedFlexiblePromotions;
  std::vector<PromotionDetail> PurchasedPromotions;

  // Timers and day counters.
  Vexo::DateTime TargetUnlimitedLivesDateTime = Vexo::minDateTime;
  Vexo::DateTime LastDailyDiamondsGrantedTimestamp = Vexo::minDateTime;
  DooberingData dooberingData;
  int TodaysXP = 0, TodaysCoins = 0, TodaysPowerUps = 0;  // from tapping and feeding pets
  PetExhaustionData exhaustedPets;
  PetId currentPetIfExhausted = PetId::None;
  AdUserDataVO adUserData;
  bool hasRated = false;

  // The session, the device, the Facebook token, and what has been loaded.
  std::string SessionId;
  Vexo::DateTime SessionStart = Vexo::minDateTime;
  std::string DeviceOs, DeviceOsVersion, DeviceModel;
  SerializableFacebookAccessToken FacebookToken;  // an empty tokenString means that there is none
  std::int64_t SavedAtDisk = 0;                   // savedAt of the file that was read when the game started
  bool UserDataCacheValid = false;                // that file was read without an error
  bool isCompletelyLoaded = false;                // the backend's inventory has been loaded

  // From title data. The save file doesn't contain these fields.
  RarityPricesVO RarityPrices;
  IslandUpgradeRarityVO IslandUpgradeRarities;
  Metagame::IslandToasterTalkingHeads IslandToasterTalkingHeads;
  std::vector<std::string> ftuePetStorePetIds;

 protected:
  /// Resets most fields, but not the device id, the coins and the gems.
  void Clear();
  SaveData ToSaveData(std::int64_t savedAt, const Vexo::FTUE::FTUEStepSaveData& tutorials) const;
  OnlineData ToOnlineData(std::int64_t savedAt, const Vexo::FTUE::FTUEStepSaveData& tutorials) const;
  /// Copies the save file's data into this record, except the feeding times, day counters and tutorials.
  void LoadSaveData(const SaveData& data);
  /// Copies the backend's copy into this record, except CurrentLevel, the feeding times, day counters and
  /// tutorials.
  void LoadOnlineData(const OnlineData& data);

 private:
  std::string deviceId, playFabUserId;
};

/// The fields that SaveData and OnlineData share. If an optional field is empty, UserData keeps its own
/// value.
struct SharedUserData {
  std::int64_t savedAt = 0;
  int currentLevel = 0, lostLevels = 0, collectionEventLevelIndex = 0, whatsNewVersionDisplayed = 0;
  int todaysXP = 0, todaysCoins = 0, todaysPowerUps = 0;
  std::int64_t lastDoobering = 0, nextDoobering = 0;
  std::string targetUnlimitedLivesDateTime, latestUnlockedPet;
  PetExhaustionData petExhaustionData;
  Vexo::FTUE::FTUEStepSaveData ftueStepSaveData;
  std::optional<std::vector<FlexiblePromotionData>> startedFlexiblePromotions;
  std::optional<std::vector<PromotionDetail>> purchasedPromotions;
  std::optional<std::vector<FTUE::DataCortexFTUEEvent>> firedDataCortexFTUEEvents;
  std::optional<std::vector<std::string>> finishedEventTriggers;
  std::optional<AdUserDataVO> adUserData;
};

/// The content of USER_DATA_FILE.
struct UserData::SaveData : SharedUserData, LocalUserData {
  static void Describe(Engine::Description<SaveData>& d);
  std::optional<SerializableFacebookAccessToken> facebookToken;  // always empty: anyone can read this file
  int currentIsland = 0;                                         // the island's id
  std::string deviceId, PlayfabId, sessionStart;
  // Part of the format, but never filled.
  std::vector<PetItem> petStoreItems = std::vector<PetItem>(3);
  std::string lastPetStoreUpdate = Vexo::ToIso8601(Vexo::minDateTime);
};

/// The copy of the record that the backend stores under titleKeyUserData.
struct UserData::OnlineData : SharedUserData {
  static void Describe(Engine::Description<OnlineData>& d);
  /// Returns `winner` with what the player has reached, bought, rated or read according to `other`: none of
  /// this is ever undone.
  static OnlineData Merge(OnlineData winner, const OnlineData& other);
  bool hasRatedUs = false;
  // Part of the format, but never filled.
  std::optional<PromotionDetail> currentPetPromotionItem;
  std::string lastPetShopUpdate;
};

}  // namespace QIV::Backend
