#include "engine/ui/page_view.h"

#include "engine/scene/frame.h"
#include "engine/scene/template.h"
#include "engine/ui/canvas.h"

namespace Engine {

ENGINE_REGISTER(PageView);

namespace {

constexpr float turnFrom = 0.12f;  // in pages; a longer drag turns the page
constexpr float flick = 0.8f;      // pages per second; a faster drag turns the page even if it is short
constexpr float turning = 12;      // the remaining distance is multiplied by exp(-turning) each second

template <class F>
void ForEachActive(const SceneObject& parent, F&& call) {
  int i = 0;
  for (auto& child : parent.Children())
    if (child->Alive() && child->ActiveSelf()) call(*child, i++);
}

}  // namespace

void PageView::Describe(Description<PageView>& d) {
  d.Base<PointerTarget>()
      .Needs<Rect>()
      .Needs<Crop>()
      .Fields<&PageView::content, &PageView::dots, &PageView::page, &PageView::OnPageChanged>()
      .Operations<&PageView::Next, &PageView::Previous, &PageView::Jump, &PageView::TurnTo>();
}

int PageView::Pages() const {
  int count = 0;
  if (content) ForEachActive(*content, [&count](SceneObject&, int) { ++count; });
  return count;
}

void PageView::Started() {
  at = static_cast<float>(page);
  Place();
  Mark(page);
}

void PageView::Jump(int wanted) {
  page = std::clamp(wanted, 0, std::max(Pages() - 1, 0));
  at = static_cast<float>(page);
  Place();
  Mark(page);
  OnPageChanged(page);
}

void PageView::TurnTo(int wanted) {
  const int now = std::clamp(wanted, 0, std::max(Pages() - 1, 0));
  if (now == page) return;
  page = now;
  Mark(page);
  OnPageChanged(page);
}

void PageView::Mark(int marked) {
  if (!dots || dots->Children().empty()) return;
  const auto wanted = static_cast<std::size_t>(std::max(Pages(), 1));
  while (dots->Children().size() < wanted) Instantiate(*dots->Children()[0], {.parent = dots.Get()});
  for (std::size_t i = 0; i < dots->Children().size(); ++i) {
    SceneObject& dot = *dots->Children()[i];
    dot.SetActive(i < wanted);
    if (auto* toggle = dot.Get<Toggle>()) toggle->SetSilently(static_cast<int>(i) == marked);
  }
}

void PageView::Place() {
  if (!content) return;
  const float width = Rect::Of(Object())->Width();
  ForEachActive(*content, [&](SceneObject& child, int i) {
    Rect* rect = Rect::Of(child);
    if (!rect) return;
    const Vec2 place((static_cast<float>(i) - at) * width, rect->AnchoredPosition().y);
    if (rect->AnchoredPosition() != place) rect->SetAnchoredPosition(place);
  });
}

void PageView::LateUpdate() {
  if (!held) {
    const float way = static_cast<float>(page) - at;
    at = std::fabs(way) < 0.001f ? static_cast<float>(page)
                                 : at + way * (1 - std::exp(-turning * Frame::UnscaledDelta()));
  }
  Place();
}

bool PageView::WantsDrag(Vec2 direction) const {
  return !held && std::fabs(direction.x) > std::fabs(direction.y) && Pages() > 1;
}

void PageView::DragBegan(const Pointer&) {
  held = true;
  heldFrom = at;
  speed = 0;
}

void PageView::Dragged(const Pointer& pointer) {
  const float width = Rect::Of(Object())->Width() * Rect::Of(Object())->GetCanvas()->PixelsPerUnit();
  if (width <= 0) return;
  float by = -pointer.movement.x / width;
  if ((at <= 0 && by < 0) || (at >= static_cast<float>(Pages() - 1) && by > 0)) by *= 0.4f;
  at += by;
  if (const float passed = Frame::UnscaledDelta(); passed > 0) speed = Lerp(speed, by / passed, 0.5f);
}

void PageView::DragEnded(const Pointer& pointer) {
  held = false;
  if (pointer.movement == Vec2(0)) speed = 0;
  const float drawn = at - heldFrom;
  if (drawn > turnFrom || speed > flick)
    Next();
  else if (drawn < -turnFrom || speed < -flick)
    Previous();
}

}  // namespace Engine
