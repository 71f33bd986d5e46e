// The functions of CollectionEventService that prepare and claim rewards, and finish past events.
#include <algorithm>

#include "game/backend/queue/action_service.h"
#include "game/events/collection/collection_event_actions.h"
#include "game/events/collection/collection_event_service.h"
#include "game/player/economy/catalog_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/messages/message_service.h"

namespace com::kvib::qiv::service {

using lib::message::MessageService;

namespace {
bool IsClaimed(const vo::message::CollectionEventMessagePayloadVO& group, std::size_t rewardIndex) {
  return std::ranges::count(group.collectedRewards, static_cast<int>(rewardIndex)) > 0;
}

/// Whether the player already had the event's pet when the event started.
bool OwnedPetBeforeEvent(const CollectionEventService::EventVO& event) {
  const std::string_view petId = CatalogService::Instance().GetPetItemReward(event.LastReward->itemId);
  const vo::ItemVO* pet = petId.empty() ? nullptr : InventoryService::Instance().GetItem(petId);
  return pet && pet->PurchaseDate && *pet->PurchaseDate <= event.StartDateUtc;
}

const lib::message::vo::MessageVO* GroupMessage() {
  return MessageService::Instance().GetFirstMessage(MessageService::MessageType::CollectionEvent);
}
}  // namespace

/// Sets what each reward of the event contains, and whether the player has claimed it. The last reward is a
/// pet, or another reward for players who already had this pet.
void CollectionEventService::AssignRewardsToCollectionEventReward(EventVO& event) const {
  const RewardVO& fallback = event.fallbackRewardIfPetAlreadyOwned;
  const bool usesFallback = !fallback.itemId.empty() && OwnedPetBeforeEvent(event);
  // LastReward still has the original, which an earlier call may have replaced in `rewards`.
  event.rewards.back() = usesFallback ? fallback : *event.LastReward;

  const bool hasJoined = HasJoined(event);
  for (std::size_t index = 0; index < event.rewards.size(); ++index) {
    RewardVO& reward = event.rewards[index];
    const auto* bundle = CatalogService::Instance().GetItemRewards(reward.itemId);
    if (bundle && !bundle->empty()) reward.Reward = bundle->front();
    reward.AlreadyClaimed = hasJoined && IsClaimed(*PlayersGroup(), index);
  }
}

/// Called whenever config, catalog, inventory or group arrive, as the rewards depend on all of them.
void CollectionEventService::PrepareCurrentRewards() {
  if (collectionEvent) AssignRewardsToCollectionEventReward(*collectionEvent);
}

std::vector<CollectionEventService::RewardVO> CollectionEventService::GetRewards(const EventVO* event) const {
  if (!IsAllowedToPlay()) return {};
  return event ? event->rewards : collectionEvent->rewards;
}

InventoryService::PetId CollectionEventService::GetEventPetId() const {
  if (!collectionEvent) return InventoryService::PetId::None;
  const std::string_view pet =
      CatalogService::Instance().GetPetItemReward(collectionEvent->LastReward->itemId);
  return pet.empty() ? InventoryService::PetId::None : QIV::ItemTypeStringExtension::ToPetId(pet);
}

bool CollectionEventService::IsAnyRewardLocked() const {
  if (!IsAllowedToPlay()) return false;
  const int totalItems = TotalItems(participants);
  // If a member leaves, the total falls. But the player keeps the rewards that are claimed.
  return std::ranges::any_of(collectionEvent->rewards, [&](const RewardVO& reward) {
    return totalItems < reward.cost && !reward.AlreadyClaimed;
  });
}

// ---- claims

bool CollectionEventService::IsAbleToCollectReward(const RewardVO* reward) const {
  if (!IsAllowedToPlay()) return false;
  const int totalItems = TotalItems(participants);
  return std::ranges::any_of(collectionEvent->rewards, [&](const RewardVO& candidate) {
    const bool isAskedFor = !reward || candidate.itemId == reward->itemId;  // null stands for any reward
    return isAskedFor && totalItems >= candidate.cost && !candidate.AlreadyClaimed;
  });
}

void CollectionEventService::GrantReward(const RewardVO& reward, std::function<void()> onDone,
                                         ErrorCallback onError) {
  if (!IsAbleToCollectReward(&reward)) {
    if (onError) onError("Player is not allowed to collect " + reward.ToString());
    return;
  }
  const auto& rewards = collectionEvent->rewards;
  const auto index =
      static_cast<int>(std::ranges::find(rewards, reward.itemId, &RewardVO::itemId) - rewards.begin());
  auto grant = util::ActionFactory::CreateActionForVO(action::vo::PlayFabGrantCollectionEventRewardVO{index});
  grant->RegisterErrorEvent(std::move(onError));
  grant->OnDone().RegisterListener(
      [this, index, generationAtRequest = accountGeneration, eventId = Id(), onDone = std::move(onDone)] {
        const bool isStillInGroup =
            generationAtRequest == accountGeneration && PlayersGroup() && PlayersGroup()->id == eventId;
        if (isStillInGroup) MarkAsClaimed(index);
        if (onDone) onDone();
      });
  ActionService::Instance().ExecuteImmediate(grant);
}

/// Marks the reward as claimed in messagePayload, and in the message from which messagePayload was copied.
void CollectionEventService::MarkAsClaimed(int rewardIndex) {
  messagePayload->collectedRewards.push_back(rewardIndex);
  if (pastGroup) pastGroup->payload = *messagePayload;
  if (const auto* message = GroupMessage())
    if (GroupVO* groupInMessage = message->Payload<GroupVO>()) *groupInMessage = *messagePayload;
  PrepareCurrentRewards();
}

// ---- the finish

/// If the player's group belongs to a past event, asks the backend for the rewards that the player hasn't
/// claimed.
void CollectionEventService::FinishCollectionEventAndGrantRewards() {
  if (pastGroup || !PlayersGroup() || HasJoinedCurrentEvent()) return;
  // Copies the group, as the request sets the player's own item count to 0.
  pastGroup = PastGroup{.payload = *PlayersGroup(), .totalItems = TotalItems(participants)};
  auto request = std::make_shared<action::PlayFabFinishCollectionEventAndGrantRewards>();
  // If the player changes the account before the answer comes, the answer is ignored.
  request->OnDone().RegisterListener([this, generationAtRequest = accountGeneration] {
    if (generationAtRequest == accountGeneration) OnEventFinished();
  });
  request->RegisterErrorEvent([this, generationAtRequest = accountGeneration](const std::string& error) {
    Engine::Log::Warning("The collection event could not be finished: " + error);
    if (generationAtRequest == accountGeneration) pastGroup.reset();
  });
  ActionService::Instance().ExecuteImmediate(request);
}

/// Called when the backend has granted the rewards of a past event.
void CollectionEventService::OnEventFinished() {
  const PastGroup group = *pastGroup;  // the player's group, stored when the game asked for the rewards
  pastGroup.reset();
  LeaveGroupOf(group.EventId());
  const EventVO* pastEvent = FindEvent([&](const EventVO& event) { return event.id == group.EventId(); });
  if (pastEvent) ReportGrantedRewards(*pastEvent, group);
}

/// Reports the rewards of a past event to the listeners and to the analytics.
void CollectionEventService::ReportGrantedRewards(const EventVO& event, const PastGroup& group) {
  const std::vector<QIV::Reward> granted = GrantedRewards(event, group);
  if (!granted.empty()) OnFinishedCollectionEventAndGrantedRewards.CallListeners(granted);
  const std::size_t otherMembers = group.payload.participants.size();
  DataCortexTrackingService::Instance().SendCollectionEventEvent(
      group.EventId(), std::to_string(granted.size()), std::to_string(otherMembers), "finished");
}

/// Forgets the player's group, unless the player is in the group of another event by now. The game knows the
/// group from a message, which it also removes.
void CollectionEventService::LeaveGroupOf(const std::string& eventId) {
  const bool isInGroup = PlayersGroup() && PlayersGroup()->id == eventId;
  if (!isInGroup) return;
  MessageService::Instance().RemoveLocally(GroupMessage());
  messagePayload.reset();
}

/// Returns the event's rewards with their contents. The last one depends on the player's pets.
std::vector<CollectionEventService::RewardVO> CollectionEventService::RewardsForThisPlayer(
    EventVO event) const {
  AssignRewardsToCollectionEventReward(event);  // completes event.rewards
  return event.rewards;
}

/// Returns the rewards that the backend grants when an event is over: those that the group has unlocked, but
/// that the player hasn't claimed.
std::vector<QIV::Reward> CollectionEventService::GrantedRewards(const EventVO& event,
                                                                const PastGroup& group) const {
  const std::vector<RewardVO> rewards = RewardsForThisPlayer(event);
  std::vector<QIV::Reward> granted;
  for (std::size_t index = 0; index < rewards.size(); ++index) {
    const bool isUnlocked = group.totalItems >= rewards[index].cost;
    if (isUnlocked && !IsClaimed(group.payload, index)) granted.push_back(rewards[index].Reward);
  }
  return granted;
}

}  // namespace com::kvib::qiv::service
