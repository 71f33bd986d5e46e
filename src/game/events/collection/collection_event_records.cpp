#include "game/events/collection/collection_event_records.h"

#include <algorithm>
#include <sstream>

#include "platform/crash_reports.h"

namespace com::kvib::qiv::vo::collectionevent {

void CollectionEventConfigRewardVO::Describe(Engine::Description<CollectionEventConfigRewardVO>& d) {
  using T = CollectionEventConfigRewardVO;
  d.Fields<&T::itemId, &T::cost>();
}

std::string CollectionEventConfigRewardVO::ToString() const {
  return "[CollectionEventConfigRewardVO: ItemId=" + itemId + ", Cost=" + std::to_string(cost) +
         ", Reward=" + Reward.ToString() + ", AlreadyClaimed=" + (AlreadyClaimed ? "True" : "False") + "]";
}

void CollectionEventVO::Describe(Engine::Description<CollectionEventVO>& d) {
  using T = CollectionEventVO;
  d.Fields<&T::id, &T::startDateUtc, &T::endDateUtc, &T::themeId, &T::levels,
           &T::fallbackRewardIfPetAlreadyOwned, &T::rewards>();
}

void CollectionEventVO::AfterRead() {
  StartDateUtc = Vexo::ParseDateTime(startDateUtc);
  EndDateUtc = Vexo::ParseDateTime(endDateUtc);
  if (StartDateUtc == Vexo::minDateTime || EndDateUtc == Vexo::minDateTime) {
    const std::string& broken = StartDateUtc == Vexo::minDateTime ? startDateUtc : endDateUtc;
    Platform::ReportCrash("Collection event config start and/or end date is broken!",
                          '"' + broken + "\" is not a date and time");
    StartDateUtc = EndDateUtc = Vexo::minDateTime;
  }

  using QIV::Metagame::CollectionEventThemeId;
  const auto theme = Engine::NamesOf<CollectionEventThemeId>::Value(themeId);
  ThemeId = theme.value_or(CollectionEventThemeId::None);
  if (!theme)
    Platform::ReportCrash("Collection event theme does not exists!",
                          "The theme " + themeId + " does not exists!");

  LastReward = rewards.empty() ? std::nullopt : std::optional(rewards.back());
}

void CollectionEventNotificationConfigVO::Describe(
    Engine::Description<CollectionEventNotificationConfigVO>& d) {
  using T = CollectionEventNotificationConfigVO;
  d.Fields<&T::localizationKey, &T::notifyBeforeTheEndInSeconds, &T::notifyBeforeTheStartInSeconds>();
}

void CollectionEventConfigVO::Describe(Engine::Description<CollectionEventConfigVO>& d) {
  using T = CollectionEventConfigVO;
  d.Fields<&T::activated, &T::maxFriendInvites, &T::availableFromLevel, &T::itemsPerLevel,
           &T::collectionEvents, &T::notifications>();
}

std::string CollectionEventParticipantVO::ToString() const {
  return "playfabId: " + playfabId + ", facebookId: " + facebookId +
         ", collectedItems: " + std::to_string(collectedItems);
}

float CollectionEventProgressVO::Percentage() const {
  const double span = static_cast<double>(Max) - Min;
  return span < 1 ? 0 : static_cast<float>(std::clamp((static_cast<double>(Total) - Min) / span, 0., 1.));
}

std::string CollectionEventProgressVO::ToString() const {
  std::ostringstream text;
  text << "[CollectionEventProgressVO: Min=" << Min << ", Max=" << Max << ", Total=" << Total
       << ", Percentage=" << Percentage() << ']';
  return text.str();
}

}  // namespace com::kvib::qiv::vo::collectionevent
