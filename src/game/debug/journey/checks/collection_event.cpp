// Checks collection events: a level has its collectibles, a win brings its items, and each reward that the
// group reaches comes once, by a claim or at the end of the event.
#include "game/debug/journey/checks/collection_event.h"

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
  std::set<int> counted;  // reward indices
  int total = 0;
  int itemsOfWins = 0;
};

struct EventLevelSeen {
  bool isPlaying = false, winIsCounted = false;
  std::string wonInEvent;
};

const GroupPayload* GroupInMessages() {
  const auto* message =
      MessageService::Instance().GetFirstMessage(MessageService::MessageType::CollectionEvent);
  return message ? message->Payload<GroupPayload>() : nullptr;
}

/// Counts the rewards of a finished group. It may have reached more rewards than the robot knows, as other
/// players may have added items.
void CountFinish(Robot& robot, GroupSeen& group) {
  robot.Note("has finished " + group.eventId + " at " + std::to_string(group.total) + " items");
  auto& earnings = robot.OfAccount<Earnings>();
  bool rewarded = !group.counted.empty();
  for (int index = 0; const auto& reward : group.rewards) {
    if (group.counted.contains(index++)) continue;
    const Earnings::Amounts contents = Earnings::ContentsOf(reward.itemId);
    rewarded |= reward.cost <= group.total;
    if (reward.cost <= group.total)
      earnings.other += contents;
    else if (contents != Earnings::Amounts())
      earnings.unsure.push_back(contents);
  }
  auto& record = robot.OfAccount<CollectionEventRecord>();
  record.rewardingGroups += rewarded;
  record.rewardsOfGroup = 0;
  group = {};
}

void LookAtGroup(Robot& robot) {
  if (!Sight::GameIsLoaded() || !Backend::UserService::Instance().RawInventoryResult ||
      !CatalogService::Instance().HasItems() || Engine::Simulation::Killed())
    return;
  const CollectionEventService& event = CollectionEventService::Instance();
  const GroupPayload* payload = GroupInMessages();
  auto& group = robot.OfAccount<GroupSeen>();
  if (!group.eventId.empty() && (!payload || payload->id != group.eventId)) CountFinish(robot, group);
  if (!payload) return;
  if (std::exchange(group.eventId, payload->id).empty()) robot.Note("has joined " + payload->id);
  if (event.IsAllowedToPlay()) group.rewards = event.GetRewards();

  const int ownItems = group.total = event.CollectedItemAmount();
  for (const auto& other : payload->participants) group.total += other.collectedItems;
  for (const int index : payload->collectedRewards) {
    if (!group.counted.insert(index).second) continue;
    if (index >= std::ssize(group.rewards)) continue;  // the event ended before the robot saw its rewards
    const auto& reward = group.rewards[static_cast<std::size_t>(index)];
    robot.Note("has claimed " + reward.itemId);
    robot.NoteProgress();
    robot.OfAccount<Earnings>().other += Earnings::ContentsOf(reward.itemId);
    ++robot.OfAccount<CollectionEventRecord>().rewardsOfGroup;
  }
  if (group.counted.size() != payload->collectedRewards.size())
    robot.Fail("a reward of " + group.eventId + " is claimed twice, or can be claimed again");
  if (ownItems < group.itemsOfWins && !ActionService::Instance().HasPendingInventoryChanges())
    robot.Fail("the player won " + std::to_string(group.itemsOfWins) +
               " items of the collection event, but has only " + std::to_string(ownItems));
}

void LookAtEventLevel(Robot& robot) {
  using States = Gameplay::GameplayService::States;
  auto& seen = robot.Memory<EventLevelSeen>();
  const Gameplay::GameplayService* level = Sight::Level();
  if (!level || level->GameplayMode() != Gameplay::GameplayMode::CollectionEvent) {
    seen = {};
    return;
  }
  const CollectionEventService& event = CollectionEventService::Instance();
  const std::string name = "event level " + std::to_string(level->Level()->LevelId());
  const bool isPlaying = level->State() == States::Playing;
  if (isPlaying && !seen.isPlaying) {
    robot.Note("begins " + name);
    seen = {};
    const int collectibles = CollectionEventViewManager::Instance().RemaingPumpkinsInLevel();
    if (event.IsAllowedToPlay() && collectibles != event.ItemsPerLevel())
      robot.Fail(name + " has " + std::to_string(collectibles) + " collectibles, expected " +
                 std::to_string(event.ItemsPerLevel()));
  }
  if (level->State() == States::Won && seen.isPlaying) {
    robot.NoteDelicateMoment();
    if (event.IsAllowedToPlay()) seen.wonInEvent = event.Id();
  }
  seen.isPlaying = isPlaying;
  const auto* tutorials = ServiceLocator::GetFTUEService();
  if (const auto* showing = tutorials && isPlaying ? tutorials->ShowingComponent() : nullptr;
      showing && !FTUE::FTUEStepExtension::IsContextualFTUE(showing->Step()))
    robot.Fail(name + " shows a step of the main tutorial");

  // Only count a win if the event still runs when the result is shown. Otherwise the game may not have
  // counted it.
  if (seen.wonInEvent.empty() || seen.wonInEvent != event.Id() || !event.IsAllowedToPlay() ||
      !dynamic_cast<const Gameplay::UI::PostGameUI*>(ServiceLocator::GetUIService()->GetTopUIContainer()) ||
      Engine::Simulation::Killed() || std::exchange(seen.winIsCounted, true))
    return;
  robot.Note("has won " + name);
  robot.OfAccount<GroupSeen>().itemsOfWins += event.ItemsPerLevel();
  ++robot.OfAccount<CollectionEventRecord>().levelsWon;
}

const Check collectionGroupCheck("collection event: group", LookAtGroup);
const Check collectionLevelCheck("collection event: level", LookAtEventLevel);

const Goal eventGoal("event", /*takesNumber=*/false, [](Robot& robot, int) {
  auto& record = robot.OfAccount<CollectionEventRecord>();
  record.isTheGoal = true;
  return record.levelsWon > 0 && record.rewardingGroups > 0;
});
}  // namespace

}  // namespace QIV::Debug
