/*
 * Looks up objective pictures in dictionaries that are filled as described fields, and refines the
 * choice for animals by scanning the rack's bubbles.
 */
#include "game/gameplay/ui/game_mode_configuration.h"

namespace QIV::Gameplay {

ENGINE_REGISTER(GameModeConfiguration);

void GameModeConfiguration::Describe(Engine::Description<GameModeConfiguration>& d) {
  using G = GameModeConfiguration;
  d.Base<Engine::Resource>().Fields<&G::dictionary, &G::reached, &G::animals, &G::freedAnimals>();
}

Engine::Asset<Engine::Sprite> GameModeConfiguration::PictureOf(GameMode mode, const RackData* rack) const {
  Engine::Asset<Engine::Sprite> picture;
  dictionary.TryGetValue(mode, picture);
  if (mode != GameMode::RescueAnimals || !rack) return picture;
  // The mode's own picture shows the smallest kind of animal. `animals` has the pictures of the larger ones.
  for (const BubbleData& bubble : rack->Content()) {
    Engine::Asset<Engine::Sprite> animal;
    // Bubbles without an entry are skipped, so a rack with none of the larger animals keeps the
    // mode's own picture.
    if (!animals.TryGetValue(bubble.BubbleType(), animal)) continue;
    // Only widths count, and a tie keeps the earlier picture: from 80, widths 120, 100 and 120
    // select the first 120.
    if (!picture || animal->Size().x > picture->Size().x) picture = animal;
  }
  return picture;
}

Engine::Asset<Engine::Sprite> GameModeConfiguration::ReachedPictureOf(GameMode mode,
                                                                      const RackData* rack) const {
  Engine::Asset<Engine::Sprite> picture;
  // An entry in `reached` wins whatever the rack holds. Only without one does the rack matter.
  return reached.TryGetValue(mode, picture) ? picture : PictureOf(mode, rack);
}

Engine::Asset<Engine::Sprite> GameModeConfiguration::FreedPictureOf(BubbleType animal) const {
  Engine::Asset<Engine::Sprite> picture;
  freedAnimals.TryGetValue(animal, picture);
  return picture;
}

}  // namespace QIV::Gameplay
