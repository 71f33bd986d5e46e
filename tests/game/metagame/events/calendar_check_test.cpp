#include "game/metagame/events/calendar_check.h"

#include "game/metagame/screens/screens_game.h"

namespace {

using Platform::Backend::ChallengeCalendar, Platform::Backend::CollectionCalendar,
    Platform::Backend::TitleFiles;

TEST(CalendarCheck, RefusesWhatTheScreensCannotShow) {
  ScreensGame game;
  ASSERT_TRUE(game.Start());
  // In the challenges' calendar, the ids of a theme's levels stand in brackets. The overview has room for
  // five.
  const struct {
    const char *file, *from, *to;  // the text to replace in a calendar
    const char* mistake;           // empty: the screens can show the changed calendar
  } cases[] = {
      {ChallengeCalendar::file, "1009 1010]", "1009]", ""},
      {ChallengeCalendar::file, "1024 1025]", "1024 1025 1006]", "a theme has 6 levels"},
      {ChallengeCalendar::file, "1004 1005]", "1004 1005 1006]", "a theme has 6 levels"},
      {ChallengeCalendar::file, "tutorial UFO", "tutorial Ufo", "no theme \"Ufo\""},
      {CollectionCalendar::file, "reward CollectionEventGems", "# ", "an event has 3 rewards"},
      {CollectionCalendar::file, "theme Donut", "theme None", "no theme \"None\""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.to);
    TitleFiles files = TitleFiles::FromContent();
    std::string& text = files.files.at(c.file).text;
    text.replace(text.find(c.from), std::string_view(c.from).size(), c.to);
    std::string reported;
    for (const char* screen : {"events/challenge/Overview", "events/collection/MainUI"})
      QIV::CheckCalendarsFitScreen(Engine::Load<Engine::ObjectTree>(screen)->Root(), files,
                                   [&](const std::string& mistake) { reported += mistake; });
    EXPECT_EQ(reported.empty(), *c.mistake == 0) << reported;
    EXPECT_NE(reported.find(c.mistake), reported.npos) << reported;
  }
}

}  // namespace
