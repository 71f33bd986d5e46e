// The collection event: a group of players collects items in special levels, and their total unlocks rewards.
#pragma once
#include <functional>
#include <map>

#include "engine/assets/asset.h"
#include "engine/scene/routine.h"
#include "game/events/collection/collection_event_records.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/records/message_vo.h"
#include "game/player/records/social_records.h"

namespace QIV::Backend {
class AllLevelData;
}
namespace com::kvib::qiv::data {
class CollectionEventThemeConfig;
}

namespace com::kvib::qiv::service {

/// The title data contains the dates of the events. The backend stores the player's group, and sends it to
/// the game in one of the player's messages. If there is no such message, the service joins a group. If the
/// group belongs to a past event, the service finishes that event. Each block below names its source file.
class CollectionEventService : public Vexo::Singleton<CollectionEventService> {
 public:
  using EventVO = vo::collectionevent::CollectionEventVO;
  using RewardVO = vo::collectionevent::CollectionEventConfigRewardVO;
  using ParticipantVO = vo::collectionevent::CollectionEventParticipantVO;
  using ThemeId = QIV::Metagame::CollectionEventThemeId;
  using ErrorCallback = std::function<void(const std::string&)>;

  static constexpr std::string_view PLAYFAB_TITLE_DATA_KEY = "collectionEvent_clientVersion1007006";
  static constexpr std::string_view FB_APP_REQUEST_TYPE = "collection_event";
  static constexpr std::string_view PLAYFAB_CURRENCY = "CI";
  static constexpr float SECONDS_BETWEEN_REGULAR_COLLECTION_EVENT_CHANGE_CHECKS = 1;
  static constexpr std::string_view PLAYER_PREFS_LAST_ID_KEY = "LastCollectionEventId";
  static constexpr std::string_view PLAYER_PREFS_WELCOME_UI_SHOWN_KEY = "CE_WelcomeUI_Has_Been_Shown";
  static constexpr std::string_view PLAYER_PREFS_FTUE_UI_SHOWN_KEY = "CE_FTUE_UI_Has_Been_Shown";
  /// How many items the group had when the event's main screen was last shown.
  static constexpr std::string_view PLAYER_PREFS_SHOWN_ITEMS_KEY = "CollectionEventItems";
  static constexpr std::string_view LEVEL_DATA_RESOURCE_FOLDER = "LevelData";
  static constexpr std::string_view LEVEL_DATA_FILE = "CollectionEventLevelData";
  static constexpr std::string_view LOCALIZATION_PREFIX = "CollectionEvent";

  CollectionEventService();
  ~CollectionEventService() override;

  EventList<> OnCollectionEventStarted, OnCollectionEventEnded;
  /// Called when an invitation arrives that the player can't accept yet.
  EventList<> OnLevelNotReached;
  /// Called with the rewards that the group had unlocked and the player had not claimed. There is at least
  /// one.
  EventList<const std::vector<QIV::Reward>&> OnFinishedCollectionEventAndGrantedRewards;

  // ---- Schedule, levels and tutorials: collection_event_service.cpp

  /// Only the first call counts.
  void Initialize();
  /// A text that can't be read is reported, and the old config stays.
  void DeserializeConfig(const std::string& json);

  /// Whether the event runs, and the player has joined a group and reached the required level.
  bool IsAllowedToPlay() const { return isRunning && IsAllowedToPlayWithoutEventRunningCheck(); }
  /// Like IsAllowedToPlay, but doesn't check whether the event runs.
  bool IsAllowedToPlayWithoutEventRunningCheck() const;
  bool IsCollectionEventRunning() const { return isRunning; }
  /// Checks only the event's dates.
  bool IsCollectionEventAvailable() const;
  bool IsFeatureEnabled() const { return config && config->activated; }
  /// Counted from 1.
  int AvailableFromLevel() const { return config ? config->availableFromLevel : 0; }
  bool IsMatchingLevelRequirement(int levelIndex) const;
  int ItemsPerLevel() const { return IsFeatureEnabled() ? config->itemsPerLevel : -1; }
  /// How many players a group can have, including this player.
  int MaxParticipants() const { return IsFeatureEnabled() ? config->maxFriendInvites + 1 : 0; }

  /// The id of the current event: the active one, else the next. Empty if there is none.
  std::string Id() const { return collectionEvent ? collectionEvent->id : ""; }
  /// None unless the event is running. `ignoreActivity` skips that check.
  ThemeId GetThemeId(bool ignoreActivity = false) const;
  /// The category of the theme's terms, such as "CollectionEventDonut".
  std::string LocalizationPrefix() const;
  bool TryGetActiveEventThemeConfig(Engine::Asset<data::CollectionEventThemeConfig>& theme) const;
  /// In seconds. 0 before the player's first event, -1 after an event.
  int EventTimeLeft() const { return eventTimeLeft; }
  std::string FormatedEventTimeLeft() const;

  /// An index into the current event's levels. A stored index beyond them counts as 0.
  int LevelIndex() const;
  void SetLevelIndex(int index);
  /// 0 when there is no level.
  int CurrentLevelId() const;
  /// Null when content lacks the event's levels.
  Engine::Asset<QIV::Backend::AllLevelData> LevelData();
  /// Called only for levels of the event. A win moves on to the next level. After the last level, the first
  /// one follows.
  void LevelEnded(bool won);

  /// Called by GameService after the tutorials are loaded.
  void GameInitializationFinished();
  /// If the running event is new to this device, resets its tutorials and introductions.
  void ResetCollectionEventOnEventIDChanged();
  void SetCollectionEventIntroductionShown();
  bool HasCollectionEventIntroductionShown() const;
  void SetCollectionEventFTUEUIShown();
  bool HasCollectionEventFTUEUIShown() const;

  // ---- The group and its invitations: collection_event_service_group.cpp

  /// The player's own item count; -1 while it is unknown.
  int CollectedItemAmount() const;
  /// The group including the player, most items first. Empty unless IsAllowedToPlay.
  std::vector<ParticipantVO> GetParticipants() const;
  int GetAmountOfTotalCollectedEventItems() const {
    return IsAllowedToPlay() ? TotalItems(participants) : -1;
  }
  /// Adds the items to the player's count immediately. The backend gets them through the action queue, even
  /// after a restart.
  void SubmitItems(int collectedItems);
  void InviteFriends(ErrorCallback onError);
  /// Forgets the player's group. Called when the player changes to another account.
  void Clear();

  // ---- Rewards: collection_event_service_rewards.cpp

  /// The rewards of the given event, or of the current one. Empty unless IsAllowedToPlay. They are copies:
  /// AlreadyClaimed is outdated after a claim or a pull.
  std::vector<RewardVO> GetRewards(const EventVO* event = nullptr) const;
  /// Whether the group still needs items for a reward. False unless IsAllowedToPlay.
  bool IsAnyRewardLocked() const;
  /// Whether the reward is unlocked but not claimed. Null stands for any reward.
  bool IsAbleToCollectReward(const RewardVO* reward = nullptr) const;
  /// The reward is in the inventory when `onDone` is called.
  void GrantReward(const RewardVO& reward, std::function<void()> onDone, ErrorCallback onError);
  /// The pet in the event's last reward, even if this player gets another reward instead.
  InventoryService::PetId GetEventPetId() const;

 private:
  using GroupVO = vo::message::CollectionEventMessagePayloadVO;
  /// A group of a past event, and how many items its members have collected. Copied before the event is
  /// finished, which sets the player's own number of items to 0.
  struct PastGroup {
    const std::string& EventId() const { return payload.id; }
    GroupVO payload;
    int totalItems = 0;
  };

  const EventVO* FindEvent(const std::function<bool(const EventVO&)>& fits) const;
  const EventVO* NextEvent(Vexo::DateTime now) const;
  void ChooseCurrentEvent();
  Engine::Routine UpdateEventStateRegularly();
  void UpdateEventState();
  void StartOrEndEventOnTime();
  void JoinGroupOfNewEvent();
  void EndEvent();
  void StartEvent();
  void OnPauseApplication(bool paused);
  void ScheduleNotifications() const;
  int SecondsUntil(const vo::collectionevent::CollectionEventNotificationConfigVO& notification) const;

  static int TotalItems(const std::vector<ParticipantVO>& group);
  /// The player's group. Null if there is none, or if the game doesn't know it yet.
  const GroupVO* PlayersGroup() const { return messagePayload ? &*messagePayload : nullptr; }
  bool HasJoined(const EventVO& event) const;
  bool HasJoinedCurrentEvent() const { return collectionEvent && HasJoined(*collectionEvent); }
  bool MayJoin() const;
  void TryToJoinCollectionEvent();
  void OnJoinedEvent();
  void OnMessagesUpdated();
  void InvetoryUpdated(InventoryService::Update update);
  void UpdateParticipants();
  void UpdateItemsOfGroup();
  void SortByCollectedEventItems();
  ParticipantVO* FindPlayer();
  void LoadAndCacheFacebookInformation() const;
  void OnAppRequestProcessed(const std::string& requestId, const vo::FbAppRequestVO& request);
  void AcceptWaitingInvitations();

  void AssignRewardsToCollectionEventReward(EventVO& event) const;
  void PrepareCurrentRewards();
  void MarkAsClaimed(int rewardIndex);
  void FinishCollectionEventAndGrantRewards();
  void OnEventFinished();
  void LeaveGroupOf(const std::string& eventId);
  void ReportGrantedRewards(const EventVO& event, const PastGroup& group);
  std::vector<RewardVO> RewardsForThisPlayer(EventVO event) const;
  std::vector<QIV::Reward> GrantedRewards(const EventVO& event, const PastGroup& group) const;

  bool initialized = false, tutorialsAreLoaded = false;
  std::optional<vo::collectionevent::CollectionEventConfigVO> config;
  std::optional<EventVO> collectionEvent;  // a copy, whose rewards are prepared for this player
  bool isRunning = false;
  int eventTimeLeft = 0;
  Engine::Asset<QIV::Backend::AllLevelData> levelData;
  Engine::RoutineHandle stateUpdateRoutine;

  std::optional<GroupVO> messagePayload;  // see PlayersGroup()
  std::vector<ParticipantVO> participants;
  std::vector<std::string> acceptedFacebookRequestsDuringThisSession;
  /// Invitations that the player couldn't accept yet. An invitation's link usually opens the game before the
  /// player has joined a group.
  std::map<std::string, vo::FbAppRequestVO> waitingInvitations;
  /// Clear() increases this number. If it changes while a request runs, the answer is ignored.
  int accountGeneration = 0;
  bool messagesAreKnown = false;       // if true and messagePayload is empty, the player has no group
  bool isJoining = false;              // set while the request to join a group runs
  std::string lastTriedEventId;        // UpdateEventState doesn't try to join this event again
  std::optional<PastGroup> pastGroup;  // set while the backend grants the rewards of a past event
};

}  // namespace com::kvib::qiv::service

namespace QIV {
using com::kvib::qiv::service::CollectionEventService;
}
