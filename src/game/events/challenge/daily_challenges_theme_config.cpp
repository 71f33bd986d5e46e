/*
 * Keeps the look of one daily challenge theme loaded, and separately a sample challenge, in state
 * that the static methods share. GetConfigById answers from this state if the theme matches.
 * Otherwise it loads the new asset, unloads the old one and remembers the new one with its theme.
 * The sample is loaded by the first call of Instance and stays until its own Unload.
 */
#include "game/events/challenge/daily_challenges_theme_config.h"

#include "engine/assets/bundle.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/base/state.h"

namespace com::kvib::qiv::data {

ENGINE_REGISTER(DailyChallengesThemeConfig, DailyChallenges_LocalDebugData);

namespace {
// loadedConfig and loadedThemeEventId change together: without a config, the id is None.
struct LoadedChallengeAssets {
  Engine::Asset<DailyChallengesThemeConfig> loadedConfig;
  DailyChallengeThemeId loadedThemeEventId = DailyChallengeThemeId::None;
  Engine::Asset<DailyChallenges_LocalDebugData> debugData;
};
LoadedChallengeAssets& LoadedAssets() { return Engine::State::Get<LoadedChallengeAssets>(); }
}  // namespace

void DailyChallengesThemeConfig::Describe(Engine::Description<DailyChallengesThemeConfig>& d) {
  using T = DailyChallengesThemeConfig;
  d.Base<Engine::Resource>()
      .Fields<&T::localizationRootName, &T::threatTemplates, &T::petAnimation,
              &T::hideThreatsDuringMetaGameAnimations, &T::chestTemplate, &T::metagameButtonSprite,
              &T::metagameSignPostButtonSprite, &T::featureUI, &T::welcomeUI, &T::teaserUI,
              &T::noMoreChallengesUI, &T::endOfChallengesUI, &T::dontLeaveUI, &T::desperateBuyUI,
              &T::rewardUI, &T::introAnimationDuration, &T::outroAnimationDuration, &T::pregame, &T::scenery,
              &T::sceneryThreatTemplate>();
}

Engine::Asset<DailyChallengesThemeConfig> DailyChallengesThemeConfig::GetConfigById(
    DailyChallengeThemeId themeId) {
  LoadedChallengeAssets& loaded = LoadedAssets();
  // The id alone isn't enough. After Unload it is None, so a request for None would count as a
  // match and return null without logging the error.
  if (loaded.loadedConfig && loaded.loadedThemeEventId == themeId) return loaded.loadedConfig;

  // Load the new config before unloading the old one, so that shared assets stay loaded.
  const std::string name(DailyChallengeThemeNames::Name(themeId));
  auto config = Engine::Load<DailyChallengesThemeConfig>("Configurations/ThemeConfigs/DailyChallenge/" +
                                                         name + "ThemeConfig");
  // Has to come before the two assignments below, as it clears both fields. It also runs when the
  // load has failed: if UFO is loaded and Moles has no asset, UFO is unloaded too, and the next
  // request for UFO loads it again.
  Unload();
  if (!config) {
    Engine::Log::Error("No daily challenge configuration file found for the given ID '" + name + "'");
    return {};
  }
  loaded.loadedConfig = config;
  loaded.loadedThemeEventId = themeId;
  return config;
}

bool DailyChallengesThemeConfig::TryGetConfigById(DailyChallengeThemeId themeId,
                                                  Engine::Asset<DailyChallengesThemeConfig>& config) {
  // Overwrites the caller's handle even on failure, when it becomes null.
  config = GetConfigById(themeId);
  return bool(config);
}

// Clearing the handle along with the asset makes the next GetConfigById load again, instead of
// returning what was unloaded here.
void DailyChallengesThemeConfig::Unload() {
  LoadedChallengeAssets& loaded = LoadedAssets();
  Engine::Assets::Unload(loaded.loadedConfig.Get());
  loaded.loadedConfig = {};
  loaded.loadedThemeEventId = DailyChallengeThemeId::None;
}

DailyChallengesThemeConfig::ObjectTemplate DailyChallengesThemeConfig::GetRandomThreatTemplate() const {
  if (threatTemplates.empty()) {
    Engine::Log::Error(LogName() + " defines no threat templates");
    return {};
  }
  // Relies on Int leaving out its upper bound: with three templates it gets 0 and 3, while the
  // valid indices are 0 to 2. An empty list has no valid index, hence the check above.
  const int index = Engine::Random::Visuals().Int(0, static_cast<int>(threatTemplates.size()));
  return threatTemplates[static_cast<std::size_t>(index)];
}

void DailyChallenges_LocalDebugData::Describe(Engine::Description<DailyChallenges_LocalDebugData>& d) {
  using T = DailyChallenges_LocalDebugData;
  d.Base<Engine::Resource>().Fields<&T::dailyChallengeVO, &T::playerVO>();
}

Engine::Asset<DailyChallenges_LocalDebugData> DailyChallenges_LocalDebugData::Instance() {
  Engine::Asset<DailyChallenges_LocalDebugData>& debugData = LoadedAssets().debugData;
  // A failed load leaves the handle null, so the next call tries again, and logs again if that
  // fails too.
  if (!debugData) debugData = Engine::Load<DailyChallenges_LocalDebugData>(path);
  if (!debugData) Engine::Log::Error("No configuration file found.");
  return debugData;
}

void DailyChallenges_LocalDebugData::Unload() {
  Engine::Asset<DailyChallenges_LocalDebugData>& debugData = LoadedAssets().debugData;
  Engine::Assets::Unload(debugData.Get());
  debugData = {};
}

}  // namespace com::kvib::qiv::data
