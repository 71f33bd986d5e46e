// A row of pages, of which one is shown at a time.
#pragma once
#include "engine/ui/value_controls.h"

namespace Engine {

/// Every active child of `content` is a page, as wide as this view. A swipe or an arrow turns the page.
class PageView : public PointerTarget {
 public:
  static void Describe(Description<PageView>& d);

  int Pages() const;
  int Page() const { return page; }
  /// Called with the new page by Jump, and whenever the view begins to move to another page.
  Event<int> OnPageChanged;

  /// Shows the page immediately, without turning.
  void Jump(int page);
  void TurnTo(int page);
  void Next() { TurnTo(page + 1); }
  void Previous() { TurnTo(page - 1); }
  /// Highlights the page's dot, but doesn't turn to the page.
  void HighlightDot(int page);

  void Started() override;
  void LateUpdate() override;
  void Disabled() override { isDragged = false; }
  bool WantsDrag(Vec2 direction) const override;
  void DragBegan(const Pointer&) override;
  void Dragged(const Pointer& pointer) override;
  void DragEnded(const Pointer& pointer) override;
  bool HandlesPressesBelow() const override { return false; }

 private:
  int NearestPage(int wanted) const;
  void PlacePages();
  Ref<SceneObject> content, dots;  // `dots`: its first child, a toggle, is copied for each page
  int page = 0;
  // In pages: what the view shows now, what it showed when the drag began, and the speed of the drag.
  float position = 0, dragStart = 0, speed = 0;
  bool isDragged = false;
};

}  // namespace Engine
