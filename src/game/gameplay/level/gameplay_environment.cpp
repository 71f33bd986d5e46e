#include "game/gameplay/level/gameplay_environment.h"

#include "engine/render/sprite_renderer.h"

namespace QIV::Gameplay {

void GameplayEnvironment::Deactivate() {
  Object().Visit(false, [](const Engine::SceneObject& part) {
    if (const auto* picture = part.Get<Engine::SpriteRenderer>()) picture->Sprite()->Page().Evict();
    return true;
  });
  Object().SetActive(false);
}

}  // namespace QIV::Gameplay
