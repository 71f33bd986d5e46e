#include "game/gameplay/level/gameplay_environment.h"

namespace QIV::Gameplay {

void GameplayEnvironment::Deactivate() {
  Object().GetAllBelow(pictures);
  for (const Engine::SpriteRenderer* picture : pictures) picture->Sprite()->Page().Evict();
  pictures.clear();
  Object().SetActive(false);
}

}  // namespace QIV::Gameplay
