// Puts particles, sprites and canvases of a screen above or below the rest of it.
#pragma once
#include "engine/render/renderer.h"
#include "game/ui/ui_container.h"

namespace Vexo::UI {

class RelativeUISortingOrder : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<RelativeUISortingOrder>& d);
  /// Gives its elements the screen's order plus the offset. Called whenever the screen opens. Content can
  /// name the screen; by default, it is the one around this object.
  void Setup(UIContainer* parent);
  void Started() override;

 private:
  Engine::Ref<UIContainer> parentContainer;
  int sortingOrderOffset = 0;
  Engine::Ref<Engine::Renderer> particles, spriteRenderer;
  Engine::Ref<Engine::Canvas> subCanvas;
};

}  // namespace Vexo::UI
