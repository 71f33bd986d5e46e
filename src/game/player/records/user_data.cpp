/*
 * Converts the player's record to and from its two stored forms, the save file and the backend's
 * copy. What both forms share passes through one pair of copy helpers; the save file adds the
 * `LocalUserData` part, the ids and the island. `Merge` combines two backend copies without
 * touching the record. Both ids have setters that also write to the settings, and the PlayFab id
 * is announced to listeners, so loading and clearing go through these setters instead of assigning
 * the members.
 */
#include "game/player/records/user_data.h"

#include <algorithm>

#include "engine/base/state.h"
#include "engine/system/settings.h"

namespace QIV::Backend {

namespace {

// Gives the list a type of its own, because `State::Get` finds an object by its type.
struct PlayfabIdListeners {
  EventList<const std::string&> list;
};

/// Stores the id in the settings, too, in case the save file is lost. Saves immediately, as a player who
/// loses the device id can lose the account.
void StoreInSettings(const char* key, const std::string& id) {
  // `LoadSaveData` passes ids that are usually in the settings already; this avoids a needless
  // save.
  if (Engine::Settings::Text(key) == id) return;
  Engine::Settings::SetText(key, id);
  Engine::Settings::Save();
}

// First step of both `ToSaveData` and `ToOnlineData`. It leaves `savedAt` and the tutorial steps
// to them.
void CopyToSharedData(const UserData& user, SharedUserData& data) {
  data.currentLevel = user.CurrentLevel;
  data.lostLevels = user.LostLevels;
  data.collectionEventLevelIndex = user.CollectionEventLevelIndex;
  data.whatsNewVersionDisplayed = user.WhatsNewVersionDisplayed;
  data.todaysXP = user.TodaysXP;
  data.todaysCoins = user.TodaysCoins;
  data.todaysPowerUps = user.TodaysPowerUps;
  data.lastDoobering = user.dooberingData.lastGranted;
  data.nextDoobering = user.dooberingData.nextGrant;
  data.targetUnlimitedLivesDateTime = Vexo::ToIso8601(user.TargetUnlimitedLivesDateTime);
  data.latestUnlockedPet = user.LatestUnlockedPet;
  data.petExhaustionData = user.exhaustedPets;
  // Assigning a vector fills the optional even if the vector is empty. A stored empty list
  // therefore replaces the player's list on loading, while a missing one leaves it alone.
  data.startedFlexiblePromotions = user.StartedFlexiblePromotions;
  data.purchasedPromotions = user.PurchasedPromotions;
  data.firedDataCortexFTUEEvents = user.FiredDataCortexFTUEEvents;
  data.finishedEventTriggers = user.FinishedEventTriggers;
  data.adUserData = user.adUserData;
}

/// Where an optional field is empty, the player keeps the old value.
void CopyFromSharedData(UserData& user, const SharedUserData& data) {
  // Not the full reverse of `CopyToSharedData`: the level, the feeding times and the day counters
  // are left out. `LoadSaveData` sets the level itself.
  user.LostLevels = data.lostLevels;
  user.CollectionEventLevelIndex = data.collectionEventLevelIndex;
  user.WhatsNewVersionDisplayed = data.whatsNewVersionDisplayed;
  user.TargetUnlimitedLivesDateTime = Vexo::ParseDateTime(data.targetUnlimitedLivesDateTime);
  user.LatestUnlockedPet = data.latestUnlockedPet;
  user.exhaustedPets = data.petExhaustionData;
  if (data.startedFlexiblePromotions) user.StartedFlexiblePromotions = *data.startedFlexiblePromotions;
  if (data.purchasedPromotions) user.PurchasedPromotions = *data.purchasedPromotions;
  if (data.firedDataCortexFTUEEvents) user.FiredDataCortexFTUEEvents = *data.firedDataCortexFTUEEvents;
  if (data.finishedEventTriggers) user.FinishedEventTriggers = *data.finishedEventTriggers;
  if (data.adUserData) user.adUserData = *data.adUserData;
}

}  // namespace

void PetExhaustionData::Describe(Engine::Description<PetExhaustionData>& d) {
  using T = PetExhaustionData;
  d.Fields<&T::nextRefresh, &T::pets, &T::noticeShown>();
}

EventList<const std::string&>& UserData::OnPlayfabIdSet() {
  return Engine::State::Get<PlayfabIdListeners>().list;
}

void UserData::SetDeviceId(std::string id) {
  deviceId = std::move(id);
  StoreInSettings(SETTINGS_DEVICE_ID_KEY, deviceId);
}

void UserData::SetPlayFabUserId(std::string id) {
  // The member changes first, so a listener that asks for `PlayFabUserId()` gets the new id.
  // Listeners are called even if the id is the same as before, since only the settings skip an
  // unchanged value.
  playFabUserId = std::move(id);
  StoreInSettings(SETTINGS_PLAYFAB_ID_KEY, playFabUserId);
  OnPlayfabIdSet().CallListeners(playFabUserId);
}

void UserData::Clear() {
  XP.Set(0);
  SessionId = DeviceOs = DeviceOsVersion = DeviceModel = "";
  SessionStart = TargetUnlimitedLivesDateTime = LastDailyDiamondsGrantedTimestamp = Vexo::minDateTime;
  // Uses the setter so that the id in the settings is emptied too and the listeners learn of it.
  SetPlayFabUserId("");
  PlayFabFacebookId = FacebookName = LastLogin = "";
  FacebookToken.Clear();

  CurrentLevel = CurrentIsland = LostLevels = 0;
  // The index starts at 0, but the id of the first island is 8.
  CurrentIslandId = firstIslandId;
  TodaysCoins = TodaysPowerUps = TodaysXP = 0;
  CurrentlyProcessingReroll = false;
  FinishedEventTriggers.clear();
  FiredDataCortexFTUEEvents.clear();
  StartedFlexiblePromotions.clear();
  PurchasedPromotions.clear();
  adUserData = {};

  static_cast<DeviceSettings&>(*this) = {};  // resets the fields of this base class

  LastSeedUpdate = LastTuningUpdate = 0;
  TunedHoppers.clear();
  TuningVersion = noTuningVersion;
  ftuePetStorePetIds.clear();
  HardLevelIds = {};
  PromotionData = {};
  PetBonusItems = {};
  RarityPrices = {};
  IslandUpgradeRarities = {};
}

UserData::SaveData UserData::ToSaveData(std::int64_t savedAt,
                                        const Vexo::FTUE::FTUEStepSaveData& tutorials) const {
  SaveData data;
  CopyToSharedData(*this, data);
  data.savedAt = savedAt;
  data.ftueStepSaveData = tutorials;
  data.sessionStart = Vexo::ToIso8601(SessionStart);
  data.deviceId = deviceId;
  data.PlayfabId = playFabUserId;
  // Despite its name, `currentIsland` holds the id, not the index. Loading thus leaves the index
  // `CurrentIsland` as it was.
  data.currentIsland = CurrentIslandId;
  // The cast limits the assignment to the `LocalUserData` part. A field added there is copied
  // without a change here or in `LoadSaveData`.
  static_cast<LocalUserData&>(data) = *this;  // copies the fields of this base class
  return data;
}

UserData::OnlineData UserData::ToOnlineData(std::int64_t savedAt,
                                            const Vexo::FTUE::FTUEStepSaveData& tutorials) const {
  OnlineData data;
  CopyToSharedData(*this, data);
  data.savedAt = savedAt;
  data.ftueStepSaveData = tutorials;
  data.hasRatedUs = hasRated;
  return data;
}

void UserData::LoadSaveData(const SaveData& data) {
  CopyFromSharedData(*this, data);
  SavedAtDisk = data.savedAt;
  CurrentLevel = data.currentLevel;
  // A file without a device id must not wipe the one that the record already has, as the login
  // depends on it.
  if (!data.deviceId.empty()) SetDeviceId(data.deviceId);
  SetPlayFabUserId(data.PlayfabId);
  CurrentIslandId = data.currentIsland;
  static_cast<LocalUserData&>(*this) = data;  // copies the fields of this base class
  // Has to come after the copy above, which can bring in `unintialized`. Once loading is done, the
  // record no longer has that value.
  if (softNotificationOptIn == SoftNotificationOptIn::unintialized)
    softNotificationOptIn = SoftNotificationOptIn::notYetAsked;
}

void UserData::LoadOnlineData(const OnlineData& data) {
  CopyFromSharedData(*this, data);
  // Can also turn true into false; only `Merge` keeps an earlier rating.
  hasRated = data.hasRatedUs;
}

// Starts from `winner` and changes just five fields. With levels 12 in `winner` and 15 in `other`,
// the result has 15, but `lostLevels` is still the winner's, even if the other count is higher.
UserData::OnlineData UserData::OnlineData::Merge(OnlineData winner, const OnlineData& other) {
  winner.currentLevel = std::max(winner.currentLevel, other.currentLevel);
  winner.whatsNewVersionDisplayed = std::max(winner.whatsNewVersionDisplayed, other.whatsNewVersionDisplayed);
  winner.hasRatedUs |= other.hasRatedUs;
  // Compares points in time, not texts, and then takes over the later text unchanged.
  if (Vexo::ParseDateTime(other.targetUnlimitedLivesDateTime) >
      Vexo::ParseDateTime(winner.targetUnlimitedLivesDateTime))
    winner.targetUnlimitedLivesDateTime = other.targetUnlimitedLivesDateTime;
  // Players buy online, and so with an up-to-date list. The longer list thus contains the shorter one.
  const auto purchases = [](const OnlineData& data) {
    return data.purchasedPromotions ? data.purchasedPromotions->size() : 0;
  };
  // Takes the longer list as a whole and doesn't join the two: with 2 purchases in `winner` and 3
  // in `other`, the result is the other's 3. On a tie the winner's list stays. A missing list
  // counts as 0.
  if (purchases(other) > purchases(winner)) winner.purchasedPromotions = other.purchasedPromotions;
  return winner;
}

/// `Fields` uses the members' names as keys, and `Key` gives a member another key. They alternate only to
/// keep the order in which the file has always listed its keys. A new member may stand anywhere.
void UserData::SaveData::Describe(Engine::Description<SaveData>& d) {
  using T = SaveData;
  // Renaming a member listed under `Fields` changes its key, so existing files would no longer
  // match; one listed with `Key` can be renamed freely. `PlayfabId` stands under `Fields`, so its
  // key begins with a capital letter, unlike the others.
  d.Fields<&T::facebookToken, &T::targetUnlimitedLivesDateTime, &T::currentLevel, &T::currentIsland>()
      .Key<&T::CurrentlyProcessingReroll>("currentlyProcessingReroll")
      .Fields<&T::lostLevels>()
      .Key<&T::LastSeedUpdate>("lastSeedUpdate")
      .Fields<&T::deviceId>()
      .Key<&T::LastTuningUpdate>("lastTuningUpdate")
      .Key<&T::TuningVersion>("tuningVersion")
      .Fields<&T::sessionStart>()
      .Key<&T::EnergySaverModeEnabled>("energySaverModeEnabled")
      .Fields<&T::todaysXP, &T::todaysCoins, &T::todaysPowerUps, &T::lastDoobering, &T::nextDoobering>()
      .Key<&T::TunedHoppers>("tunedHoppers")
      .Key<&T::UpdateData>("updateData")
      .Key<&T::FacebookName>("facebookName")
      .Key<&T::PlayFabFacebookId>("playFabFacebookId")
      .Key<&T::LastLogin>("lastLogin")
      .Fields<&T::petStoreItems, &T::lastPetStoreUpdate, &T::finishedEventTriggers, &T::ftueStepSaveData,
              &T::firedDataCortexFTUEEvents>()
      .Key<&T::PlaySFX>("playSFX")
      .Key<&T::PlayMusic>("playMusic")
      .Fields<&T::savedAt>()
      .Key<&T::NotificationStatusTracked>("notificationStatusTracked")
      .Key<&T::PromotionData>("promotionData")
      .Fields<&T::purchasedPromotions, &T::softNotificationOptIn>()
      .Key<&T::HardLevelIds>("hardLevelIds")
      .Key<&T::Links>("links")
      .Fields<&T::startedFlexiblePromotions, &T::adUserData, &T::PlayfabId, &T::petExhaustionData>()
      .Key<&T::PetBonusItems>("petBonusItems")
      .Fields<&T::latestUnlockedPet>()
      .Key<&T::ConvertCoinsGemsTable>("convertCoinsGemsTable")
      .Key<&T::LevelSeedsList>("levelSeedsList")
      .Fields<&T::whatsNewVersionDisplayed, &T::collectionEventLevelIndex>();
}

/// Lists the members that the backend stores. Their names are the keys.
void UserData::OnlineData::Describe(Engine::Description<OnlineData>& d) {
  using T = OnlineData;
  // A new field of `SharedUserData` needs an entry both here and in `SaveData::Describe`. Without
  // one it is filled, but not stored in that form.
  d.Fields<&T::savedAt, &T::currentLevel, &T::lostLevels, &T::todaysXP, &T::todaysCoins, &T::todaysPowerUps,
           &T::startedFlexiblePromotions, &T::purchasedPromotions, &T::currentPetPromotionItem,
           &T::targetUnlimitedLivesDateTime, &T::lastPetShopUpdate, &T::lastDoobering, &T::nextDoobering,
           &T::ftueStepSaveData, &T::firedDataCortexFTUEEvents, &T::finishedEventTriggers, &T::adUserData,
           &T::hasRatedUs, &T::petExhaustionData, &T::latestUnlockedPet, &T::whatsNewVersionDisplayed,
           &T::collectionEventLevelIndex>();
}

}  // namespace QIV::Backend
