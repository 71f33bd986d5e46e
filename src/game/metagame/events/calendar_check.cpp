#include "game/metagame/events/calendar_check.h"

#include "game/metagame/events/challenge/daily_challenge_feature_ui.h"
#include "game/metagame/events/collection/collection_event_main_ui.h"

namespace QIV {

namespace {

using DailyChallenge::DailyChallengeFeatureUIController;
using Metagame::CollectionEventMainUI;
using Platform::Backend::ChallengeCalendar, Platform::Backend::CollectionCalendar;
using Platform::Backend::Title, Platform::Backend::TitleFiles;
using Tell = Engine::ContentCheck::Tell;

template <class ThemeId>
void CheckThemeName(const std::string& name, const Tell& tell) {
  if (Engine::NamesOf<ThemeId>::Value(name).value_or(ThemeId::None) == ThemeId::None)
    tell("the game has no theme \"" + name + '"');
}

void CheckOverview(const Engine::SceneObject& overview, const ChallengeCalendar& calendar, const Tell& tell) {
  std::vector<DailyChallenge::DailyChallengeFeatureUIProgressWaypoint*> waypoints;
  overview.GetAllBelow(waypoints, /*inactiveToo=*/true);
  if (calendar.MostLevelsOfATheme() > waypoints.size())
    tell("a theme has " + std::to_string(calendar.MostLevelsOfATheme()) + " levels, but " + overview.Name() +
         " has " + std::to_string(waypoints.size()) + " waypoints");
  for (const std::string& name : calendar.ThemeNames()) CheckThemeName<DailyChallengeThemeId>(name, tell);
}

void CheckMainScreen(const Engine::SceneObject& screen, const CollectionCalendar& calendar,
                     const Tell& tell) {
  const auto* bar = screen.GetBelow<Vexo::UI::MultiAreaProgressBar>(/*inactiveToo=*/true);
  const int areas = bar ? bar->Count() : 0;
  if (const auto rewards = std::ssize(calendar.rewards) + 1; rewards != areas)
    tell("an event has " + std::to_string(rewards) + " rewards, including the pet, but the progress bar of " +
         screen.Name() + " has " + std::to_string(areas) + " areas");
  for (const CollectionCalendar::Theme& theme : calendar.themes)
    CheckThemeName<Metagame::CollectionEventThemeId>(theme.name, tell);
}

const Engine::ContentCheck calendarCheck([](Engine::SceneObject& root, const Tell& tell) {
  if (root.Get<DailyChallengeFeatureUIController>() || root.Get<CollectionEventMainUI>())
    CheckCalendarsFitScreen(root, TitleFiles::FromContent(), tell);
});

}  // namespace

void CheckCalendarsFitScreen(const Engine::SceneObject& screen, const TitleFiles& files, const Tell& tell) {
  const auto tellAbout = [&](const char* file) -> Tell {
    return [&tell, location = files.files.at(file).source + ":1: "](const std::string& what) {
      tell(location + what);
    };
  };
  if (screen.Get<DailyChallengeFeatureUIController>() && files.files.contains(ChallengeCalendar::file))
    CheckOverview(screen, *Title::Read(files).challenges, tellAbout(ChallengeCalendar::file));
  if (screen.Get<CollectionEventMainUI>() && files.files.contains(CollectionCalendar::file))
    CheckMainScreen(screen, Title::Read(files).collectionEvents, tellAbout(CollectionCalendar::file));
}

}  // namespace QIV
