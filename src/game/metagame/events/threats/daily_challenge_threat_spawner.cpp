/*
 * Keeps one spot's threat as a child object and drives it through the Animator found below this
 * object. No pointer to the threat is stored, so every later step works on whatever children are
 * there at that moment. RemoveThreat therefore clears all children, not just spawned ones.
 */
#include "game/metagame/events/threats/daily_challenge_threat_spawner.h"

#include "engine/animate/animator.h"
#include "game/events/challenge/daily_challenges_theme_config.h"
#include "game/player/islands/island_upgrade_service.h"

namespace QIV::DailyChallenge {

ENGINE_REGISTER(DailyChallengeThreatSpawner);

void DailyChallengeThreatSpawner::Describe(Engine::Description<DailyChallengeThreatSpawner>& d) {
  using Self = DailyChallengeThreatSpawner;
  d.Base<Vexo::SceneBehaviour>().Fields<&Self::overrideThreatTemplate, &Self::islandUnlockDependencyId>();
}

bool DailyChallengeThreatSpawner::WaitsForUpgrade() const {
  if (islandUnlockDependencyId.empty()) return false;
  auto& upgrades = IslandUpgradeService::Instance();
  // An id that matches no major upgrade doesn't hold the threat back.
  return upgrades.DoesUpgradeExist(islandUnlockDependencyId, /*isMajor=*/true) &&
         !upgrades.IsUpgradeUnlocked(islandUnlockDependencyId, /*isMajor=*/true);
}

void DailyChallengeThreatSpawner::SpawnThreat(DailyChallengeThemeId themeId, bool ignoreDependency) {
  if (!ignoreDependency && WaitsForUpgrade()) return;
  Engine::Asset<DailyChallengesThemeConfig> theme;
  if (!DailyChallengesThemeConfig::TryGetConfigById(themeId, theme)) return;
  // The override wins over the theme's random choice, but the theme still needs a config, or
  // nothing spawns.
  if (const auto threat = overrideThreatTemplate ? overrideThreatTemplate : theme->GetRandomThreatTemplate())
    threat.Instantiate({.parent = &Object()});
}

void DailyChallengeThreatSpawner::RemoveThreat() {
  // Runs from the last child to the first, so the remaining indexes stay valid if Destroy shortens
  // the list. With three children, i is 2, 1, 0.
  for (std::size_t i = Object().Children().size(); i-- > 0;) Engine::Destroy(Object().Children()[i].get());
}

void DailyChallengeThreatSpawner::SetWaitingForIntroduction(bool waiting) {
  for (const auto& threat : Object().Children()) threat->SetActive(!waiting);
}

void DailyChallengeThreatSpawner::SkipArrivalAnimation() {
  // Includes inactive objects, because SetWaitingForIntroduction may have deactivated the threat.
  if (auto* animator = Object().FindInSubtree<Engine::Animator>(/*inactiveToo=*/true)) animator->Play("Here");
}

void DailyChallengeThreatSpawner::SetThreatVisibility(bool visible) {
  auto* animator = Object().FindInSubtree<Engine::Animator>();
  if (!animator) return;
  // Resets the opposite trigger first, as it may still be set.
  animator->ResetTrigger(visible ? EXIT_ANIMATION_TRIGGER : RESPAWN_ANIMATION_TRIGGER);
  animator->SetTrigger(visible ? RESPAWN_ANIMATION_TRIGGER : EXIT_ANIMATION_TRIGGER);
}

}  // namespace QIV::DailyChallenge
