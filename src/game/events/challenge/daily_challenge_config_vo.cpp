/*
 * Lists which members of the challenge configuration are read as data, and derives the typed
 * values that the getters return. Each Describe names the raw members, and the matching AfterRead
 * turns theme names into ids and date texts into times, so it must run after the raw members are
 * filled. ApplyOverrides works on these ids, and therefore needs both the theme and the entry's
 * overrides to be converted already.
 */
#include "game/events/challenge/daily_challenge_config_vo.h"

#include <algorithm>

#include "platform/crash_reports.h"

namespace com::kvib::qiv::vo::dailychallenge {

using data::DailyChallengeThemeNames;

void DailyChallengeConfigThemeVO::Describe(Engine::Description<DailyChallengeConfigThemeVO>& d) {
  using T = DailyChallengeConfigThemeVO;
  d.Fields<&T::theme, &T::rewardItemId, &T::levels>();
}

void DailyChallengeConfigThemeVO::AfterRead() {
  // An unknown name leaves themeId unchanged, which is None by default.
  if (const auto id = DailyChallengeThemeNames::Value(theme))
    themeId = *id;
  else
    Platform::ReportCrash("Daily Challenge Theme theme does not exists!",
                          "The theme " + theme + " does not exists!");
}

DailyChallengeConfigThemeVO DailyChallengeConfigThemeVO::ApplyOverrides(
    const DailyChallengeConfigEntryVO& entry) const {
  const auto& overrides = entry.ThemeOverrides();
  const auto themeOverride = std::ranges::find(overrides, themeId, &DailyChallengeConfigThemeVO::Theme);
  // If several overrides have the same theme, only the first counts.
  if (themeOverride == overrides.end()) return *this;
  DailyChallengeConfigThemeVO result = *this;
  // An empty value means "not overridden": an override with the levels 7 and 8 but no reward
  // replaces only the levels.
  if (!themeOverride->rewardItemId.empty()) result.rewardItemId = themeOverride->rewardItemId;
  if (!themeOverride->levels.empty()) result.levels = themeOverride->levels;
  return result;
}

void DailyChallengeConfigEntryVO::Describe(Engine::Description<DailyChallengeConfigEntryVO>& d) {
  using T = DailyChallengeConfigEntryVO;
  d.Fields<&T::id, &T::startDateUtc, &T::endDateUtc, &T::themes, &T::themeOverrides>();
}

void DailyChallengeConfigEntryVO::AfterRead() {
  ReadDates();
  // Without this, a second call would append every theme again.
  themeIds.clear();
  for (const std::string& name : themes) {
    // Unknown names leave no gap: if the second of three is unknown, the third gets index 1.
    if (const auto themeId = DailyChallengeThemeNames::Value(name))
      themeIds.push_back(*themeId);
    else
      Platform::ReportCrash("Daily Challenge theme does not exists!",
                            "The theme " + name + " does not exists!");
  }
}

/// If a date is broken, the end date becomes minDateTime. This is in the past, so the challenge never runs.
void DailyChallengeConfigEntryVO::ReadDates() {
  if (startDateUtc.empty() && endDateUtc.empty()) return;  // without dates, the challenge never runs
  start = Vexo::ParseDateTime(startDateUtc);
  end = Vexo::ParseDateTime(endDateUtc);
  const bool isStartBroken = start == Vexo::minDateTime, isEndBroken = end == Vexo::minDateTime;
  if (!isStartBroken && !isEndBroken) return;
  // Needed even if only the start is broken: a start at minDateTime with a valid end would
  // otherwise count as running already.
  end = Vexo::minDateTime;
  Platform::ReportCrash("Daily Challenge start and/or end date is broken!",
                        '"' + (isStartBroken ? startDateUtc : endDateUtc) + "\" is not a date");
}

void DailyChallengeConfigVO::Describe(Engine::Description<DailyChallengeConfigVO>& d) {
  using T = DailyChallengeConfigVO;
  d.Fields<&T::activated, &T::availableFromLevel, &T::signPostAvailableFromLevel,
           &T::notifyBeforeTheEndInSeconds, &T::tutorialTheme, &T::tutorialLevels,
           &T::tutorialDurationInSeconds, &T::dailyChallenges, &T::themes>();
}

void DailyChallengeConfigVO::AfterRead() {
  if (const auto id = DailyChallengeThemeNames::Value(tutorialTheme))
    tutorialThemeId = *id;
  else
    Platform::ReportCrash("Daily Challenge tutorial theme does not exists!",
                          "The tutorial theme " + tutorialTheme + " does not exists!");
}

}  // namespace com::kvib::qiv::vo::dailychallenge
