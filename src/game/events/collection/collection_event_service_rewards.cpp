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
    if (Payload* original = message->Payload<Payload>()) *original = *messagePayload;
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
  const PastGroup group = *pastGroup;
  pastGroup.reset();
  const std::string& eventId = group.payload.id;
  LeaveGroupOf(eventId);
  const EventVO* finishedEvent = FindEvent([&](const EventVO& event) { return event.id == eventId; });
  if (!finishedEvent) return;

  const std::vector<QIV::Reward> granted = GrantedRewards(*finishedEvent, group);
  if (!granted.empty()) OnFinishedCollectionEventAndGrantedRewards.CallListeners(granted);
  DataCortexTrackingService::Instance().SendCollectionEventEvent(
      eventId, std::to_string(granted.size()), std::to_string(group.payload.participants.size()), "finished");
}

/// Forgets the player's group, unless the player is in the group of another event by now. The game knows the
/// group from a message, which it also removes.
void CollectionEventService::LeaveGroupOf(const std::string& eventId) {
  const bool isInGroup = PlayersGroup() && PlayersGroup()->id == eventId;
  if (!isInGroup) return;
  MessageService::Instance().RemoveLocally(GroupMessage());
  messagePayload.reset();
}

/// Returns the rewards that the group had unlocked and the player had not claimed.
std::vector<QIV::Reward> CollectionEventService::GrantedRewards(EventVO event, const PastGroup& group) const {
  AssignRewardsToCollectionEventReward(event);
  std::vector<QIV::Reward> granted;
  for (std::size_t index = 0; index < event.rewards.size(); ++index)
    if (event.rewards[index].cost <= group.totalItems && !IsClaimed(group.payload, index))
      granted.push_back(event.rewards[index].Reward);
  return granted;
}

}  // namespace com::kvib::qiv::service
