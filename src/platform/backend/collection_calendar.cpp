#include "platform/backend/collection_calendar.h"

#include <algorithm>

#include "platform/backend/arguments.h"
#include "platform/backend/title.h"
#include "platform/content_line.h"

namespace Platform::Backend {

namespace {

constexpr int daysPerWeek = 7;
constexpr std::int64_t millisecondsPerHour = millisecondsPerDay / 24;
constexpr std::int64_t millisecondsPerWeek = daysPerWeek * millisecondsPerDay;
/// Title data also contains the past events of half a year, so that a player who comes back sees the rewards.
constexpr int pastEventsListed = 26;
/// Limited because a player's claimed rewards are stored as the bits of a number.
constexpr std::size_t maxCollectionRewards = 30;

/// Fails if the catalog has no such bundle. Returns the id.
std::string RequireBundle(const std::string& id, const ContentLine& line, const Title& title) {
  const CatalogItem* item = title.FindItem(id);
  // Refuse items of Kind::Reward, as only claimReward may grant them.
  if (!item || item->kind != CatalogItem::Kind::Bundle) line.Fail("the catalog has no bundle \"" + id + '"');
  return id;
}

void ReadSchedule(const ContentLine& line, CollectionCalendar& calendar) {
  line.AllowOnlyKeys(
      {"activated", "firstDay", "startHour", "days", "fromLevel", "itemsPerLevel", "maxFriendInvites"});
  calendar.activated = line.Flag("activated");
  calendar.firstDay = line.Number("firstDay");
  calendar.startHour = line.Number("startHour");
  calendar.days = line.Number("days");
  calendar.availableFromLevel = line.Number("fromLevel");
  calendar.itemsPerLevel = line.Number("itemsPerLevel");
  calendar.maxFriendInvites = line.Number("maxFriendInvites");
  if (calendar.firstDay >= daysPerWeek || calendar.days > daysPerWeek)
    line.Fail("firstDay must be from 0 to 6, and days at most 7");
  if (calendar.startHour >= 24) line.Fail("startHour must be from 0 to 23");
}

void ReadLevels(const ContentLine& line, CollectionCalendar& calendar) {
  line.AllowOnlyKeys({"ids"});
  for (const std::string& word : line.Words("ids")) {
    const auto id = WholeNumber(word);
    if (!id) line.Fail("expected the id of a level, got \"" + word + '"');
    calendar.levels.push_back(*id);
  }
}

/// Reads the line of a reward or of the pet, which must come after all rewards.
CollectionReward ReadReward(const ContentLine& line, const std::string& itemId,
                            const CollectionCalendar& calendar, const Title& title) {
  CollectionReward reward{RequireBundle(itemId, line, title), line.Number("cost")};
  const int previousCost = calendar.rewards.empty() ? 0 : calendar.rewards.back().cost;
  if (!calendar.petFallbackItemId.empty()) line.Fail("the pet must be the last reward");
  if (reward.cost <= previousCost)
    line.Fail("cost must be above 0, and higher than that of the reward above");
  // The game tells the rewards apart by their items.
  if (std::ranges::count(calendar.rewards, itemId, &CollectionReward::itemId) > 0)
    line.Fail("duplicate reward \"" + itemId + '"');
  if (calendar.rewards.size() >= maxCollectionRewards)
    line.Fail("too many rewards: the limit is " + std::to_string(maxCollectionRewards));
  return reward;
}

/// Each event ends with a pet as its last reward. Its theme says which pet. This line has what is the same
/// for all pets: the cost, and the fallback for players who already own the pet.
void ReadPet(const ContentLine& line, CollectionCalendar& calendar, const Title& title) {
  line.AllowOnlyKeys({"cost", "fallback"});
  const CollectionReward lastReward = ReadReward(line, line.Text("fallback"), calendar, title);
  calendar.petFallbackItemId = lastReward.itemId;
  calendar.petCost = lastReward.cost;
}

void ReadTheme(const ContentLine& line, CollectionCalendar& calendar, const Title& title) {
  line.AllowOnlyKeys({"pet", "since"});
  RequireBundle(line.Text("pet") + "Bundle", line, title);
  const std::string since = line.Text("since");
  if (!since.empty() && (since.size() != 10 || since[4] != '-'))
    line.Fail("expected a date such as 2027-06-03, got \"" + since + '"');
  calendar.themes.push_back({line.Name(), line.Text("pet"), since});
}

void ReadCalendarLine(const ContentLine& line, CollectionCalendar& calendar, const Title& title) {
  if (line.Head() == "weekly") {
    ReadSchedule(line, calendar);
  } else if (line.Head() == "levels") {
    ReadLevels(line, calendar);
  } else if (line.Head() == "reward") {
    line.AllowOnlyKeys({"cost"});
    calendar.rewards.push_back(ReadReward(line, line.Name(), calendar, title));
  } else if (line.Head() == "pet") {
    ReadPet(line, calendar, title);
  } else if (line.Head() == "theme") {
    ReadTheme(line, calendar, title);
  } else if (line.Head() == "notification") {
    line.AllowOnlyKeys({"secondsBeforeEnd"});
    calendar.notifications.push_back(
        {line.Name(), line.Number("secondsBeforeEnd", CollectionCalendar::Notification::atEventStart)});
  } else {
    line.Fail("unknown entry \"" + std::string(line.Head()) + '"');
  }
}

Json JsonOfReward(const CollectionReward& reward) {
  return {{"itemId", reward.itemId}, {"cost", reward.cost}};
}

Json JsonOfEvent(const CollectionEvent& event, const CollectionCalendar& calendar) {
  Json rewards = Json::array();
  for (const CollectionReward& reward : event.rewards) rewards.push_back(JsonOfReward(reward));
  return {{"id", event.id},
          {"startDateUtc", DateText(event.start)},
          {"endDateUtc", DateText(event.end)},
          {"themeId", event.theme},
          {"levels", calendar.levels},
          {"fallbackRewardIfPetAlreadyOwned", JsonOfReward({calendar.petFallbackItemId, calendar.petCost})},
          {"rewards", std::move(rewards)}};
}

/// The game sends a notification either when an event starts, or a while before it ends.
Json JsonOfNotification(const CollectionCalendar::Notification& notification) {
  constexpr int off = -1;
  const bool isSentAtStart = notification.secondsBeforeEnd == notification.atEventStart;
  return {{"localizationKey", notification.term},
          {"notifyBeforeTheStartInSeconds", isSentAtStart ? 0 : off},
          {"notifyBeforeTheEndInSeconds", isSentAtStart ? off : notification.secondsBeforeEnd}};
}

}  // namespace

CollectionCalendar CollectionCalendar::Read(std::span<const ContentLine> lines, const Title& title) {
  CollectionCalendar calendar;
  for (const ContentLine& line : lines) ReadCalendarLine(line, calendar, title);
  const ContentLine& first = lines.front();
  if (calendar.days == 0 || calendar.itemsPerLevel == 0) first.Fail("days and itemsPerLevel must be above 0");
  if (calendar.levels.empty() || calendar.petFallbackItemId.empty() ||
      std::ranges::count(calendar.themes, "", &CollectionCalendar::Theme::since) == 0)
    first.Fail("expected levels, a pet and at least one theme without since=");
  if (!title.FindCurrency(collectedItemsCurrency)) first.Fail("the currency CI is missing");
  return calendar;
}

/// Returns when the latest event began. It may be over already.
std::int64_t CollectionCalendar::LatestEventStart(std::int64_t now) const {
  const std::int64_t firstStart = firstDay * millisecondsPerDay + startHour * millisecondsPerHour;
  return now - (now - firstStart) % millisecondsPerWeek;
}

CollectionEvent CollectionCalendar::EventThatStartsAt(std::int64_t start) const {
  const std::string date = DateText(start);
  std::vector<Theme> candidates = themes;
  std::erase_if(candidates, [&](const Theme& theme) { return theme.since > date; });
  // Each week has the next theme.
  const Theme& theme = candidates[static_cast<std::size_t>(start / millisecondsPerWeek) % candidates.size()];
  CollectionEvent event{.id = "collection-" + date.substr(0, date.find('T')),
                        .theme = theme.name,
                        .start = start,
                        .end = (start / millisecondsPerDay + days) * millisecondsPerDay,  // at midnight
                        .rewards = rewards,
                        .petId = theme.petId};
  event.rewards.push_back({theme.petId + "Bundle", petCost});  // the pet is the last reward
  return event;
}

std::optional<CollectionEvent> CollectionCalendar::EventRunningAt(std::int64_t now) const {
  CollectionEvent event = EventThatStartsAt(LatestEventStart(now));
  return activated && now < event.end ? std::optional(std::move(event)) : std::nullopt;
}

std::string CollectionCalendar::TitleDataAt(std::int64_t now) const {
  Json eventList = Json::array(), notificationList = Json::array();
  for (int week = -pastEventsListed; week <= 1; ++week) {  // the last one is the next event
    const std::int64_t start = LatestEventStart(now) + week * millisecondsPerWeek;
    eventList.push_back(JsonOfEvent(EventThatStartsAt(start), *this));
  }
  for (const Notification& notification : notifications)
    notificationList.push_back(JsonOfNotification(notification));
  return Json{{"activated", activated},
              {"maxFriendInvites", maxFriendInvites},
              {"availableFromLevel", availableFromLevel},
              {"itemsPerLevel", itemsPerLevel},
              {"collectionEvents", std::move(eventList)},
              {"notifications", std::move(notificationList)}}
      .dump();
}

}  // namespace Platform::Backend
