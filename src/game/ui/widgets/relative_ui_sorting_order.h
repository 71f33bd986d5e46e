// Puts particles, sprites and canvases of a screen above or below the rest of it.
#pragma once
#include "engine/render/renderer.h"
#include "game/ui/ui_container.h"

namespace Vexo::UI {

class RelativeUISortingOrder : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<RelativeUISortingOrder>& d);
  /// Gives particles, sprite and canvas the screen's sorting order plus an offset. Called whenever the screen
  /// opens.
  void Setup(UIContainer* parent);
  void Started() override;

 private:
  Engine::Ref<UIContainer> parentContainer;
  int sortingOrderOffset = 0;
  Engine::Ref<Engine::Renderer> particles, spriteRenderer;
  Engine::Ref<Engine::Canvas> subCanvas;
};

}  // namespace Vexo::UI
