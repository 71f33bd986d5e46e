// The daily challenges in the title data. A broken date or an unknown theme is reported, but the rest is
// still read.
#pragma once
#include <string>
#include <vector>

#include "engine/describe/description.h"
#include "game/events/challenge/daily_challenge_theme_id.h"
#include "game/util/date_time.h"

namespace com::kvib::qiv::vo::dailychallenge {

class DailyChallengeConfigEntryVO;

/// The levels and the reward of one theme.
class DailyChallengeConfigThemeVO {
 public:
  static void Describe(Engine::Description<DailyChallengeConfigThemeVO>& d);
  void AfterRead();

  data::DailyChallengeThemeId Theme() const { return themeId; }
  const std::string& RewardItemId() const { return rewardItemId; }
  /// Ids, in the order of play.
  const std::vector<int>& Levels() const { return levels; }
  /// Returns a copy of this theme. If `entry` sets another reward or other levels, the copy contains these.
  DailyChallengeConfigThemeVO ApplyOverrides(const DailyChallengeConfigEntryVO& entry) const;

 private:
  std::string theme, rewardItemId;
  std::vector<int> levels;
  data::DailyChallengeThemeId themeId = data::DailyChallengeThemeId::None;
};

/// One challenge with its dates, which are both inclusive.
class DailyChallengeConfigEntryVO {
 public:
  static void Describe(Engine::Description<DailyChallengeConfigEntryVO>& d);
  void AfterRead();

  const std::string& Id() const { return id; }
  Vexo::DateTime StartDateUtc() const { return start; }
  Vexo::DateTime EndDateUtc() const { return end; }
  /// In the order of play.
  const std::vector<data::DailyChallengeThemeId>& Themes() const { return themeIds; }
  const std::vector<DailyChallengeConfigThemeVO>& ThemeOverrides() const { return themeOverrides; }

 private:
  void ReadDates();

  std::string id, startDateUtc, endDateUtc;
  std::vector<std::string> themes;
  std::vector<DailyChallengeConfigThemeVO> themeOverrides;
  Vexo::DateTime start = Vexo::minDateTime, end = Vexo::minDateTime;
  std::vector<data::DailyChallengeThemeId> themeIds;
};

class DailyChallengeConfigVO {
 public:
  static void Describe(Engine::Description<DailyChallengeConfigVO>& d);
  void AfterRead();

  bool Activated() const { return activated; }
  /// The first level has the number 1.
  int AvailableFromLevel() const { return availableFromLevel; }
  int SignPostAvailableFromLevel() const { return signPostAvailableFromLevel; }
  int NotifyBeforeTheEndInSeconds() const { return notifyBeforeTheEndInSeconds; }
  data::DailyChallengeThemeId TutorialTheme() const { return tutorialThemeId; }
  const std::vector<int>& TutorialLevels() const { return tutorialLevels; }
  int TutorialDurationInSeconds() const { return tutorialDurationInSeconds; }
  /// If two challenges run at the same time, the game uses the one that is first in this list.
  const std::vector<DailyChallengeConfigEntryVO>& DailyChallenges() const { return dailyChallenges; }
  const std::vector<DailyChallengeConfigThemeVO>& Themes() const { return themes; }

 private:
  bool activated = false;
  int availableFromLevel = 0, signPostAvailableFromLevel = 0, notifyBeforeTheEndInSeconds = 0;
  std::string tutorialTheme;
  std::vector<int> tutorialLevels;
  int tutorialDurationInSeconds = 0;
  std::vector<DailyChallengeConfigEntryVO> dailyChallenges;
  std::vector<DailyChallengeConfigThemeVO> themes;
  data::DailyChallengeThemeId tutorialThemeId = data::DailyChallengeThemeId::None;
};

}  // namespace com::kvib::qiv::vo::dailychallenge
