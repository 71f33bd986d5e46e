// Stretches a grid to the width of another rectangle, once at the start.
#pragma once
#include "engine/ui/arrangement.h"
#include "game/core/scene_behaviour.h"

namespace Vexo::UI {

class GridLayoutGroupAdjuster : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<GridLayoutGroupAdjuster>& d);
  void Started() override;

 private:
  Engine::Ref<Engine::Grid> reference;
  int elementAmountX = 1;
  Engine::Ref<Engine::Rect> targetRectTransform;
  bool useFullWidthBySpacing = false, useFullWidthBySize = false;  // if both are set, the first counts
  bool keepSizeRatio = false;                                      // wider cells are higher too
};

}  // namespace Vexo::UI
