// Checks collection events: a level has its collectibles, a win brings its items, and each reward that the
// group reaches comes once, by a claim or at the end of the event.
#include "game/debug/journey/checks/collection_event.h"

#include <algorithm>

#include "engine/system/simulation.h"
#include "game/backend/queue/action_service.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/checks/earnings.h"
#include "game/debug/journey/rule.h"
#include "game/events/collection/collection_event_service.h"
#include "game/events/collection/collection_event_view_manager.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/metagame/level_flow/post_game_ui.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/user_service/user_service.h"
#include "game/services/messages/message_service.h"
#include "game/tutorial/ftue_service.h"
#include "game/tutorial/ui_flow_element_component.h"
#include "game/ui/ui_service.h"

namespace QIV::Debug {

namespace {
using GroupPayload = CollectionEventMessagePayloadVO;

/// What this check last saw of the robot's group of players.
struct GroupSeen {
  std::string eventId;
  std::vector<CollectionEventService::RewardVO> rewards;
  std::set<int> claimed;  // indices of the rewards that the player has claimed
  int totalItems = 0;     // of all players in the group
  int itemsWon = 0;       // by the robot
};

/// What this check last saw of the open level of the event.
struct EventLevelSeen {
  bool isPlaying = false;
  std::string eventOfUncountedWin;  // the event's id, from a win until the robot counts it
};

/// Returns the player's group, which the backend sends as a message. Returns null if there is none.
const GroupPayload* FindGroup() {
  const auto* message =
      MessageService::Instance().GetFirstMessage(MessageService::MessageType::CollectionEvent);
  return message ? message->Payload<GroupPayload>() : nullptr;
}

/// Whether the group has collected enough items for this reward, as far as the robot knows.
bool HasReached(const GroupSeen& group, const CollectionEventService::RewardVO& reward) {
  return reward.cost <= group.totalItems;
}

/// At the end of the event, the player gets all rewards that the group has reached, but that the player
/// hasn't claimed. Adds them to the Earnings. Other players may have collected more items than the robot
/// knows of. So the player may also get the other rewards, which are added as uncertain.
void AddUnclaimedRewards(Earnings& earnings, const GroupSeen& group) {
  for (int index = 0; index < std::ssize(group.rewards); ++index) {
    if (group.claimed.contains(index)) continue;
    const auto& reward = group.rewards[static_cast<std::size_t>(index)];
    earnings.Add(Earnings::ContentsOf(reward.itemId), /*isCertain=*/HasReached(group, reward));
  }
}

/// Called when the event of the robot's group is over.
void RecordRewardsOfFinishedGroup(Robot& robot, const GroupSeen& group) {
  robot.Note("has finished " + group.eventId + " at " + std::to_string(group.totalItems) + " items");
  AddUnclaimedRewards(robot.AccountMemory<Earnings>(), group);
  const bool hasReachedReward =
      std::ranges::any_of(group.rewards, [&](const auto& reward) { return HasReached(group, reward); });
  auto& record = robot.AccountMemory<CollectionEventRecord>();
  if (hasReachedReward || !group.claimed.empty()) ++record.rewardingGroups;
  record.rewardsOfGroup = 0;  // counts the rewards of the next group from now on
}

/// Adds a claimed reward to the Earnings. An index without a reward means that the event ended before the
/// robot saw its rewards.
void RecordClaimedReward(Robot& robot, const GroupSeen& group, int index) {
  if (index >= std::ssize(group.rewards)) return;
  const auto& reward = group.rewards[static_cast<std::size_t>(index)];
  robot.Note("has claimed " + reward.itemId);
  robot.NoteProgress();
  robot.AccountMemory<Earnings>().Add(Earnings::ContentsOf(reward.itemId));
  ++robot.AccountMemory<CollectionEventRecord>().rewardsOfGroup;
}

/// Counts newly claimed rewards. Fails the journey if one was claimed twice, or can be claimed again.
/// `claimedInGame` lists all rewards that the player has claimed in this event, according to the game.
void CheckClaimedRewards(Robot& robot, GroupSeen& seen, const std::vector<int>& claimedInGame) {
  for (const int index : claimedInGame) {
    const bool isNew = seen.claimed.insert(index).second;
    if (isNew) RecordClaimedReward(robot, seen, index);
  }
  // `seen.claimed` contains every reward that was ever claimed, and each only once. The game's list is longer
  // if it contains a reward twice, and shorter if the game has forgotten a claim.
  if (claimedInGame.size() != seen.claimed.size())
    robot.Fail("a reward of " + seen.eventId + " is claimed twice, or can be claimed again");
}

/// Remembers the state of the group, so that RecordRewardsOfFinishedGroup knows it after the event.
void UpdateGroupSeen(GroupSeen& seen, const GroupPayload& group) {
  const CollectionEventService& event = CollectionEventService::Instance();
  seen.eventId = group.id;
  if (event.IsAllowedToPlay()) seen.rewards = event.GetRewards();  // it returns none after the event
  seen.totalItems = event.CollectedItemAmount();                   // the player's own items
  for (const auto& other : group.participants) seen.totalItems += other.collectedItems;
}

/// Fails the journey if the player has fewer items of the event than the robot has won.
void CheckItemsWon(Robot& robot, const GroupSeen& seen) {
  const int ownItems = CollectionEventService::Instance().CollectedItemAmount();
  if (ownItems < seen.itemsWon && !ActionService::Instance().HasPendingInventoryChanges())
    robot.Fail("the player won " + std::to_string(seen.itemsWon) +
               " items of the collection event, but has only " + std::to_string(ownItems));
}

/// Counts the rewards of the player's last group if its event is over. The player then has no group (null),
/// or is already in a group of the next event.
void FinishLastGroup(Robot& robot, const GroupPayload* currentGroup) {
  auto& lastGroup = robot.AccountMemory<GroupSeen>();
  const bool isStillInGroup = currentGroup && currentGroup->id == lastGroup.eventId;
  if (lastGroup.eventId.empty() || isStillInGroup) return;
  RecordRewardsOfFinishedGroup(robot, lastGroup);
  lastGroup = {};
}

/// Counts the rewards that the player has claimed, and checks that no reward and no item is lost.
void CheckCurrentGroup(Robot& robot, const GroupPayload& group) {
  auto& seen = robot.AccountMemory<GroupSeen>();
  const bool hasJustJoined = seen.eventId.empty();
  if (hasJustJoined) robot.Note("has joined " + group.id);
  UpdateGroupSeen(seen, group);
  CheckClaimedRewards(robot, seen, group.collectedRewards);
  CheckItemsWon(robot, seen);
}

/// Runs in every frame. Players of a collection event form groups, which win rewards together. Checks that
/// the robot gets each of these rewards once, and loses none of its items.
void CheckRewardsOfGroup(Robot& robot) {
  const bool isDataLoaded = Sight::GameIsLoaded() && Backend::UserService::Instance().RawInventoryResult &&
                            CatalogService::Instance().HasItems();
  if (!isDataLoaded || Engine::Simulation::Killed()) return;
  const GroupPayload* group = FindGroup();
  FinishLastGroup(robot, /*currentGroup=*/group);
  if (group) CheckCurrentGroup(robot, *group);
}

void RecordEventWin(Robot& robot, const std::string& levelName) {
  robot.Note("has won " + levelName);
  // CheckItemsWon compares the items with those that the game has counted.
  robot.AccountMemory<GroupSeen>().itemsWon += CollectionEventService::Instance().ItemsPerLevel();
  ++robot.AccountMemory<CollectionEventRecord>().levelsWon;  // for the journey's goal
}

/// Whether the game has certainly counted a win in this event. It has when the player sees the result, unless
/// the event has ended before that.
bool HasGameCountedWin(const std::string& eventId) {
  const CollectionEventService& event = CollectionEventService::Instance();
  const bool isEventRunning = eventId == event.Id() && event.IsAllowedToPlay();
  const bool isResultShown =
      dynamic_cast<const Gameplay::UI::PostGameUI*>(ServiceLocator::GetUIService()->GetTopUIContainer());
  const bool mayBeUnsaved = Engine::Simulation::Killed();  // a killed game may not have saved the win
  return isEventRunning && isResultShown && !mayBeUnsaved;
}

/// Fails the journey if a level of the event begins with too few or too many items to collect.
void CheckItemsInLevel(Robot& robot, const std::string& levelName) {
  const CollectionEventService& event = CollectionEventService::Instance();
  const int items = CollectionEventViewManager::Instance().RemaingPumpkinsInLevel();
  if (event.IsAllowedToPlay() && items != event.ItemsPerLevel())
    robot.Fail(levelName + " has " + std::to_string(items) + " collectibles, expected " +
               std::to_string(event.ItemsPerLevel()));
}

/// Fails the journey if the level shows a step of the main tutorial. "Contextual" steps don't belong to that,
/// and may appear in any level.
void CheckForMainTutorial(Robot& robot, const std::string& levelName) {
  const auto* tutorials = ServiceLocator::GetFTUEService();
  const auto* showing = tutorials ? tutorials->ShowingComponent() : nullptr;
  if (showing && !FTUE::FTUEStepExtension::IsContextualFTUE(showing->Step()))
    robot.Fail(levelName + " shows a step of the main tutorial");
}

/// Called when the player has just won. The robot counts the win later, when the game has surely counted it.
void NoticeWin(Robot& robot, EventLevelSeen& seen) {
  robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
  const CollectionEventService& event = CollectionEventService::Instance();
  if (event.IsAllowedToPlay()) seen.eventOfUncountedWin = event.Id();
}

/// Follows a level of the collection event from its start to its result.
void FollowEventLevel(Robot& robot, EventLevelSeen& seen, const Gameplay::GameplayService& level) {
  using States = Gameplay::GameplayService::States;
  const std::string name = "event level " + std::to_string(level.Level()->LevelId());
  const bool wasPlaying = seen.isPlaying;
  seen.isPlaying = level.State() == States::Playing;
  if (seen.isPlaying && !wasPlaying) {
    robot.Note("begins " + name);
    seen.eventOfUncountedWin.clear();  // it may be left from the last level
    CheckItemsInLevel(robot, name);
  }
  if (seen.isPlaying) CheckForMainTutorial(robot, name);
  if (level.State() == States::Won && wasPlaying) NoticeWin(robot, seen);
  const bool isWinUncounted = !seen.eventOfUncountedWin.empty();
  if (isWinUncounted && HasGameCountedWin(seen.eventOfUncountedWin)) {
    seen.eventOfUncountedWin.clear();
    RecordEventWin(robot, name);
  }
}

/// Runs in every frame.
void CheckEventLevel(Robot& robot) {
  auto& seen = robot.DeviceMemory<EventLevelSeen>();
  const Gameplay::GameplayService* level = Sight::Level();
  const bool isEventLevel = level && level->GameplayMode() == Gameplay::GameplayMode::CollectionEvent;
  if (isEventLevel)
    FollowEventLevel(robot, seen, *level);
  else
    seen = {};
}

const Check collectionGroupCheck("collection event: group", CheckRewardsOfGroup);
const Check collectionLevelCheck("collection event: level", CheckEventLevel);

const Goal eventGoal("event", /*takesNumber=*/false, [](Robot& robot, int) {
  auto& record = robot.AccountMemory<CollectionEventRecord>();
  record.seeksEvents = true;
  return record.levelsWon > 0 && record.rewardingGroups > 0;
});
}  // namespace

}  // namespace QIV::Debug
