#include "game/gameplay/ui/game_mode_configuration.h"

namespace QIV::Gameplay {

ENGINE_REGISTER(GameModeConfiguration);

void GameModeConfiguration::Describe(Engine::Description<GameModeConfiguration>& d) {
  d.Base<Engine::Resource>().Fields<&GameModeConfiguration::dictionary>();
}

Engine::Asset<Engine::Sprite> GameModeConfiguration::PictureOf(GameMode mode) const {
  Engine::Asset<Engine::Sprite> picture;
  dictionary.TryGetValue(mode, picture);
  return picture;
}

}  // namespace QIV::Gameplay
