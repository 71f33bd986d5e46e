/*
 * Reads the configuration of collection events and computes the progress towards a goal. The
 * Describe methods list the fields that come from the data. AfterRead then derives an event's
 * typed dates, its theme and its last reward from them. Broken texts are reported and replaced by
 * minDateTime or None, so code that uses an event must expect these values. Fields that aren't
 * listed, such as Reward and AlreadyClaimed, keep their defaults until other code sets them.
 */
#include "game/events/collection/collection_event_records.h"

#include <algorithm>
#include <sstream>

#include "platform/crash_reports.h"

namespace com::kvib::qiv::vo::collectionevent {

namespace {
/// Parses the config's texts for the start and the end. If one of them isn't a date, reports it, and sets
/// both dates to minDateTime.
void ParseDates(CollectionEventVO& event) {
  const std::string &startText = event.startDateUtc, &endText = event.endDateUtc;
  event.StartDateUtc = Vexo::ParseDateTime(startText);
  event.EndDateUtc = Vexo::ParseDateTime(endText);
  // minDateTime serves as the mark of a failed parse. Unlike the tutorial dates of the daily
  // challenge, a text that really means minDateTime counts as broken here.
  const bool isStartBroken = event.StartDateUtc == Vexo::minDateTime;
  const bool isEndBroken = event.EndDateUtc == Vexo::minDateTime;
  if (!isStartBroken && !isEndBroken) return;
  // Quotes only one text: the start if that is broken, otherwise the end. If both are broken, the
  // end is first named once the start has been corrected.
  Platform::ReportCrash("Collection event config start and/or end date is broken!",
                        '"' + (isStartBroken ? startText : endText) + "\" is not a date and time");
  // Drops a valid date along with the broken one, so that an event has either both dates or
  // neither. With a valid start and the end "soon", both become minDateTime.
  event.StartDateUtc = event.EndDateUtc = Vexo::minDateTime;
}

/// Returns the theme with this name. Reports an unknown name, and returns None.
QIV::Metagame::CollectionEventThemeId FindTheme(const std::string& themeName) {
  using QIV::Metagame::CollectionEventThemeId;
  const auto theme = Engine::NamesOf<CollectionEventThemeId>::Value(themeName);
  if (!theme)
    Platform::ReportCrash("Collection event theme does not exists!",
                          "The theme " + themeName + " does not exists!");
  return theme.value_or(CollectionEventThemeId::None);
}
}  // namespace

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
  ParseDates(*this);
  ThemeId = FindTheme(/*themeName=*/themeId);
  // Stores a copy, so replacing the last entry of `rewards` later doesn't change it: if A, B
  // becomes A, F, LastReward is still B. The check for an empty list is needed because back() is
  // undefined there.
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
  // A count that was never set shows as -1, which tells it apart from a member who has collected 0
  // items.
  return "playfabId: " + playfabId + ", facebookId: " + facebookId +
         ", collectedItems: " + std::to_string(collectedItems);
}

// With Min 10, Max 30 and Total 15, the span is 20 and the result 5 / 20 = 0.25. A Total of 40
// would give 1.5 and is clamped to 1, and a Total of 5 is clamped to 0. Converting to double
// before subtracting avoids both integer overflow and integer division.
float CollectionEventProgressVO::Percentage() const {
  const double span = static_cast<double>(Max) - Min;
  // The span is below 1 when Max is equal to or less than Min. The result is then 0, whatever
  // Total is, instead of a division by zero or a reversed scale.
  return span < 1 ? 0 : static_cast<float>(std::clamp((static_cast<double>(Total) - Min) / span, 0., 1.));
}

std::string CollectionEventProgressVO::ToString() const {
  std::ostringstream text;
  // Percentage is printed as a fraction, such as 0.25 for a quarter.
  text << "[CollectionEventProgressVO: Min=" << Min << ", Max=" << Max << ", Total=" << Total
       << ", Percentage=" << Percentage() << ']';
  return text.str();
}

}  // namespace com::kvib::qiv::vo::collectionevent
