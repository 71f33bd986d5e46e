/*
 * Reads a repeating plan of daily challenges and works out from the time alone which challenge
 * runs, which levels its themes have and which rewards can be claimed. Read fills the calendar
 * line by line and checks it; the other methods rely on those checks and change nothing. DayAt
 * turns a time into a day number, and themes, level sets and ids all follow from that number. No
 * challenge is stored, so JsonAt and HasReward agree only because they use the same calculation.
 */
#include "platform/backend/challenge_calendar.h"

#include <algorithm>

#include "platform/backend/arguments.h"
#include "platform/backend/title.h"

namespace Platform::Backend {

namespace {

constexpr int secondsPerHour = 3600;
/// A reward that was won offline arrives late. It is accepted until this many days after its challenge.
constexpr int daysToHandInAReward = 365;

/// "daily-2027-03-01"
std::string ChallengeIdOf(std::int64_t day) {
  // Uses midnight of the day and not StartOf, so the id doesn't depend on startHour.
  const std::string date = DateText(day * millisecondsPerDay);
  return "daily-" + date.substr(0, date.find('T'));
}

std::vector<int> ReadLevelIds(const ContentLine& line) {
  std::vector<int> ids;
  for (const std::string& word : line.Words("levels")) {
    // A word that is not a number becomes 0, so the check below refuses it together with ids under
    // 1.
    ids.push_back(WholeNumber(word).value_or(0));
    if (ids.back() < 1) line.Fail("expected the id of a level, got \"" + word + '"');
  }
  if (ids.empty()) line.Fail("expected at least one id in levels=");
  return ids;
}

std::string ReadRewardItem(const ContentLine& line, const Title& title) {
  std::string id = line.Text("reward");
  if (id.empty()) line.Fail("missing reward=");
  const CatalogItem* item = title.FindItem(id);
  // Only items of Kind::Reward are accepted here, so a bundle or another item fails even if the
  // catalog has it.
  if (!item || item->kind != CatalogItem::Kind::Reward) line.Fail("the catalog has no reward \"" + id + '"');
  return id;
}

}  // namespace

ChallengeCalendar ChallengeCalendar::Read(const std::vector<ContentLine>& lines, const Title& title) {
  ChallengeCalendar calendar;
  for (const ContentLine& line : lines) calendar.ReadLine(line, title);
  // ThemesOf and JsonAt divide by the sizes of these lists to wrap around, so neither may be
  // empty. A day needs a theme defined above it, so there is at least one theme as well.
  if (calendar.tutorialLevels.empty() || calendar.levelSets.empty() || calendar.themesOfDays.empty())
    lines.front().Fail("expected a tutorial, and at least one set and one day");
  return calendar;
}

void ChallengeCalendar::ReadLine(const ContentLine& line, const Title& title) {
  if (line.Head() == "challenges") {
    ReadSchedule(line);
  } else if (line.Head() == "tutorial") {
    ReadTutorial(line, title);
  } else if (line.Head() == "theme") {
    line.AllowOnlyKeys({"reward"});
    // Names must be unique because FindTheme returns the first match, and a second theme's reward
    // could never be claimed.
    if (FindTheme(line.Name())) line.Fail("duplicate theme \"" + line.Name() + '"');
    themes.push_back({.name = line.Name(), .reward = ReadRewardItem(line, title)});
  } else if (line.Head() == "set") {
    line.AllowOnlyKeys({"levels"});
    levelSets.push_back(ReadLevelIds(line));
  } else if (line.Head() == "day") {
    ReadDay(line);
  } else {
    line.Fail("unknown entry \"" + std::string(line.Head()) + '"');
  }
}

void ChallengeCalendar::ReadSchedule(const ContentLine& line) {
  line.AllowOnlyKeys(
      {"activated", "fromLevel", "signPostFromLevel", "notifyBeforeEnd", "startHour", "daysAhead"});
  activated = line.Flag("activated");
  fromLevel = line.Number("fromLevel");
  signPostFromLevel = line.Number("signPostFromLevel");
  notifyBeforeEnd = line.Number("notifyBeforeEnd");
  startHour = line.Number("startHour");
  daysAhead = line.Number("daysAhead");
  // Up to 23, a challenge still begins on the date that its id contains.
  if (startHour > 23) line.Fail("startHour must be from 0 to 23");
}

void ChallengeCalendar::ReadTutorial(const ContentLine& line, const Title& title) {
  line.AllowOnlyKeys({"reward", "levels", "hours"});
  tutorial = {.name = line.Name(), .reward = ReadRewardItem(line, title)};
  tutorialLevels = ReadLevelIds(line);
  tutorialHours = line.Number("hours");
  if (tutorialHours < 1 || tutorialHours > 24 * 365)
    line.Fail("hours must be from 1 to 8760, which is a year");
}

/// Adds a day to the cycle of days, with the themes of its challenge.
void ChallengeCalendar::ReadDay(const ContentLine& line) {
  line.AllowOnlyKeys({"themes"});
  // The position of the line decides the day: with 3 lines, the first is for days 0, 3, 6 and so
  // on. Adding or moving a line therefore also changes the themes of past days, whose rewards may
  // still be handed in.
  const auto& names = themesOfDays.emplace_back(line.Words("themes"));
  if (names.empty()) line.Fail("expected at least one name in themes=");
  for (const std::string& name : names) {
    if (!FindTheme(name)) line.Fail("no theme \"" + name + "\" is defined above this line");
    // Both entries would have the same reward id, which consists of the challenge and the theme.
    if (std::ranges::count(names, name) > 1)
      line.Fail("duplicate theme \"" + name + "\": a theme has only one reward a day");
  }
}

// Doesn't know the tutorial's theme, which is kept apart. The pointer is valid until another theme
// is added.
const ChallengeCalendar::Theme* ChallengeCalendar::FindTheme(std::string_view name) const {
  const auto found = std::ranges::find(themes, name, &Theme::name);
  return found == themes.end() ? nullptr : &*found;
}

std::vector<std::string> ChallengeCalendar::ThemeNames() const {
  std::vector<std::string> names{tutorial.name};
  for (const Theme& theme : themes) names.push_back(theme.name);
  return names;
}

std::vector<int> ChallengeCalendar::LevelIds() const {
  std::vector<int> ids = tutorialLevels;
  for (const std::vector<int>& levels : levelSets) ids.insert(ids.end(), levels.begin(), levels.end());
  return ids;
}

std::size_t ChallengeCalendar::MostLevelsOfATheme() const {
  std::size_t mostLevels = tutorialLevels.size();
  for (const std::vector<int>& levels : levelSets) mostLevels = std::max(mostLevels, levels.size());
  return mostLevels;
}

/// Days begin at `startHour`. Returns day 0 for earlier times.
std::int64_t ChallengeCalendar::DayAt(std::int64_t utcMilliseconds) const {
  // With startHour 6, 05:00 on 2 January 1970 is 29 - 6 = 23 hours after the first start, so it is
  // still day 0. The limit of 0 matters because ThemesOf would turn a negative day into a huge
  // index.
  return std::max<std::int64_t>(utcMilliseconds - StartOf(0), 0) / millisecondsPerDay;
}

std::int64_t ChallengeCalendar::StartOf(std::int64_t day) const {
  return day * millisecondsPerDay + startHour * secondsPerHour * 1000;
}

const std::vector<std::string>& ChallengeCalendar::ThemesOf(std::int64_t day) const {
  return themesOfDays[static_cast<std::size_t>(day) % themesOfDays.size()];
}

/// Returns how many themes all days before this one have together. The days of `themesOfDays` repeat.
std::int64_t ChallengeCalendar::CountThemesBefore(std::int64_t day) const {
  const std::int64_t cycleDays = std::ssize(themesOfDays);
  const std::int64_t fullCycles = day / cycleDays, daysOfLastCycle = day % cycleDays;
  std::int64_t count = 0;
  for (std::int64_t i = 0; i < cycleDays; ++i) {
    // Example: a cycle of 3 days has 2, 1 and 3 themes. Before day 7 there are 2 full cycles and 1
    // more day, so the count is 2*3 + 1*2 + 3*2 = 14.
    const std::int64_t occurrences = fullCycles + (i < daysOfLastCycle ? 1 : 0);
    count += std::ssize(ThemesOf(i)) * occurrences;
  }
  return count;
}

std::string ChallengeCalendar::JsonAt(std::int64_t utcMilliseconds) const {
  Json challenges = Json::array();
  const std::int64_t today = DayAt(utcMilliseconds);
  // Includes both ends: daysAhead 2 lists three challenges. A challenge keeps its levels from its
  // first listing until it runs, as they depend only on its day.
  for (std::int64_t day = today; day <= today + daysAhead; ++day) {
    Json levelsOfThemes = Json::array();
    // Each theme gets the next set of levels, also from one day to the next. An empty rewardItemId keeps the
    // theme's usual reward.
    auto levelSetIndex = static_cast<std::size_t>(CountThemesBefore(day));
    // With 5 sets and 14 themes before this day, the first theme gets set 14 % 5 = 4 and the next
    // one starts over with set 0.
    for (const std::string& name : ThemesOf(day)) {
      levelsOfThemes.push_back(
          {{"theme", name}, {"rewardItemId", ""}, {"levels", levelSets[levelSetIndex % levelSets.size()]}});
      ++levelSetIndex;
    }
    // Each challenge ends when the next one begins, so that one is always running.
    challenges.push_back({{"id", ChallengeIdOf(day)},
                          {"startDateUtc", DateText(StartOf(day))},
                          {"endDateUtc", DateText(StartOf(day + 1))},
                          {"themes", ThemesOf(day)},
                          {"themeOverrides", std::move(levelsOfThemes)}});
  }
  // The themes' usual rewards, which apply where a challenge has an empty rewardItemId. The first
  // set serves as the levels here.
  Json defaultsOfThemes = Json::array();
  for (const Theme& theme : themes)
    defaultsOfThemes.push_back(
        {{"theme", theme.name}, {"rewardItemId", theme.reward}, {"levels", levelSets.front()}});
  return Json{{"activated", activated},
              {"availableFromLevel", fromLevel},
              {"signPostAvailableFromLevel", signPostFromLevel},
              {"notifyBeforeTheEndInSeconds", notifyBeforeEnd},
              {"tutorialTheme", tutorial.name},
              {"tutorialLevels", tutorialLevels},
              {"tutorialDurationInSeconds", tutorialHours * secondsPerHour},
              {"dailyChallenges", std::move(challenges)},
              {"themes", std::move(defaultsOfThemes)}}
      .dump();
}

bool ChallengeCalendar::HasReward(std::string_view rewardId, std::string_view itemId,
                                  std::int64_t utcMilliseconds) const {
  // The tutorial has no day, so its reward can be claimed at any time.
  if (rewardId == "tutorial:" + tutorial.name) return itemId == tutorial.reward;
  const std::int64_t today = DayAt(utcMilliseconds);
  // Day 0 is the first that exists, so early times search fewer days.
  const std::int64_t earliestDay = std::max<std::int64_t>(today - daysToHandInAReward, 0);
  // Builds the id of each theme's reward from today backwards and compares, instead of parsing
  // rewardId. Challenges that JsonAt lists for days ahead are not found, so their rewards can't be
  // claimed early. The first matching id decides, even if the item is wrong. FindTheme can't
  // return null here, as ReadDay has checked the names.
  for (std::int64_t day = today; day >= earliestDay; --day)
    for (const std::string& name : ThemesOf(day))
      if (rewardId == ChallengeIdOf(day) + ':' + name) return itemId == FindTheme(name)->reward;
  return false;
}

}  // namespace Platform::Backend
