#include "game/metagame/events/calendar_check.h"

#include "game/metagame/events/challenge/daily_challenge_feature_ui.h"
#include "game/metagame/events/collection/collection_event_main_ui.h"

namespace QIV {

namespace {

using DailyChallenge::DailyChallengeFeatureUIController;
using Metagame::CollectionEventMainUI;
using Platform::Backend::ChallengeCalendar, Platform::Backend::CollectionCalendar;
using Platform::Backend::Title, Platform::Backend::TitleFiles;
using Report = Engine::ContentCheck::Report;

template <class ThemeId>
void CheckThemeName(const std::string& name, const Report& report) {
  if (Engine::NamesOf<ThemeId>::Value(name).value_or(ThemeId::None) == ThemeId::None)
    report("the game has no theme \"" + name + '"');
}

void CheckOverview(const Engine::SceneObject& overview, const ChallengeCalendar& calendar,
                   const Report& report) {
  std::vector<DailyChallenge::DailyChallengeFeatureUIProgressWaypoint*> waypoints;
  overview.FindAllInSubtree(waypoints, /*inactiveToo=*/true);
  if (calendar.MostLevelsOfATheme() > waypoints.size())
    report("a theme has " + std::to_string(calendar.MostLevelsOfATheme()) + " levels, but " +
           overview.Name() + " has " + std::to_string(waypoints.size()) + " waypoints");
  for (const std::string& name : calendar.ThemeNames()) CheckThemeName<DailyChallengeThemeId>(name, report);
}

void CheckMainScreen(const Engine::SceneObject& screen, const CollectionCalendar& calendar,
                     const Report& report) {
  const auto* bar = screen.FindInSubtree<Vexo::UI::MultiAreaProgressBar>(/*inactiveToo=*/true);
  const int areaCount = bar ? bar->Count() : 0;
  if (const auto rewardCount = std::ssize(calendar.rewards) + 1; rewardCount != areaCount)
    report("an event has " + std::to_string(rewardCount) +
           " rewards, including the pet, but the progress bar of " + screen.Name() + " has " +
           std::to_string(areaCount) + " areas");
  for (const CollectionCalendar::Theme& theme : calendar.themes)
    CheckThemeName<Metagame::CollectionEventThemeId>(theme.name, report);
}

/// Returns a function that passes each fault to `report`, after the name of the calendar's file.
Report WithLocation(const TitleFiles& files, const char* file, const Report& report) {
  return [&report, location = files.files.at(file).source + ":1: "](const std::string& fault) {
    report(location + fault);
  };
}

const Engine::ContentCheck calendarCheck([](Engine::SceneObject& root, const Report& report) {
  if (root.Get<DailyChallengeFeatureUIController>() || root.Get<CollectionEventMainUI>())
    CheckCalendarsFitScreen(root, TitleFiles::FromContent(), report);
});

}  // namespace

void CheckCalendarsFitScreen(const Engine::SceneObject& screen, const TitleFiles& files,
                             const Report& report) {
  if (screen.Get<DailyChallengeFeatureUIController>() && files.files.contains(ChallengeCalendar::file))
    CheckOverview(screen, *Title::Read(files).challenges,
                  WithLocation(files, ChallengeCalendar::file, report));
  if (screen.Get<CollectionEventMainUI>() && files.files.contains(CollectionCalendar::file))
    CheckMainScreen(screen, Title::Read(files).collectionEvents,
                    WithLocation(files, CollectionCalendar::file, report));
}

}  // namespace QIV
