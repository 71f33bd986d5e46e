// Shows how the threat of a theme arrives on an island, for ./dev world and ./dev bench.
#pragma once
#include "gallery/island_show.h"
#include "game/metagame/events/threats/daily_challenge_threat_content.h"
#include "game/metagame/events/threats/daily_challenge_threat_spawner.h"

namespace Gallery {

class ThreatShow {
 public:
  using ThemeId = QIV::DailyChallengeThemeId;
  static std::vector<ThemeId> AllThemes();

  ThreatShow(IslandShow& island, ThemeId themeId);
  ~ThreatShow() { Engine::Destroy(&content.Object()); }
  ThreatShow(const ThreatShow&) = delete;
  ThreatShow& operator=(const ThreatShow&) = delete;

  void Leave();
  /// Where the camera flies to.
  IslandShow::Orbit Target() const;

 private:
  QIV::DailyChallenge::DailyChallengeThreatContent& content;
  std::vector<QIV::DailyChallenge::DailyChallengeThreatSpawner*> spawners;
};

}  // namespace Gallery
