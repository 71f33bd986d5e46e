#include "engine/ui/page_view.h"

#include "engine/scene/frame.h"
#include "engine/scene/template.h"
#include "engine/ui/canvas.h"

namespace Engine {

ENGINE_REGISTER(PageView);

namespace {

constexpr float turnDistance = 0.12f;  // in pages; a longer drag turns the page
constexpr float turnSpeed = 0.8f;      // pages per second; a faster drag turns the page even if it is short
constexpr float glideRate = 12;        // the remaining distance is multiplied by exp(-glideRate) each second
constexpr float endResistance = 0.4f;  // factor for drags past the first or last page

/// Calls `call` for each active child, with the number of active children before it.
template <class F>
void ForEachPage(const SceneObject& parent, F&& call) {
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
  if (content) ForEachPage(*content, [&count](SceneObject&, int) { ++count; });
  return count;
}

void PageView::Started() {
  position = static_cast<float>(page);
  PlacePages();
  HighlightDot(page);
}

int PageView::NearestPage(int wanted) const { return std::clamp(wanted, 0, std::max(Pages() - 1, 0)); }

void PageView::Jump(int wanted) {
  page = NearestPage(wanted);
  position = static_cast<float>(page);
  PlacePages();
  HighlightDot(page);
  OnPageChanged(page);
}

/// Only sets the page: LateUpdate then moves the view there.
void PageView::TurnTo(int wanted) {
  const int newPage = NearestPage(wanted);
  if (newPage == page) return;
  page = newPage;
  HighlightDot(page);
  OnPageChanged(page);
}

/// Also copies the first dot until there is one for each page.
void PageView::HighlightDot(int highlighted) {
  if (!dots || dots->Children().empty()) return;
  const auto dotCount = static_cast<std::size_t>(std::max(Pages(), 1));
  while (dots->Children().size() < dotCount) Instantiate(*dots->Children()[0], {.parent = dots.Get()});
  for (std::size_t i = 0; i < dots->Children().size(); ++i) {
    SceneObject& dot = *dots->Children()[i];
    dot.SetActive(i < dotCount);
    if (auto* toggle = dot.Get<Toggle>()) toggle->SetSilently(static_cast<int>(i) == highlighted);
  }
}

/// Places the pages side by side, so that the view shows `position`.
void PageView::PlacePages() {
  if (!content) return;
  const float width = Rect::Of(Object())->Width();
  ForEachPage(*content, [&](SceneObject& child, int i) {
    Rect* rect = Rect::Of(child);
    if (!rect) return;
    const Vec2 anchored((static_cast<float>(i) - position) * width, rect->AnchoredPosition().y);
    if (rect->AnchoredPosition() != anchored) rect->SetAnchoredPosition(anchored);
  });
}

/// Unless the view is dragged, glides towards the current page.
void PageView::LateUpdate() {
  if (!isDragged) {
    const float distance = static_cast<float>(page) - position;
    position = std::fabs(distance) < 0.001f
                   ? static_cast<float>(page)
                   : position + distance * (1 - std::exp(-glideRate * Frame::UnscaledDelta()));
  }
  PlacePages();
}

bool PageView::WantsDrag(Vec2 direction) const {
  return !isDragged && std::fabs(direction.x) > std::fabs(direction.y) && Pages() > 1;
}

void PageView::DragBegan(const Pointer&) {
  isDragged = true;
  dragStart = position;
  speed = 0;
}

void PageView::Dragged(const Pointer& pointer) {
  const float pageWidth = Rect::Of(Object())->Width() * Rect::Of(Object())->GetCanvas()->PixelsPerUnit();
  if (pageWidth <= 0) return;
  float movement = -pointer.movement.x / pageWidth;  // in pages
  const bool isAtEnd =
      (position <= 0 && movement < 0) || (position >= static_cast<float>(Pages() - 1) && movement > 0);
  if (isAtEnd) movement *= endResistance;
  position += movement;
  if (const float passed = Frame::UnscaledDelta(); passed > 0)
    speed = Lerp(speed, movement / passed, 0.5f);  // averages the last frames
}

void PageView::DragEnded(const Pointer& pointer) {
  isDragged = false;
  if (pointer.movement == Vec2(0)) speed = 0;  // the finger had stopped before the release
  const float distance = position - dragStart;
  if (distance > turnDistance || speed > turnSpeed)
    Next();
  else if (distance < -turnDistance || speed < -turnSpeed)
    Previous();
}

}  // namespace Engine
