// The player's record and the functions that change it. Each block below names its source file.
#pragma once
#include <array>
#include <functional>
#include <variant>

#include "engine/system/files.h"
#include "game/core/loading/i_loading_screen.h"
#include "game/core/singleton.h"
#include "game/player/cache_file.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/i_live_events.h"
#include "game/player/i_tutorial_progress.h"
#include "game/player/records/item_vo.h"
#include "game/player/records/user_data.h"

namespace Platform {
struct SocialToken;
}
namespace QIV::Metagame {
class IslandData;
}

namespace QIV::Backend {

/// All callbacks that these functions take may be empty.
class UserService : public Vexo::Singleton<UserService>, public UserData {
 public:
  using ItemVO = QIV::ItemVO;
  using AdId = QIV::AdId;
  using CombinedInfo = PlayFab::GetPlayerCombinedInfoResultPayload;
  using Action = std::function<void()>;
  using ErrorCallback = std::function<void(const std::string& error)>;
  using BalanceCallback = std::function<void(bool status, int balance)>;
  using ConsumedCallback = std::function<void(const std::string& itemInstanceId, int remainingUses)>;
  using PurchaseCallback = std::function<void(const PlayFab::PurchaseItemResult&)>;
  using ItemsCallback = std::function<void(const std::vector<PlayFab::ItemInstance>&)>;

  UserService();

  /// Called when progress was loaded from the save file or the backend: level and upgrades may have changed.
  EventList<> OnProgressLoaded;
  /// Called after the inventory and the balances were loaded from the backend.
  EventList<> OnInventoryLoaded;
  EventList<> OnPetsUpdated;
  EventList<> OnPromotionsUpdate;
  EventList<const std::vector<PetItem>&> OnPetStoreItemsUpdated;
  /// Called with the new CurrentLevel.
  EventList<int> OnJustReachedLevel;

  // ---- Start, login and progress: user_service.cpp

  /// Reads the player's files. Call it after InventoryService::Initialize. Only the first call counts.
  void Initialize();
  bool IsUserServiceInitialized() const { return isUserServiceInitDone; }
  /// True from ForgetOldAccount until the new account's record is saved.
  bool IsChangingAccount() const { return accountChange.has_value(); }
  void RegisterOnApplicationEvents();
  /// Assigns the pets to their islands, now and after each change of the inventory. Call it after the islands
  /// are loaded.
  void InitializeGame();
  /// Fills in device id, session, system and model where they are empty.
  void InitialiseDeviceRelatedData();
  void OnPlayFabLogin(const PlayFab::LoginResult& result);
  void UpdatePlayFabPushToken();
  void RegisterPlayFabPush(const std::string& token);
  /// Resets the player's record, including the device id. The next import takes the backend's copy, and
  /// nothing is uploaded before that.
  void Clear();
  /// Called after a login to another account: deletes the old account's data from this device. All queued
  /// actions of the old account must have been sent. The files change all together, when the new account's
  /// record is saved. So if the game is killed, the files of the two accounts never mix. If `newDeviceId` is
  /// empty, creates a new id.
  void ForgetOldAccount(std::string newDeviceId = {});
  /// Resets the player's record, inventory, tutorials and island upgrades.
  void OnResetPlayerProgress();

  /// Sets the object that holds the tutorial progress, and copies the progress loaded so far into it. The
  /// objects passed here and to SetLiveEvents must derive from Engine::Tracked.
  void SetTutorialProgress(Engine::Ref<ITutorialProgress> progress);
  ITutorialProgress& TutorialProgress();
  void SetLiveEvents(Engine::Ref<ILiveEvents> events) { liveEvents = events; }
  /// Null until SetLiveEvents has been called.
  ILiveEvents* LiveEvents() const { return liveEvents.Get(); }

  /// Goes to the next level, or to `level` without calling OnJustReachedLevel. Call SaveUserData afterwards.
  int ToNextLevel(std::optional<int> level = {});
  /// The value of CurrentLevel before the last call of ToNextLevel.
  int LastFinishedLevel = 0;
  bool IsHardLevel(int levelId) const;
  bool ReachedEndOfLevelContent() const;
  bool IsExpert() const;
  PetId FirstPetToPurchase() const;
  void StartedPetShopReroll();
  void FinishedPetShopReroll() { CurrentlyProcessingReroll = false; }
  void UpdateEnergySaverMode();

  // ---- Save and load: user_service_save.cpp

  struct SaveOptions {
    bool onlySaveOffline = false;  // no copy goes to the backend
    bool deferred = false;         // at the end of the frame, as one save for all callers
  };
  /// Saves immediately, and queues a copy for the backend.
  void SaveUserData() { SaveUserData(SaveOptions{}); }
  void SaveUserData(SaveOptions options);
  void ReadUserDataFromFile();
  /// Sets TodaysXP, TodaysCoins and TodaysPowerUps to 0 if a new day (UTC) has begun. Call this function
  /// before you use these numbers.
  void RefreshDayCounters();
  /// Downloads the tuned numbers of shots for the levels, unless a download is already queued or running. If
  /// the download fails, the stored numbers stay.
  void FetchTuning();

  // ---- The backend's copy and its conflict rules: user_service_import.cpp

  /// If `forcePlayfabDataCopy` is true, the backend's copy replaces the record even if it is older. If
  /// `processUserData` is false, that copy is ignored. Doesn't save the record, and leaves the inventory to
  /// BackendService::ApplyInventory.
  void ImportPlayFabUserData(const CombinedInfo& info, bool forcePlayfabDataCopy, bool processUserData);
  /// Whether another device has saved its progress since this one has last received or sent a copy.
  bool WasSavedElsewhere(const CombinedInfo& info) const;
  /// Loads inventory, balances and messages from `info`.
  void OnInventoryResult(const CombinedInfo& info);
  /// The `info` that was last passed to OnInventoryResult.
  std::optional<CombinedInfo> RawInventoryResult;

  // ---- Currencies and items: user_service_currencies.cpp
  // Balances change immediately. Purchases only take effect after the backend has answered.

  bool HasEnoughCurrency(ItemType currency, std::uint32_t amount) const;
  void SetCurrenciesToInventoryValues();
  /// Changes the local balance and, if `amount` is positive, also the one on the backend.
  void AddCoins(int amount);
  /// Like AddCoins, but the backend's new balance arrives only with the next pull.
  void AddXP(int amount);
  void ConsumeCoins(int amount, BalanceCallback onDone = {}, ErrorCallback onFail = {});
  void ConsumeGems(int amount, BalanceCallback onDone = {}, ErrorCallback onFail = {});
  void ConsumeXP(int amount, BalanceCallback onDone = {}, ErrorCallback onFail = {});
  /// Throws for Currency::None.
  void ConsumeGemsOrCoins(int amount, Currency currency, BalanceCallback onDone = {},
                          ErrorCallback onFail = {});
  /// Changes only the backend's balance.
  void ConsumeCurrency(int amount, std::string_view currencyCode, BalanceCallback onDone,
                       ErrorCallback onFail);
  /// Uses up an item of the inventory. Does nothing, and returns false, for null or an amount below 1.
  bool ConsumeItem(ItemVO* item, ConsumedCallback onDone = {}, int amount = 1, Action onError = {});
  /// Consumes one use of each item. Writes the files only once, as writing costs part of a frame.
  void ConsumeItems(const std::vector<ItemVO*>& items);
  /// While a store purchase is pending, both PurchaseItem functions refuse prices in gems: they show a notice
  /// and call neither callback.
  void PurchaseItem(const ItemVO& item, PurchaseCallback onDone, ErrorCallback onError);
  /// With `buyAsBundle`, buys the bundle of the item. Some items are only sold as a bundle.
  void PurchaseItem(int price, std::variant<ItemType, PetId> item, ItemType currency, PurchaseCallback onDone,
                    ErrorCallback onError, bool buyAsBundle = false);
  void PurchasePet(const ItemVO& pet, ItemsCallback onDone, ErrorCallback onError);
  /// Adds to the local balances what the backend has granted with this catalog item.
  void ProcessItemPurchaseVirtualCurrencies(const ItemVO* item);
  void GrantItem(const Reward& reward, ItemsCallback onDone = {}, ErrorCallback onError = {});
  /// The price in gems or, if there is none, in coins. A pet's price depends on its rarity. Throws if the
  /// item has no price.
  ItemPriceCurrency GetItemPriceAndCurrency(const ItemVO& item) const;

  // ---- Unlimited lives, boosts, daily gems and promotions: user_service_offers.cpp

  /// All zero when the catalog lacks the boost or its bundle.
  struct PreGameBoost {
    Currency currency = Currency::None;
    std::uint32_t price = 0;
    ItemType contentType = ItemType::Undefined;
    int amountToPurchase = 0;
    std::string playfabId, displayName;  // the bundle's id, even in displayName
    int grantedInGamePlus = 0;
  };
  static constexpr int amountOfPreGameBoosts = 3;
  using PreGameBoostList = std::array<PreGameBoost, amountOfPreGameBoosts>;

  bool HasUnlimitedLivesAvailable() const;
  /// Negative when the unlimited lives have ended.
  std::chrono::milliseconds TimeLeftForUnlimitedLives() const;
  /// Returns false if `end` is in the past or before the current end. Call SaveUserData afterwards.
  bool TryUpdateUnlimitedLivesTargetDate(Vexo::DateTime end);
  void SetCheatUnlimitedLivesTime(Vexo::DateTime purchaseTime, int durationInSeconds);
  const PreGameBoostList& PreGameBoosts() const { return preGameBoosts; }
  /// Runs whenever the catalog changes.
  void UpdatePreGameBoosters();
  /// True until today's free gems (UTC) are granted. `timeLeft` is the time until the next gems, or 0 if they
  /// are allowed now.
  bool IsDailyFreeDiamondsAllowed(std::chrono::milliseconds& timeLeft) const;

  bool HasAvailablePromotion() const { return !CurrentAvailablePromotions().empty(); }
  const std::vector<PromotionBundleData>& CurrentAvailablePromotions() const {
    return PromotionData.currentRunningPromotions;
  }
  /// A flexible promotion has no fixed dates. HasRunningPromotion and IsRunningPromotion start it if the
  /// player has reached its level and can use what it sells.
  bool HasRunningPromotion();
  bool IsRunningPromotion(const PromotionBundleData& promotion);
  bool CheckIfStartTimeIsRequired(Promotion kind) const;
  /// Stores the promotion's start and saves the record. Returns false if a promotion of the same kind has
  /// already started.
  bool TryAddFlexiblePromotion(FlexiblePromotionData promotion);
  /// In seconds; -1 when it is over or has not started.
  int GetFlexiblePromotionTimeRemaining(Promotion kind, int lengthInSeconds) const;

  // ---- Pets on islands and in levels: user_service_pets.cpp

  bool InventoryContainsPet(PetId pet) const;
  /// Where the pet lives; -1 if it isn't owned or has no island.
  int GetIslandIndexForPet(PetId pet) const;
  /// Where a new pet would live; -1 when no island has room.
  int GetIslandIndexForPet() const;
  bool HasFreeSpaceForNewPets() const { return GetIslandIndexForPet() != -1; }
  bool HasIslandFreeSpawnPoints(int islandIndex) const;
  /// How many places for pets are left once everything is built. Negative if the player has too many pets.
  int FreeSpawnPointsWhenAllIsBuilt() const;
  /// The highest unlocked island, or null.
  Metagame::IslandData* GetActiveIsland() const;
  /// The island before the highest unlocked one, or null.
  Metagame::IslandData* GetIslandBeforeCurrent() const;
  /// The island before the one in view, or null.
  Metagame::IslandData* GetPreviousIslandData() const;
  void ResetPetAndIslandAssociationData();
  /// Puts each pet on its island, and finds an island for pets without one.
  void CheckItemsBeforeAddingToInventory(std::vector<ItemVO>& items, bool upload);
  void CheckItemBeforeAddingToInventory(ItemVO& item, bool upload);
  void AssignPetToIslandOnline(ItemVO& item, int islandIndex, bool upload);
  void AssignPetToIslandLocal(const ItemVO& item);
  /// If the exhausted pets have rested long enough, lets all of them bring rewards again.
  void CheckPetRefresh();
  /// Returns one of the rarest pets that aren't exhausted. If all pets are exhausted, returns the pet that
  /// was bought last.
  PetId GetNextRestedPet();
  FTUE::TalkingHeadCharacter GetIslandToasterTalkingHeadCharacter(int islandId,
                                                                  std::string_view upgradeId) const {
    return IslandToasterTalkingHeads.GetCharacter(islandId, upgradeId);
  }

  // ---- Ad views and notifications: user_service_ads.cpp

  static constexpr const char* LatestPurchasedPetPrefsKey = "LatestPurchasedPet";

  /// How many times the player has watched this ad since the last daily reset.
  int GetAdViews(AdId id);
  bool IsAllowedToWatchAd(AdId id, int limitPerDay) { return GetAdViews(id) < limitPerDay; }
  /// Seconds until the player may watch this ad again; -1 if that is allowed now.
  int GetAdCooldown(AdId id, int limitPerDay);
  AdUserDataEntryVO& GetAdUserDataEntry(AdId id);
  void AdWatchFinished(AdId id);
  /// Schedules reminders for 3, 7 and 14 days from now.
  void ScheduleReturnNotifications();

  // ---- The Facebook account: user_service_facebook.cpp

  /// Calls `onDone` if the Facebook account is already linked to the backend account. Otherwise, links the
  /// two and calls `afterLinking`. If linking fails, shows an error only if `spinner` is set, as the player
  /// is waiting then.
  void LoginToFacebook(Action onDone = {}, Action afterLinking = {}, Vexo::SpinnerToken spinner = {});
  void LogoutFromFacebook(Action onDone = {});
  void ClearFacebookToken();
  /// Stores the token in the player's record.
  void UpdateFacebookToken(const Platform::SocialToken& token);
  /// Gives the Facebook client a token from the player's record.
  void UpdateFacebookToken(const SerializableFacebookAccessToken& token);

 private:
  static constexpr int profilePictureSize = 100;  // pixels
  /// Used if the player owns no pet.
  static constexpr PetId fallbackPet{3};

  static Vexo::DateTime LocalTime();
  void OnQuitApplication() { SaveUserData(); }
  void OnPauseApplication(bool pause);
  void OnSoftNotificationOptIn(SoftNotificationOptIn answer);
  void ForgetRecord();
  void ForgetProgressInServices();

  void ListenToOtherServices();
  bool WriteUserData(bool onlySaveOffline);
  bool WriteFiles(std::int64_t savedAt, const Vexo::FTUE::FTUEStepSaveData& tutorials);
  void CommitAccountChange();
  void QueueUpload(std::int64_t savedAt, const Vexo::FTUE::FTUEStepSaveData& tutorials);
  void LateUpdateSaving();
  void ReadSaveData(std::string_view json);
  void LoadProgressOfQueuedSave();
  void ForgetDamagedSaveData();
  void LoadFeeding(const SharedUserData& data);
  void LoadFeedingTimes(const SharedUserData& data);
  void LoadDayCounters(const SharedUserData& data);
  void LimitNextFeeding();
  void ReadFacebookToken();
  void WriteFacebookToken();

  void ImportOrLinkDeviceId(const CombinedInfo& info);
  void ImportTitleData(const CombinedInfo& info);
  void ImportIslandUpgrades(const CombinedInfo& info, bool compareScores);
  void ImportOnlineData(const std::string& json, bool forcePlayfabDataCopy);
  bool IsAtLeastAsNewAsRecord(std::int64_t savedAt) const;
  bool MayHaveChangedSinceSave() const;
  void InitializeAds();

  void AssignPetsToIslands(bool upload);
  PetId ChoosePetForLevel() const;
  std::vector<PetId> RarestRestedPets() const;
  void RefreshAdViews();
  void LinkAfterLogin(const Platform::SocialToken& token, const Action& afterLinking,
                      const Vexo::SpinnerToken& spinner);
  std::uint32_t PetPrice(std::string_view petItemId) const;
  void AddXPOfPet(PetId pet);
  void OnInventoryCacheToDisk();
  void OnInventoryUpdated(InventoryService::Update update);
  Vexo::Fresh<int>* Balance(ItemType currency);
  void AddToLocalBalance(ItemType currency, std::int64_t amount);
  void SetToBackendBalance(ItemType currency, bool wasAccepted, int balance);
  void ConsumeBalance(ItemType currency, int amount, BalanceCallback onDone, ErrorCallback onFail);

  bool isUserServiceInitDone = false;
  Engine::Ref<ITutorialProgress> tutorialProgress;
  StoredTutorialProgress storedTutorialProgress;
  Engine::Ref<ILiveEvents> liveEvents;
  PreGameBoostList preGameBoosts;

  CacheFile userDataFile, unlocksFile, rarityPricesFile;
  std::optional<Engine::Files::Transaction> accountChange;  // open during a change of account
  SerializableFacebookAccessToken facebookTokenOnDisk;
  std::optional<SaveOptions> deferredSave;
  /// False until this account's progress is loaded. Until then, the backend's copy replaces this record, and
  /// saves upload nothing.
  bool holdsAccountProgress = false;
  /// If true, the backend's island upgrades can't be read, and the game doesn't overwrite them. So they can
  /// still be repaired.
  bool backendIslandsUnreadable = false;
  std::string recordOnBackend;              // the copy that this device has last received or sent
  std::optional<std::int64_t> lastSavedAt;  // empty before the first save after the start of the game
  std::chrono::sys_days dayOfCounters{};
};

}  // namespace QIV::Backend
