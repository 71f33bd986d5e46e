#include "game/gameplay/level/gameplay_environment.h"

#include "engine/render/sprite_renderer.h"

namespace QIV::Gameplay {

/// Hides the background, and removes its textures from the GPU.
void GameplayEnvironment::Deactivate() {
  Object().Visit(/*inactiveToo=*/false, [](const Engine::SceneObject& part) {
    if (const auto* renderer = part.Get<Engine::SpriteRenderer>()) renderer->Sprite()->Page().Evict();
    return true;  // visit the next part
  });
  Object().SetActive(false);
}

}  // namespace QIV::Gameplay
