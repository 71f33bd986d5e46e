// The game's own calendar of daily challenges.
#include <gtest/gtest.h>

#include <nlohmann/json.hpp>
#include <set>

#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "platform/backend/title.h"

namespace Platform::Backend {
namespace {

// The days run from day 0 to day 27. Each day's second entry is remembered and must come back
// unchanged as the first entry of the next day.
TEST(ChallengeCalendar, HasANewChallengeEachDayAndKeepsWhatItHasAnnounced) {
  Engine::TestWorld world;
  Engine::OpenContent();
  const ChallengeCalendar calendar = Title::Read(TitleFiles::FromContent()).challenges.value();
  std::set<std::string> ids, themes;
  nlohmann::json announced;
  for (int day = 0; day < 28; ++day) {
    const std::int64_t now = Engine::Simulation::defaultDate + day * millisecondsPerDay;
    const auto entries = nlohmann::json::parse(calendar.JsonAt(now)).at("dailyChallenges");
    const auto& today = entries.at(0);
    // An hour later, 3'600'000 ms, the text must still be the same.
    EXPECT_EQ(calendar.JsonAt(now), calendar.JsonAt(now + 3'600'000));
    // The dates are compared as texts, which gives their order in time only while both sides have
    // the same fixed-width format with the year first.
    EXPECT_LE(today.value("startDateUtc", ""), DateText(now));
    EXPECT_GT(today.value("endDateUtc", ""), DateText(now));
    EXPECT_EQ(today.at("endDateUtc"), entries.at(1).at("startDateUtc"));
    // The game has seen today's challenge yesterday, so it must not have changed.
    EXPECT_TRUE(day == 0 || today == announced);
    announced = entries.at(1);
    // `insert` reports false for an id that was there before, so no id may come twice in the 28
    // days. Missing ids become "" and fail here from the second one on.
    EXPECT_TRUE(ids.insert(today.value("id", "")).second);

    for (const std::string theme : today.at("themes")) {
      themes.insert(theme);
      const std::string id = today.value("id", "") + ':' + theme, item = "DailyChallengeReward" + theme;
      EXPECT_TRUE(calendar.HasReward(id, item, now));
      EXPECT_TRUE(calendar.HasReward(id, item, now + 30 * millisecondsPerDay))
          << "a reward that was won offline must be accepted later";
      EXPECT_FALSE(calendar.HasReward(id, item, now - millisecondsPerDay))
          << "a reward must not be accepted before its day";
      // An altered id fails even with the right item and day, and so does a right id with another
      // item.
      EXPECT_FALSE(calendar.HasReward(id + '2', item, now));
      EXPECT_FALSE(calendar.HasReward(id, "DailyChallengeTutorialReward", now));
    }
  }
  EXPECT_GE(themes.size(), 14u) << "the challenges of four weeks must have many different themes";
}

TEST(ChallengeCalendar, BringsAllThreatsAlsoToPlayersWhoPlayOnceAWeek) {
  Engine::TestWorld world;
  Engine::OpenContent();
  const ChallengeCalendar calendar = Title::Read(TitleFiles::FromContent()).challenges.value();
  std::set<std::string> threats;
  for (int week = 0; week < 20; ++week) {
    // Looks at days 0, 7, 14 and so on up to 133. A plain daily rotation through seven threats
    // would show the same one each time.
    const std::int64_t now = Engine::Simulation::defaultDate + week * 7 * millisecondsPerDay;
    const auto entries = nlohmann::json::parse(calendar.JsonAt(now)).at("dailyChallenges");
    threats.insert(entries.at(0).at("themes").at(0).get<std::string>());
  }
  EXPECT_EQ(threats.size(), 7u);
}

}  // namespace
}  // namespace Platform::Backend
