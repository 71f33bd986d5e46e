// The threats of a daily challenge on one island.
#pragma once
#include "engine/scene/template.h"
#include "game/events/challenge/daily_challenge_vo.h"
#include "game/metagame/events/threats/daily_challenge_threat_content.h"
#include "game/metagame/islands/i_island_threats.h"

namespace QIV::DailyChallenge {

class DailyChallengeThreatSpawner;

struct DailyChallengeThemeIdSpawnPointsPair {
  static void Describe(Engine::Description<DailyChallengeThemeIdSpawnPointsPair>& d);
  DailyChallengeThemeId themeId = DailyChallengeThemeId::None;
  Engine::Template<DailyChallengeThreatContent> spawnPointsTemplate;
};

/// Part of every island (content/game/islands/Threats.tree). Threats are only shown on the island that
/// the challenge has chosen. They stay until the theme's outro, or until the challenge fails or ends.
class DailyChallengeThreatController : public Vexo::SceneBehaviour, public Metagame::IIslandThreats {
 public:
  using ThemeId = DailyChallengeThemeId;
  using PetId = Backend::Data::PetData::PetId;
  static void Describe(Engine::Description<DailyChallengeThreatController>& d);

  /// Plays the outro if one is due, else the introduction.
  void TriggerContent() override;
  /// Does nothing if the theme's threats must stay visible during the island's animations.
  void SetThreatVisibility(bool visible) override;
  PetId ThreatenedPet() const override;
  /// Null if there is no threat, or if the threat uses the island's own spawn points.
  DailyChallengeThreatContent* ThreatContent() const { return threatContent.Get(); }

  /// Spawns the current threat if it belongs on this island and isn't there yet.
  void Init();
  void SpawnIslandThreat(ThemeId themeId);
  /// Creates and returns the theme's spawn points. If the theme has no template for them, returns the
  /// island's own.
  Engine::SceneObject* CreateSpawnPoints(ThemeId themeId);
  void SpawnThreatObjects(ThemeId themeId, bool ignoreDependencies);
  void RemoveThreatObjects();
  /// Removes only the spawn points that came with the theme's template.
  void RemoveSpawnpoints();
  void SetThreatSpawnerVisibility(bool visible);
  /// Removes the threat. If the challenge has another theme, spawns the next threat.
  void ThreatRemovalNeedsToHappen();

  void Created() override;
  void Enabled() override;

 private:
  std::vector<DailyChallengeThreatSpawner*> Spawners(bool switchedOffToo = false) const;
  bool IsThreatened() const;
  bool IsIntroduced() const;
  bool HasThreat() const { return spawnedThemeId != ThemeId::None; }
  void RemoveThreat();
  void RemoveOutdatedThreat();
  void ShowKnownThreat();
  void PrepareThreatToArrive();
  void SetWaitingForIntroduction(bool waiting);
  void LetThreatArrive() { SetWaitingForIntroduction(false); }
  void SkipArrivalAnimation();
  void PlayIntroduction();
  void IntroduceWithoutFlight();
  void PlayOutro();
  void LetThreatLeave();
  void ToggleThreatenedPet(bool threatened);
  void CalmThreatenedPet() { ToggleThreatenedPet(false); }
  void OnDailyChallengeEnded(const DailyChallengeVO&);
  void OnRemotePlayerDataAdopted();

  std::vector<DailyChallengeThemeIdSpawnPointsPair> spawnpointTemplates;  // only a theme's first entry counts
  Engine::Ref<Engine::SceneObject> places;                                // where a theme's spawn points go
  Engine::Ref<Engine::SceneObject> spawnpointsRoot;                       // for themes without a template
  float secondsUntilPetIsFree = 0;                                        // after the outro has begun
  Engine::Ref<DailyChallengeThreatContent> threatContent;
  ThemeId spawnedThemeId = ThemeId::None;
};

}  // namespace QIV::DailyChallenge
