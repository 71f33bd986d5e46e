#include "game/ui/widgets/grid_creators.h"

#include "game/core/scene_behaviour.h"

namespace Vexo::CanvasUI::GridCreators {

using Engine::Vec2;

namespace {
/// Moves its object when the player moves the scroll bar.
class PageScroller : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<PageScroller>& d) { d.Base<SceneBehaviour>(); }
  Vec2 way{0};  // how far the object moves if the bar moves from 0 to 1
  void Scroll(float part) { Engine::Rect::Of(Object())->SetAnchoredPosition(way * part); }
};
ENGINE_REGISTER(PageScroller);
}  // namespace

void RepositionGrid(Engine::Rect& contentCanvas, const std::vector<Engine::Rect*>& gridElements,
                    Engine::Scrollbar* verticalScrollBar, Engine::Scrollbar* horizontalScrollBar,
                    bool isVerticalList) {
  const int scroll = isVerticalList ? 1 : 0, line = 1 - scroll;
  const float room = contentCanvas.Length(line), seen = contentCanvas.Length(scroll);
  Vec2 next(0);  // position of the next element; y grows downwards
  float total = 0;
  for (Engine::Rect* element : gridElements) {
    const Vec2 size = element->Size();
    if (size[line] > room - next[line]) {
      next[line] = 0;
      next[scroll] = total;
    }
    element->SetAnchors({0, 1}, {0, 1});
    element->SetPivot({0, 1});
    element->SetAnchoredPosition({next.x, -next.y});
    next[line] += size[line];
    total = std::max(total, next[scroll] + size[scroll]);
  }

  contentCanvas.SetAnchoredPosition({0, 0});
  for (Engine::Scrollbar* bar : {verticalScrollBar, horizontalScrollBar}) {
    if (!bar) continue;
    bar->OnChange.RemoveAll();
    bar->SetSize(1);
    bar->SetSilently(0);
  }
  Engine::Scrollbar* bar = isVerticalList ? verticalScrollBar : horizontalScrollBar;
  if (!bar || total <= seen) return;
  bar->SetSize(seen / total);
  auto* scroller = contentCanvas.Get<PageScroller>();
  if (!scroller) scroller = &contentCanvas.Object().Add<PageScroller>();
  scroller->way = isVerticalList ? Vec2(0, total - seen) : Vec2(seen - total, 0);
  bar->OnChange.Add(Engine::Listen<&PageScroller::Scroll>(scroller));
}

}  // namespace Vexo::CanvasUI::GridCreators
