// Draws a sprite at the position of its object.
#pragma once
#include "engine/render/renderer.h"

namespace Engine {

class SpriteRenderer : public Renderer {
 public:
  static void Describe(Description<SpriteRenderer>& d) {
    d.Base<Renderer>().Fields<&SpriteRenderer::sprite>();
  }

  const Asset<Engine::Sprite>& Sprite() const { return sprite; }
  void SetSprite(Asset<Engine::Sprite> value) { sprite = std::move(value); }

  void Draw(DrawList& list) override;

 private:
  Asset<Engine::Sprite> sprite;
};

}  // namespace Engine
