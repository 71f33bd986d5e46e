#include "game/ui/widgets/grid_creators.h"

#include "game/core/scene_behaviour.h"

namespace Vexo::CanvasUI::GridCreators {

using Engine::Vec2;

namespace {
/// Moves its object when the player moves the scroll bar.
class PageScroller : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<PageScroller>& d) { d.Base<SceneBehaviour>(); }
  Vec2 distance{0};  // how far the object moves if the bar moves from 0 to 1
  void Scroll(float barValue) { Engine::Rect::Of(Object())->SetAnchoredPosition(distance * barValue); }
};
ENGINE_REGISTER(PageScroller);

/// Fills line after line, and returns the size of all lines together. `alongLine` and `acrossLines` are axes:
/// 0 is x, and 1 is y.
float ArrangeInLines(const std::vector<Engine::Rect*>& gridElements, float lineLength, int alongLine,
                     int acrossLines) {
  Vec2 next(0);  // position of the next element; y grows downwards
  float totalLength = 0;
  for (Engine::Rect* element : gridElements) {
    const Vec2 size = element->Size();
    const bool lineIsFull = size[alongLine] > lineLength - next[alongLine];
    if (lineIsFull) {
      next[alongLine] = 0;
      next[acrossLines] = totalLength;
    }
    element->SetAnchors({0, 1}, {0, 1});
    element->SetPivot({0, 1});
    element->SetAnchoredPosition({next.x, -next.y});
    next[alongLine] += size[alongLine];
    totalLength = std::max(totalLength, next[acrossLines] + size[acrossLines]);
  }
  return totalLength;
}
}  // namespace

void RepositionGrid(Engine::Rect& contentCanvas, const std::vector<Engine::Rect*>& gridElements,
                    Engine::Scrollbar* verticalScrollBar, Engine::Scrollbar* horizontalScrollBar,
                    bool isVerticalList) {
  const int scrollAxis = isVerticalList ? 1 : 0, lineAxis = 1 - scrollAxis;
  const float visibleLength = contentCanvas.Length(scrollAxis);
  const float totalLength =
      ArrangeInLines(gridElements, contentCanvas.Length(lineAxis), lineAxis, scrollAxis);

  contentCanvas.SetAnchoredPosition({0, 0});
  for (Engine::Scrollbar* bar : {verticalScrollBar, horizontalScrollBar}) {
    if (!bar) continue;
    bar->OnChange.RemoveAll();
    bar->SetSize(1);
    bar->SetSilently(0);
  }
  Engine::Scrollbar* bar = isVerticalList ? verticalScrollBar : horizontalScrollBar;
  if (!bar || totalLength <= visibleLength) return;
  bar->SetSize(visibleLength / totalLength);
  auto* scroller = contentCanvas.Get<PageScroller>();
  if (!scroller) scroller = &contentCanvas.Object().Add<PageScroller>();
  const float hiddenLength = totalLength - visibleLength;
  scroller->distance = isVerticalList ? Vec2(0, hiddenLength) : Vec2(-hiddenLength, 0);
  bar->OnChange.Add(Engine::Listen<&PageScroller::Scroll>(scroller));
}

}  // namespace Vexo::CanvasUI::GridCreators
