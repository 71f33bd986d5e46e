// The daily challenge that is played, and the player's progress in it.
#pragma once
#include <string>
#include <vector>

#include "game/core/ids/pet_id.h"
#include "game/core/ids/reward.h"
#include "game/events/challenge/daily_challenge_theme_id.h"
#include "game/util/date_time.h"

namespace com::kvib::qiv::vo::dailychallenge {

/// An entry of the configuration, with its current theme. Never stored.
struct DailyChallengeVO {
  /// Only used to read a sample challenge from content. The sample has no dates.
  static void Describe(Engine::Description<DailyChallengeVO>& d);
  DailyChallengeVO Clone() const { return *this; }
  /// The RewardService stores the theme's reward under this id, such as "tutorial:UFO".
  std::string RewardId() const;
  std::string ToString() const;

  std::string Id{};
  Vexo::DateTime StartDateUtc = Vexo::minDateTime, EndDateUtc = Vexo::minDateTime;
  std::vector<int> Levels{};  // ids
  data::DailyChallengeThemeId Theme = data::DailyChallengeThemeId::None;
  std::string RewardItemId{};
  std::vector<QIV::Reward> Rewards{};  // empty when the catalog doesn't know the item
  int TotalThemes = 0;
};

/// The player's progress in a challenge. Stored on the device and on the backend.
struct DailyChallengePlayerVO {
  static void Describe(Engine::Description<DailyChallengePlayerVO>& d);
  void BeforeWrite();
  void AfterRead();
  DailyChallengePlayerVO Clone() const { return *this; }
  bool IsCurrentThemeIntroductionDone() const { return IntroductionDoneIndex >= ThemeIndex; }
  bool IsUnfinished() const { return !Completed && !Failed; }
  std::string ToString() const;

  std::string Id{};    // of the challenge
  int LevelIndex = 0;  // next level in the theme; when `Completed`, the number of levels
  int ThemeIndex = 0;
  int IntroductionDoneIndex = -1;  // the highest theme index whose introduction was seen
  int AffectedIslandIndex = 0;
  QIV::Backend::Data::PetData::PetId AffectedPetId{};
  Vexo::DateTime TutorialEndUtc = Vexo::minDateTime;
  Vexo::DateTime TutorialFinishedUtc = Vexo::minDateTime;  // when it was completed or failed
  bool Failed = false, Completed = false;
  std::string serializedTutorialEndUtc{}, serializedTutorialFinishedUtc{};  // how JSON stores the two dates
};

}  // namespace com::kvib::qiv::vo::dailychallenge

namespace QIV {
using com::kvib::qiv::vo::dailychallenge::DailyChallengePlayerVO;
using com::kvib::qiv::vo::dailychallenge::DailyChallengeVO;
}  // namespace QIV
