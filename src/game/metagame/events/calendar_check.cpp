/*
 * Compares the event calendars in the title files with what a screen and the game's content can
 * show, and passes each mismatch to `report` as a text. CheckCalendarsFitScreen chooses the check
 * by the controller on the screen's root, and wraps `report` so that each message starts with the
 * source of the calendar's file. The content check runs the same function on scenes, with the
 * files from the content.
 */
#include "game/metagame/events/calendar_check.h"

#include <algorithm>

#include "game/backend/level_lists.h"
#include "game/metagame/events/challenge/daily_challenge_feature_ui.h"
#include "game/metagame/events/collection/collection_event_main_ui.h"

namespace QIV {

namespace {

using DailyChallenge::DailyChallengeFeatureUIController;
using Metagame::CollectionEventMainUI;
using Platform::Backend::ChallengeCalendar, Platform::Backend::CollectionCalendar;
using Platform::Backend::Title, Platform::Backend::TitleFiles;
using Report = Engine::ContentCheck::Report;

// value_or turns an unknown name into None, so a calendar that names None itself is reported in
// the same way.
template <class ThemeId>
void CheckThemeName(const std::string& name, const Report& report) {
  if (Engine::NamesOf<ThemeId>::Value(name).value_or(ThemeId::None) == ThemeId::None)
    report("the game has no theme \"" + name + '"');
}

/// Looks for the levels where the game does: in the event's list, and among the main levels. If a level were
/// missing, players couldn't go on when they get there.
void CheckLevels(const std::vector<int>& ids, const char* eventList, const Report& report) {
  // A list that doesn't load is left out without a report of its own. If neither loads, none_of is
  // true for each id, so all levels are reported as missing.
  std::vector<Engine::Asset<Backend::AllLevelData>> lists;
  for (const char* name : {eventList, "Configurations/AllLevelData"})
    if (auto list = Engine::Load<Backend::AllLevelData>(name)) lists.push_back(std::move(list));
  for (const int id : ids)
    if (std::ranges::none_of(lists, [id](const auto& list) { return bool(list->Find(id)); }))
      report("the game has no level " + std::to_string(id));
}

void CheckOverview(const Engine::SceneObject& overview, const ChallengeCalendar& calendar,
                   const Report& report) {
  // Inactive waypoints count too, because the overview switches them on and off itself to match
  // the number of levels in the theme.
  std::vector<DailyChallenge::DailyChallengeFeatureUIProgressWaypoint*> waypoints;
  overview.FindAllInSubtree(waypoints, /*inactiveToo=*/true);
  // Only a shortage is a fault: 6 levels with 5 waypoints are reported, but 4 levels are not, as
  // the overview hides the spare waypoint.
  if (calendar.MostLevelsOfATheme() > waypoints.size())
    report("a theme has " + std::to_string(calendar.MostLevelsOfATheme()) + " levels, but " +
           overview.Name() + " has " + std::to_string(waypoints.size()) + " waypoints");
  for (const std::string& name : calendar.ThemeNames()) CheckThemeName<DailyChallengeThemeId>(name, report);
  CheckLevels(calendar.LevelIds(), "LevelData/DailyChallengeLevelData", report);
}

void CheckMainScreen(const Engine::SceneObject& screen, const CollectionCalendar& calendar,
                     const Report& report) {
  const auto* bar = screen.FindInSubtree<Vexo::UI::MultiAreaProgressBar>(/*inactiveToo=*/true);
  // A screen without a bar counts as 0 areas. That is always reported, since the pet alone already
  // needs one.
  const int areaCount = bar ? bar->Count() : 0;
  // Unlike the waypoints, the areas must match exactly. A calendar with 4 rewards needs 5 areas,
  // and both 4 and 6 are reported.
  if (const auto rewardCount = std::ssize(calendar.rewards) + 1; rewardCount != areaCount)
    report("an event has " + std::to_string(rewardCount) +
           " rewards, including the pet, but the progress bar of " + screen.Name() + " has " +
           std::to_string(areaCount) + " areas");
  for (const CollectionCalendar::Theme& theme : calendar.themes)
    CheckThemeName<Metagame::CollectionEventThemeId>(theme.name, report);
  CheckLevels(calendar.levels, "LevelData/CollectionEventLevelData", report);
}

/// Returns a function that passes each fault to `report`, after the name of the calendar's file.
Report WithLocation(const TitleFiles& files, const char* file, const Report& report) {
  // For the source "a.json", the fault "the game has no level 7" becomes "a.json:1: the game has
  // no level 7". The location is copied, but `report` is held by reference, so the returned
  // function must not outlive it.
  return [&report, location = files.files.at(file).source + ":1: "](const std::string& fault) {
    report(location + fault);
  };
}

const Engine::ContentCheck calendarCheck([](Engine::SceneObject& root, const Report& report) {
  // The files are read only for scenes with one of the two controllers, which spares the work for
  // all others.
  if (root.Get<DailyChallengeFeatureUIController>() || root.Get<CollectionEventMainUI>())
    CheckCalendarsFitScreen(root, TitleFiles::FromContent(), report);
});

}  // namespace

void CheckCalendarsFitScreen(const Engine::SceneObject& screen, const TitleFiles& files,
                             const Report& report) {
  // The test for the file must come first, because WithLocation looks it up with at(), which
  // throws if the key is missing. A calendar without a file is skipped silently.
  if (screen.Get<DailyChallengeFeatureUIController>() && files.files.contains(ChallengeCalendar::file))
    CheckOverview(screen, *Title::Read(files).challenges,
                  WithLocation(files, ChallengeCalendar::file, report));
  if (screen.Get<CollectionEventMainUI>() && files.files.contains(CollectionCalendar::file))
    CheckMainScreen(screen, Title::Read(files).collectionEvents,
                    WithLocation(files, CollectionCalendar::file, report));
}

}  // namespace QIV
