// Pages side by side, one at a time.
#pragma once
#include "engine/ui/value_controls.h"

namespace Engine {

/// Every active child of `content` is a page as wide as this. A swipe or an arrow turns to the next one.
class PageView : public PointerTarget {
 public:
  static void Describe(Description<PageView>& d);

  int Pages() const;
  int Page() const { return page; }
  /// Told whenever a jump sets a page, or a swipe or arrow starts to turn to one.
  Event<int> OnPageChanged;

  /// Shows it at once.
  void Jump(int page);
  void TurnTo(int page);
  void Next() { TurnTo(page + 1); }
  void Previous() { TurnTo(page - 1); }
  /// In the indicator alone.
  void Mark(int page);

  void Started() override;
  void LateUpdate() override;
  void Disabled() override { held = false; }
  bool WantsDrag(Vec2 direction) const override;
  void DragBegan(const Pointer&) override;
  void Dragged(const Pointer& pointer) override;
  void DragEnded(const Pointer& pointer) override;
  bool StandsForAllBelow() const override { return false; }

 private:
  void Place();
  Ref<SceneObject> content, dots;  // the indicator's first child is copied for each page; they are toggles
  int page = 0;
  float at = 0, heldFrom = 0, speed = 0;  // in pages
  bool held = false;
};

}  // namespace Engine
