// One place on an island where a threat stands.
#pragma once
#include "engine/scene/template.h"
#include "game/core/scene_behaviour.h"
#include "game/events/challenge/daily_challenge_theme_id.h"

namespace QIV::DailyChallenge {

/// Spawns the threat as a child. The threat begins with its arrival animation: see
/// content/models/threats/Threat.tree.
class DailyChallengeThreatSpawner : public Vexo::SceneBehaviour {
 public:
  static constexpr const char* EXIT_ANIMATION_TRIGGER = "Exit";
  static constexpr const char* RESPAWN_ANIMATION_TRIGGER = "Respawn";
  static void Describe(Engine::Description<DailyChallengeThreatSpawner>& d);

  void SpawnThreat(DailyChallengeThemeId themeId, bool ignoreDependency);
  void RemoveThreat();
  /// Hides the threat until it may arrive.
  void SetWaitingForIntroduction(bool waiting);
  /// For a threat that the player has met before.
  void SkipArrivalAnimation();
  void PlayOutroAnimation() { SetThreatVisibility(false); }
  void SetThreatVisibility(bool visible);

 private:
  bool WaitsForUpgrade() const;

  Engine::Template<Engine::SceneObject> overrideThreatTemplate;  // replaces the theme's threats
  std::string islandUnlockDependencyId;                          // threats wait for this major upgrade
};

}  // namespace QIV::DailyChallenge
