/*
 * Lists the fields through which a challenge and the player's progress are read and written, and
 * formats both as text. The progress holds its two tutorial dates twice: as DateTime for the game
 * and as ISO 8601 text for JSON. BeforeWrite copies the dates to the texts and AfterRead the texts
 * to the dates, so between the two calls the texts can lag behind.
 */
#include "game/events/challenge/daily_challenge_vo.h"

#include "platform/crash_reports.h"

namespace com::kvib::qiv::vo::dailychallenge {

namespace {
// A result of minDateTime can mean a stored minDateTime or a text that couldn't be parsed. The
// report is therefore skipped for an empty text and for the exact text that BeforeWrite stores for
// a date that was never set. Any other text that ends up as minDateTime is reported, with the
// field's name, and the caller goes on with minDateTime.
Vexo::DateTime ReadTutorialDate(const std::string& text, const std::string& field) {
  const Vexo::DateTime date = Vexo::ParseDateTime(text);
  if (date == Vexo::minDateTime && !text.empty() && text != Vexo::ToIso8601(Vexo::minDateTime))
    Platform::ReportCrash("Daily Challenge player " + field + " is broken!", '"' + text + "\" is not a date");
  return date;
}
}  // namespace

void DailyChallengeVO::Describe(Engine::Description<DailyChallengeVO>& d) {
  using T = DailyChallengeVO;
  // StartDateUtc and EndDateUtc aren't listed, so a challenge read this way keeps minDateTime for
  // both.
  d.Fields<&T::Id, &T::Levels, &T::Theme, &T::RewardItemId, &T::Rewards, &T::TotalThemes>();
}

std::string DailyChallengeVO::RewardId() const {
  return Id + ':' + std::string(data::DailyChallengeThemeNames::Name(Theme));
}

std::string DailyChallengeVO::ToString() const {
  std::string text = "Id: " + Id + ", StartDateUtc: " + Vexo::ToIso8601(StartDateUtc) +
                     ", EndDateUtc: " + Vexo::ToIso8601(EndDateUtc) + ", Levels:";
  for (const int level : Levels) text += ' ' + std::to_string(level);
  text += ", Theme: " + std::string(data::DailyChallengeThemeNames::Name(Theme)) +
          ", RewardItemId: " + RewardItemId + ", Rewards:";
  for (const QIV::Reward& reward : Rewards) text += ' ' + reward.ToString();
  return text + ", TotalThemes: " + std::to_string(TotalThemes);
}

void DailyChallengePlayerVO::Describe(Engine::Description<DailyChallengePlayerVO>& d) {
  using T = DailyChallengePlayerVO;
  // The two DateTime fields are left out because their serialized texts stand in for them. Another
  // date would need such a text too, listed here and converted in both BeforeWrite and AfterRead.
  d.Fields<&T::Id, &T::LevelIndex, &T::ThemeIndex, &T::IntroductionDoneIndex, &T::AffectedIslandIndex,
           &T::AffectedPetId, &T::Failed, &T::Completed, &T::serializedTutorialEndUtc,
           &T::serializedTutorialFinishedUtc>();
}

void DailyChallengePlayerVO::BeforeWrite() {
  serializedTutorialEndUtc = Vexo::ToIso8601(TutorialEndUtc);
  serializedTutorialFinishedUtc = Vexo::ToIso8601(TutorialFinishedUtc);
}

void DailyChallengePlayerVO::AfterRead() {
  TutorialEndUtc = ReadTutorialDate(serializedTutorialEndUtc, "serializedTutorialEndUtc");
  TutorialFinishedUtc = ReadTutorialDate(serializedTutorialFinishedUtc, "serializedTutorialFinishedUtc");
}

std::string DailyChallengePlayerVO::ToString() const {
  using std::to_string;
  return "Id: " + Id + ", LevelIndex: " + to_string(LevelIndex) + ", ThemeIndex: " + to_string(ThemeIndex) +
         ", IntroductionDoneIndex: " + to_string(IntroductionDoneIndex) +
         ", AffectedIslandIndex: " + to_string(AffectedIslandIndex) +
         ", AffectedPetId: " + to_string(static_cast<int>(AffectedPetId)) +
         ", TutorialEndUtc: " + Vexo::ToIso8601(TutorialEndUtc) +
         ", TutorialFinishedUtc: " + Vexo::ToIso8601(TutorialFinishedUtc) +
         ", Failed: " + (Failed ? "true" : "false") + ", Completed: " + (Completed ? "true" : "false");
}

}  // namespace com::kvib::qiv::vo::dailychallenge
