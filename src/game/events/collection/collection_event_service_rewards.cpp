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
bool IsCollected(const vo::message::CollectionEventMessagePayloadVO& group, std::size_t rewardIndex) {
  return std::ranges::count(group.collectedRewards, static_cast<int>(rewardIndex)) > 0;
}

bool OwnedItsPetAtTheStart(const CollectionEventService::EventVO& event) {
  const std::string_view petId = CatalogService::Instance().GetPetItemReward(event.LastReward->itemId);
  const vo::ItemVO* pet = petId.empty() ? nullptr : InventoryService::Instance().GetItem(petId);
  return pet && pet->PurchaseDate && *pet->PurchaseDate <= event.StartDateUtc;
}

const lib::message::vo::MessageVO* GroupMessage() {
  return MessageService::Instance().GetFirstMessage(MessageService::MessageType::CollectionEvent);
}
}  // namespace

void CollectionEventService::AssignRewardsToCollectionEventReward(EventVO& event) const {
  const RewardVO& fallback = event.fallbackRewardIfPetAlreadyOwned;
  event.rewards.back() =
      !fallback.itemId.empty() && OwnedItsPetAtTheStart(event) ? fallback : *event.LastReward;
  const bool isOfGroup = messagePayload && messagePayload->id == event.id;
  for (std::size_t index = 0; index < event.rewards.size(); ++index) {
    RewardVO& reward = event.rewards[index];
    const auto* contents = CatalogService::Instance().GetItemRewards(reward.itemId);
    if (contents && !contents->empty()) reward.Reward = contents->front();
    reward.AlreadyClaimed = isOfGroup && IsCollected(*messagePayload, index);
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
  const int total = Total(participants);
  return std::ranges::any_of(collectionEvent->rewards, [&](const RewardVO& listed) {
    return (!reward || listed.itemId == reward->itemId) && total >= listed.cost && !listed.AlreadyClaimed;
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
      [this, index, forAccount = account, forEvent = Id(), onDone = std::move(onDone)] {
        if (forAccount == account && messagePayload && messagePayload->id == forEvent)
          RewardWasGranted(index);
        if (onDone) onDone();
      });
  ActionService::Instance().ExecuteImmediate(grant);
}

/// Marks the reward as claimed in messagePayload, and in the message from which messagePayload was copied.
void CollectionEventService::RewardWasGranted(int index) {
  messagePayload->collectedRewards.push_back(index);
  if (finish) finish->group = *messagePayload;
  if (const auto* message = GroupMessage())
    if (Payload* listed = message->Payload<Payload>()) *listed = *messagePayload;
  PrepareCurrentRewards();
}

// ---- the finish

void CollectionEventService::FinishCollectionEventAndGrantRewards() {
  if (finish || !messagePayload || HoldsGroupOfCurrentEvent()) return;
  finish = Finish{.group = *messagePayload, .total = Total(participants)};
  auto request = std::make_shared<action::PlayFabFinishCollectionEventAndGrantRewards>();
  request->OnDone().RegisterListener([this, forAccount = account] {
    if (forAccount == account) OnFinished();
  });
  request->RegisterErrorEvent([this, forAccount = account](const std::string& error) {
    Engine::Log::Warning("The collection event could not be finished: " + error);
    if (forAccount == account) finish.reset();
  });
  ActionService::Instance().ExecuteImmediate(request);
}

void CollectionEventService::OnFinished() {
  const Finish finished = *std::exchange(finish, {});
  if (messagePayload && messagePayload->id == finished.group.id) {
    MessageService::Instance().RemoveLocally(GroupMessage());
    messagePayload.reset();
  }
  const EventVO* listed = FindEvent([&](const EventVO& event) { return event.id == finished.group.id; });
  if (!listed) return;

  EventVO event = *listed;
  AssignRewardsToCollectionEventReward(event);
  std::vector<QIV::Reward> granted;
  for (std::size_t index = 0; index < event.rewards.size(); ++index)
    if (event.rewards[index].cost <= finished.total && !IsCollected(finished.group, index))
      granted.push_back(event.rewards[index].Reward);
  if (!granted.empty()) OnFinishedCollectionEventAndGrantedRewards.CallListeners(granted);
  DataCortexTrackingService::Instance().SendCollectionEventEvent(
      finished.group.id, std::to_string(granted.size()), std::to_string(finished.group.participants.size()),
      "finished");
}

}  // namespace com::kvib::qiv::service
