#include "game/services/analytics/event_trigger.h"

#include <algorithm>

#include "game/player/user_service/user_service.h"
#include "platform/analytics/attribution.h"

namespace QIV::Backend {

void EventTriggerDataList::Describe(Engine::Description<EventTriggerDataList>& d) {
  d.Base<Resource>().Fields<&EventTriggerDataList::data>();
}

ENGINE_REGISTER(EventTriggerDataList);

namespace {
using Revenue = std::optional<Platform::IAttribution::Revenue>;

struct LoadedMilestones {
  Engine::Asset<EventTriggerDataList> list;
};

/// Whether the player has already reached the milestone with this id.
bool WasReached(const std::string& id) {
  const auto& reportedIds = UserService::Instance().FinishedEventTriggers;
  return std::ranges::find(reportedIds, id) != reportedIds.end();
}

/// Remembers in the player's record that the player has reached the milestone.
void StoreAsReached(const std::string& id) {
  UserService::Instance().FinishedEventTriggers.push_back(id);
  UserService::Instance().SaveUserData({.deferred = true});
}

/// Stores the milestone in the player's record, and reports it if its target is the attribution service
/// Adjust. `revenue` is the price of a purchase.
void CompleteMilestone(const EventTriggerData& milestone, const Revenue& revenue) {
  if (!WasReached(milestone.id))
    StoreAsReached(milestone.id);  // players can reach some milestones several times
  if (milestone.target != EventTriggerTarget::Adjust) return;
  Platform::Provided<Platform::IAttribution>::Get().Track(
      {.token = milestone.targetMetaData, .revenue = milestone.IncludesRevenue() ? revenue : Revenue()});
}

/// Completes all milestones that the player reaches with this event. `value` is the number of the level,
/// island or ad.
void CompleteReachedMilestones(EventTriggerEnum trigger, int value, const Revenue& revenue) {
  const auto& milestones = Engine::State::Get<LoadedMilestones>().list;
  if (!milestones) return;
  for (const EventTriggerData& milestone : milestones->Data())
    if (milestone.trigger == trigger && milestone.CheckCompletion(value))
      CompleteMilestone(milestone, revenue);
}
}  // namespace

void EventTriggerData::Describe(Engine::Description<EventTriggerData>& d) {
  using D = EventTriggerData;
  d.Fields<&D::id, &D::trigger, &D::multiple, &D::intCondition, &D::boolCondition, &D::target,
           &D::targetMetaData>();
}

bool EventTriggerData::IsFinished() const { return !multiple && WasReached(id); }

std::string EventTriggerData::ToString() const {
  const auto toText = [](bool value) { return value ? "True" : "False"; };
  return "ID: " + id + ", Trigger: " + std::string(Engine::NamesOf<EventTriggerEnum>::Name(trigger)) +
         ", Multiple: " + toText(multiple) + ", IntCondition: " + std::to_string(intCondition) +
         ", TargetMetaData: " + targetMetaData + ", IsFinished: " + toText(IsFinished());
}

void EventTrigger::Initialize() {
  auto milestones = Engine::Load<EventTriggerDataList>("Configurations/EventTriggerData");
  Engine::State::Get<LoadedMilestones>().list = std::move(milestones);
}

/// Reports all milestones that the player reaches with this event.
void EventTrigger::CheckEventTrigger(EventTriggerEnum trigger, int intCondition) {
  CompleteReachedMilestones(trigger, intCondition, /*revenue=*/{});
}

void EventTrigger::LevelFinished(int levelIndex) {
  CheckEventTrigger(EventTriggerEnum::LevelFinished, levelIndex + 1);
}

void EventTrigger::IslandUnlocked(int islandIndex) {
  CheckEventTrigger(EventTriggerEnum::IslandUnlocked, islandIndex + 1);
}

void EventTrigger::SocialShare(EventTriggerEnum shareType) {
  CheckEventTrigger(EventTriggerEnum::SocialShare);
  if (shareType != EventTriggerEnum::None) CheckEventTrigger(shareType);
}

void EventTrigger::InAppPurchase(double price, std::string_view currency) {
  Revenue revenue;
  if (price >= 0 && !currency.empty()) revenue = {price, std::string(currency)};
  CompleteReachedMilestones(EventTriggerEnum::InAppPurchase, EventTriggerData::noCondition, revenue);
}

void EventTrigger::AdWatch(AdId adId) {
  CheckEventTrigger(EventTriggerEnum::AdWatch, static_cast<int>(adId));
}

}  // namespace QIV::Backend
