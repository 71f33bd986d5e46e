/*
 * Puts the threat of a theme on an island, with a pet that reacts to it. The constructor does all
 * the building: it loads the content, moves it into place, lets the spawners act and adds the pet.
 * Leave later uses the spawners collected there, and Target reads the camera's view from the same
 * content.
 */
#include "gallery/threat_show.h"

#include "engine/animate/animator.h"
#include "game/events/challenge/daily_challenges_theme_config.h"
#include "game/metagame/events/threats/daily_challenge_threated_pet_controller.h"
#include "game/metagame/pets/pet_animation.h"

namespace Gallery {

std::vector<ThreatShow::ThemeId> ThreatShow::AllThemes() {
  std::vector<ThemeId> themes;
  // Counts through the enum's numbers, both ends included, so it relies on there being no gaps
  // between them.
  for (auto id = int(ThemeId::UFO); id <= int(ThemeId::KrakenDogbeard); ++id) themes.push_back(ThemeId(id));
  return themes;
}

// The theme's name is part of the path, so a renamed theme needs a renamed template.
ThreatShow::ThreatShow(IslandShow& island, ThemeId themeId)
    : content(Engine::Template<QIV::DailyChallenge::DailyChallengeThreatContent>::Load(
                  "threats/contents/" + std::string(Engine::NamesOf<ThemeId>::Name(themeId)))
                  .Instantiate({.parent = &island.Root()})) {
  content.MoveToPlaces(*island.Root().Find("Visuals/Threats/Places"));
  content.Object().FindAllInSubtree(spawners);
  // The spawners start only after the content has been moved to the island's places.
  for (auto* spawner : spawners) spawner->SpawnThreat(themeId, /*ignoreDependency=*/true);

  auto& marker = *content.Object().FindInSubtree<QIV::DailyChallenge::DailyChallengeThreatedPetController>();
  // The pet becomes a child of the marker, and so follows its position.
  const auto& pet = Engine::Instantiate(Engine::Load<Engine::ObjectTree>("pets/models/Pet20")->Root(),
                                        {.parent = &marker.Object()});
  const auto theme = QIV::DailyChallengesThemeConfig::GetConfigById(themeId);
  pet.FindInSubtree<Engine::Animator>()->Set(
      QIV::Metagame::AnimationParameterExtension::ToGCFreeString(theme->PetAnimation()), true);
}

void ThreatShow::Leave() {
  // Only starts the outro. The content stays until the destructor destroys it.
  for (auto* spawner : spawners) spawner->PlayOutroAnimation();
}

IslandShow::Orbit ThreatShow::Target() const {
  const auto& target = content.CameraTarget();
  return {.around = target.GetTransform().Position(),
          .turn = target.YAngle(),
          .pitch = target.XAngleOverride(),
          .distance = target.DistanceOverride()};
}

}  // namespace Gallery
