#include "game/metagame/events/calendar_check.h"

#include "game/metagame/screens/screens_game.h"

namespace {

using Platform::Backend::ChallengeCalendar, Platform::Backend::CollectionCalendar,
    Platform::Backend::TitleFiles;

// The overview of daily challenges has room for up to five levels a day. The progress bar of collection
// events has exactly four areas, each of which needs a reward. The fourth reward is the pet.
TEST(CalendarCheck, RefusesWhatTheScreensCannotShow) {
  ScreensGame game;
  ASSERT_TRUE(game.Start());
  const struct {
    const char *name, *file;
    std::string_view before, after;  // a piece of the calendar, and what replaces it
    const char* mistake;             // empty: the screens can show the changed calendar
  } cases[] = {
      {"a day with only four levels", ChallengeCalendar::file, "set levels=[1006 1007 1008 1009 1010]",
       "set levels=[1006 1007 1008 1009]", ""},
      {"a day with six levels", ChallengeCalendar::file, "set levels=[1006 1007 1008 1009 1010]",
       "set levels=[1006 1007 1008 1009 1010 1011]", "a theme has 6 levels"},
      {"six levels in the player's first challenge", ChallengeCalendar::file,
       "tutorial UFO hours=24 levels=[1001 1002 1003 1004 1005]",
       "tutorial UFO hours=24 levels=[1001 1002 1003 1004 1005 1006]", "a theme has 6 levels"},
      {"an unknown theme of a challenge", ChallengeCalendar::file, "tutorial UFO", "tutorial Ufo",
       "no theme \"Ufo\""},
      {"a missing level of a challenge", ChallengeCalendar::file, "set levels=[1006", "set levels=[1999",
       "no level 1999"},
      {"a missing level of a collection event", CollectionCalendar::file, "levels ids=[2001",
       "levels ids=[2999", "no level 2999"},
      {"one reward less", CollectionCalendar::file, "reward CollectionEventGems", "# ",
       "an event has 3 rewards"},
      {"an unknown theme of a collection event", CollectionCalendar::file, "theme Donut", "theme None",
       "no theme \"None\""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    TitleFiles files = TitleFiles::FromContent();
    std::string& text = files.files.at(c.file).text;
    ASSERT_NE(text.find(c.before), text.npos);
    text.replace(text.find(c.before), c.before.size(), c.after);
    std::string reported;
    for (const char* screen : {"events/challenge/Overview", "events/collection/MainUI"})
      QIV::CheckCalendarsFitScreen(Engine::Load<Engine::ObjectTree>(screen)->Root(), files,
                                   [&](const std::string& mistake) { reported += mistake; });
    EXPECT_EQ(reported.empty(), *c.mistake == 0) << reported;
    EXPECT_NE(reported.find(c.mistake), reported.npos) << reported;
  }
}

}  // namespace
