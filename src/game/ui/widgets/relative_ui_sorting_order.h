// Particles, sprites and canvases within a screen that lie above or below the rest of it.
#pragma once
#include "engine/render/renderer.h"
#include "game/ui/ui_container.h"

namespace Vexo::UI {

class RelativeUISortingOrder : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<RelativeUISortingOrder>& d);
  /// Sorts them by the screen's order and the offset. Happens by itself whenever the screen around
  /// it opens, or the one that content names.
  void Setup(UIContainer* parent);
  void Started() override;

 private:
  Engine::Ref<UIContainer> parentContainer;
  int sortingOrderOffset = 0;
  Engine::Ref<Engine::Renderer> particles, spriteRenderer;
  Engine::Ref<Engine::Canvas> subCanvas;
};

}  // namespace Vexo::UI
