// The look of each theme of the daily challenge, and a sample challenge for previews.
#pragma once
#include "game/core/ids/animation_parameter.h"
#include "game/events/challenge/daily_challenge_vo.h"
#include "game/ui/dynamic_ui_container.h"
#include "game/ui/pregame_view_theme_config.h"

namespace com::kvib::qiv::data {

/// The look of one theme, from an asset such as "Configurations/ThemeConfigs/DailyChallenge/UFOThemeConfig".
/// Only one theme stays loaded.
class DailyChallengesThemeConfig : public Engine::Resource {
 public:
  using Content = Engine::Template<QIV::UI::DynamicUIContent>;
  using ObjectTemplate = Engine::Template<Engine::SceneObject>;
  static void Describe(Engine::Description<DailyChallengesThemeConfig>& d);

  /// Returns null and logs an error for None, and for a theme without an asset.
  static Engine::Asset<DailyChallengesThemeConfig> GetConfigById(DailyChallengeThemeId themeId);
  static bool TryGetConfigById(DailyChallengeThemeId themeId,
                               Engine::Asset<DailyChallengesThemeConfig>& config);
  static void Unload();

  /// The category of the theme's terms, such as "DailyChallengesUFO".
  const std::string& LocalizationPrefix() const { return localizationRootName; }

  // ---- on the island
  const std::vector<ObjectTemplate>& ThreatTemplates() const { return threatTemplates; }
  /// Returns null and logs an error if there are none.
  ObjectTemplate GetRandomThreatTemplate() const;
  /// The bool that is set in the threatened pet's animator.
  QIV::Metagame::AnimationParameter PetAnimation() const { return petAnimation; }
  bool HideThreatsDuringMetaGameAnimations() const { return hideThreatsDuringMetaGameAnimations; }
  /// Seconds.
  float IntroAnimationDuration() const { return introAnimationDuration; }
  float OutroAnimationDuration() const { return outroAnimationDuration; }

  // ---- in screens
  const ObjectTemplate& ChestTemplate() const { return chestTemplate; }
  const Engine::Asset<Engine::Sprite>& MetagameButtonSprite() const { return metagameButtonSprite; }
  const Engine::Asset<Engine::Sprite>& MetagameSignPostButtonSprite() const {
    return metagameSignPostButtonSprite;
  }
  /// The picture at the top of the theme's popups, and the threat that moves in it. ThemedPart adds both.
  const Engine::Asset<Engine::Sprite>& Scenery() const { return scenery; }
  const ObjectTemplate& SceneryThreatTemplate() const { return sceneryThreatTemplate; }
  const Content& FeatureUI() const { return featureUI; }
  const Content& WelcomeUI() const { return welcomeUI; }
  const Content& TeaserUI() const { return teaserUI; }
  const Content& NoMoreChallengesUI() const { return noMoreChallengesUI; }
  const Content& EndOfChallengesUI() const { return endOfChallengesUI; }
  const Content& DontLeaveUI() const { return dontLeaveUI; }
  const Content& DesperateBuyUI() const { return desperateBuyUI; }
  const Content& RewardUI() const { return rewardUI; }
  const DailyChallengePregameViewThemeConfig& Pregame() const { return pregame; }

 private:
  std::string localizationRootName;
  std::vector<ObjectTemplate> threatTemplates;
  QIV::Metagame::AnimationParameter petAnimation = QIV::Metagame::AnimationParameter::none;
  bool hideThreatsDuringMetaGameAnimations = false;
  ObjectTemplate chestTemplate, sceneryThreatTemplate;
  Engine::Asset<Engine::Sprite> metagameButtonSprite, metagameSignPostButtonSprite, scenery;
  Content featureUI, welcomeUI, teaserUI, noMoreChallengesUI, endOfChallengesUI, dontLeaveUI, desperateBuyUI,
      rewardUI;
  float introAnimationDuration = 0, outroAnimationDuration = 0;
  DailyChallengePregameViewThemeConfig pregame;
};

/// Sample data for previews of the challenge's screens, in scenes without a GameService.
class DailyChallenges_LocalDebugData : public Engine::Resource {
 public:
  static constexpr std::string_view path = "Configurations/Development/DailyChallenges_LocalDebugData";
  static void Describe(Engine::Description<DailyChallenges_LocalDebugData>& d);
  /// Returns null and logs an error if the asset is missing.
  static Engine::Asset<DailyChallenges_LocalDebugData> Instance();
  static void Unload();

  const vo::dailychallenge::DailyChallengeVO& DailyChallengeVO() const { return dailyChallengeVO; }
  const vo::dailychallenge::DailyChallengePlayerVO& PlayerVO() const { return playerVO; }

 private:
  vo::dailychallenge::DailyChallengeVO dailyChallengeVO;
  vo::dailychallenge::DailyChallengePlayerVO playerVO;
};

}  // namespace com::kvib::qiv::data

namespace QIV {
using com::kvib::qiv::data::DailyChallenges_LocalDebugData;
using com::kvib::qiv::data::DailyChallengesThemeConfig;
}  // namespace QIV
