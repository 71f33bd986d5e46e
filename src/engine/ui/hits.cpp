// Finds the objects at a point of the screen.
#include "engine/base/state.h"
#include "engine/render/stage.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"
#include "engine/ui/ui_events.h"
#include "engine/ui/volume.h"

namespace Engine {

/// Searches a canvas, starting with its topmost objects.
class HitFinder {
 public:
  HitFinder(Vec2 pixel, std::vector<UIHit>& hits) : pixel(pixel), hits(hits) {}

  void Search(const Canvas& canvas) {
    camera = canvas.Outermost()->GetCamera();
    self = &canvas;
    Way way;
    Pass(canvas.Object().Parent(), way);
    Search(canvas.Object(), way);
  }

 private:
  /// What the search for hits knows about an object.
  struct Way {
    bool open = false;     // taps can hit the object
    bool claimed = false;  // a parent handles presses on the object
  };

  /// Updates `way` for all objects from the root down to `object`. Ignores Crop behaviours.
  void Pass(const SceneObject* object, Way& way) const {
    if (!object) return;
    Pass(object->Parent(), way);
    const Rect* rect = Rect::Of(*object);
    if (!rect) return;
    Enter(*rect, way);
    Descend(*rect, way);
  }
  static void Enter(const Rect& rect, Way& way) {
    if (const Canvas* canvas = rect.ownCanvas.Get())
      if (const HitTest* test = canvas->hitTest.Get()) way.open = test->ActiveAndEnabled();
    if (const CanvasGroup* group = rect.group.Get(); group && group->IsEnabled() && !group->TakesHits())
      way.open = false;
  }
  bool Descend(const Rect& rect, Way& way) const {
    if (const PointerTarget* target = rect.target.Get(); target && target->HandlesPressesBelow())
      way.claimed = true;
    const Crop* crop = rect.crop.Get();
    return !crop || !crop->IsEnabled() || Touches(rect);
  }
  bool Touches(const Rect& rect) const { return const_cast<Rect&>(rect).Contains(pixel, camera); }

  void Search(const SceneObject& object, Way way) {
    if (!object.Active()) return;
    Rect* rect = Rect::Of(object);
    Way below = way;
    bool reached = true;
    if (rect) {
      if (const Canvas* own = rect->ownCanvas.Get(); own && own != self)
        if (own->SortsItself() || !own->ActiveAndEnabled()) return;
      Enter(*rect, way);
      below = way;
      reached = Descend(*rect, below);
    }
    const auto& children = object.Children();
    if (reached)
      for (std::size_t i = children.size(); i-- > 0;) Search(*children[i], below);
    if (rect && way.open && Takes(*rect, way) && Touches(*rect))
      hits.push_back({const_cast<SceneObject*>(&object)});
  }
  static bool Takes(const Rect& rect, const Way& way) {
    if (const PointerTarget* target = rect.target.Get(); target && target->ActiveAndEnabled()) return true;
    const Graphic* graphic = rect.graphic.Get();
    return graphic && graphic->ActiveAndEnabled() &&
           graphic->Hits().value_or(graphic->TakesHitsByDefault() && !way.claimed);
  }

  Vec2 pixel;
  std::vector<UIHit>& hits;
  const Camera* camera = nullptr;
  const Canvas* self = nullptr;
};

namespace {

/// Whether canvas `a` is drawn over canvas `b`.
bool LiesAbove(const Canvas* a, const Canvas* b) {
  const Camera *seesA = a->Outermost()->GetCamera(), *seesB = b->Outermost()->GetCamera();
  if (seesA != seesB) {
    if (!seesA || !seesB) return !seesA;
    if (seesA->Depth() != seesB->Depth()) return seesA->Depth() > seesB->Depth();
    return seesA->Object().HierarchyIndex() > seesB->Object().HierarchyIndex();
  }
  if (a->SortingLayer() != b->SortingLayer()) return a->SortingLayer() > b->SortingLayer();
  if (a->Order() != b->Order()) return a->Order() > b->Order();
  const float nearer = seesA ? seesA->View().Distance(b->GetTransform().Position()) -
                                   seesA->View().Distance(a->GetTransform().Position())
                             : 0;
  if (std::fabs(nearer) > 0.001f) return nearer > 0;
  return a->Object().HierarchyIndex() > b->Object().HierarchyIndex();
}

struct Found {
  std::vector<const Canvas*> canvases;
  std::vector<std::pair<float, SceneObject*>> volumes;  // with their distances
};

constexpr std::size_t usualHits = 16;  // memory is reserved for this many, so that taps rarely allocate any

void AddVolumes(Vec2 pixel, std::vector<UIHit>& hits) {
  const Camera* camera = Camera::Main();
  if (!camera || Volume::All().empty()) return;
  const Ray ray = camera->RayThrough(pixel);
  auto& found = State::Part<Found>().volumes;
  found.clear();
  found.reserve(usualHits);
  for (const Volume* volume : Volume::All())
    if (camera->ShownLayers().Has(volume->Object().Layer()))
      if (const auto distance = volume->Hit(ray)) found.emplace_back(*distance, &volume->Object());
  std::sort(found.begin(), found.end(), [](auto& a, auto& b) {
    return a.first != b.first ? a.first < b.first : a.second->HierarchyIndex() < b.second->HierarchyIndex();
  });
  for (const auto& [distance, object] : found) hits.push_back({.object = object, .inWorld = true});
}

}  // namespace

void UIEvents::HitsAt(Vec2 pixel, std::vector<UIHit>& hits) {
  hits.clear();
  hits.reserve(usualHits);
  auto& shown = State::Part<Found>().canvases;
  shown.clear();
  for (const Canvas* canvas : Canvas::All()) {
    const Camera* camera = canvas->Outermost()->GetCamera();
    if (canvas->SeenBy(camera) && (!camera || camera->ActiveAndEnabled())) shown.push_back(canvas);
  }
  std::sort(shown.begin(), shown.end(), LiesAbove);
  HitFinder finder(pixel, hits);
  for (const Canvas* canvas : shown) finder.Search(*canvas);
  AddVolumes(pixel, hits);
}

}  // namespace Engine
