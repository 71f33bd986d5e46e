// The daily challenges of the embedded backend: one each day, from the rule in backend/challenges.tree.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/content_line.h"

namespace Platform::Backend {

struct Title;

class ChallengeCalendar {
 public:
  static constexpr const char* file = "backend/challenges.tree";
  static constexpr const char* titleDataKey = "dailyChallenges_clientVersion1007000";

  /// Reads the lines of `file`. Checks them with the title's catalog, which must be complete. Throws
  /// Engine::ContentError at the first mistake.
  static ChallengeCalendar Read(const std::vector<ContentLine>& lines, const Title& title);

  /// Title data with the running challenge and those of the days ahead. Changes only when a challenge begins.
  std::string JsonAt(std::int64_t utcMilliseconds) const;
  /// Whether `itemId` can be claimed at this time as the reward `rewardId`, which is "<challenge>:<theme>".
  bool HasReward(std::string_view rewardId, std::string_view itemId, std::int64_t utcMilliseconds) const;

  /// For the content check, which tests whether the game has these themes and levels, and room for so many.
  std::vector<std::string> ThemeNames() const;
  std::vector<int> LevelIds() const;
  std::size_t MostLevelsOfATheme() const;

 private:
  struct Theme {
    std::string name, reward;
  };

  void ReadLine(const ContentLine& line, const Title& title);
  void ReadSchedule(const ContentLine& line);
  void ReadTutorial(const ContentLine& line, const Title& title);
  void ReadDay(const ContentLine& line);
  const Theme* FindTheme(std::string_view name) const;
  /// Days are numbered: 1 January 1970 is day 0.
  std::int64_t DayAt(std::int64_t utcMilliseconds) const;
  std::int64_t StartOf(std::int64_t day) const;
  const std::vector<std::string>& ThemesOf(std::int64_t day) const;
  std::int64_t CountThemesBefore(std::int64_t day) const;

  bool activated = false;
  int fromLevel = 0, signPostFromLevel = 0, notifyBeforeEnd = 0, startHour = 0, daysAhead = 0;
  Theme tutorial;
  std::vector<int> tutorialLevels;
  int tutorialHours = 0;
  std::vector<Theme> themes;
  std::vector<std::vector<int>> levelSets;
  std::vector<std::vector<std::string>> themesOfDays;  // one entry for each day of the cycle
};

}  // namespace Platform::Backend
