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
    searchedCanvas = &canvas;
    Inherited inherited;
    InheritFrom(canvas.Object().Parent(), inherited);
    SearchTree(canvas.Object(), inherited);
  }

 private:
  /// What an object inherits from its parents.
  struct Inherited {
    bool canBeHit = false;          // the canvas has a HitTest, and no CanvasGroup lets taps pass through
    bool belongsToControl = false;  // a parent handles presses on the object
  };

  /// Updates `inherited` for `parent` and all objects above it, from the root downwards. Ignores their Crops.
  static void InheritFrom(const SceneObject* parent, Inherited& inherited) {
    if (!parent) return;
    InheritFrom(parent->Parent(), inherited);
    const Rect* rect = Rect::Of(*parent);
    if (!rect) return;
    UpdateCanBeHit(*rect, inherited);
    UpdateBelongsToControl(*rect, inherited);
  }
  static void UpdateCanBeHit(const Rect& rect, Inherited& inherited) {
    if (const Canvas* canvas = rect.ownCanvas.Get())
      if (const HitTest* test = canvas->hitTest.Get()) inherited.canBeHit = test->ActiveAndEnabled();
    if (const CanvasGroup* group = rect.canvasGroup.Get(); group && group->IsEnabled() && !group->TakesHits())
      inherited.canBeHit = false;
  }
  static void UpdateBelongsToControl(const Rect& rect, Inherited& inherited) {
    if (const PointerTarget* target = rect.pointerTarget.Get(); target && target->HandlesPressesBelow())
      inherited.belongsToControl = true;
  }

  void SearchTree(const SceneObject& object, Inherited inherited) {
    if (!object.Active()) return;
    Rect* rect = Rect::Of(object);
    Inherited inheritedByChildren = inherited;
    bool childrenAreVisible = true;  // at the pixel
    if (rect) {
      // An inner canvas is skipped if it is searched separately, or not visible.
      if (const Canvas* inner = rect->ownCanvas.Get(); inner && inner != searchedCanvas)
        if (inner->SortsItself() || !inner->ActiveAndEnabled()) return;
      UpdateCanBeHit(*rect, inherited);
      inheritedByChildren = inherited;
      UpdateBelongsToControl(*rect, inheritedByChildren);
      const Crop* crop = rect->crop.Get();
      childrenAreVisible = !crop || !crop->IsEnabled() || ContainsPixel(*rect);
    }
    const auto& children = object.Children();
    if (childrenAreVisible)  // the last child is the topmost
      for (std::size_t i = children.size(); i-- > 0;) SearchTree(*children[i], inheritedByChildren);
    if (rect && inherited.canBeHit && TakesHits(*rect, inherited) && ContainsPixel(*rect))
      hits.push_back({const_cast<SceneObject*>(&object)});
  }
  /// Whether the object itself has something to hit: a control, an image, or a text that asks for it.
  static bool TakesHits(const Rect& rect, const Inherited& inherited) {
    const PointerTarget* target = rect.pointerTarget.Get();
    if (target && target->ActiveAndEnabled()) return true;
    const Graphic* graphic = rect.graphic.Get();
    return graphic && graphic->ActiveAndEnabled() &&
           graphic->Hits().value_or(graphic->TakesHitsByDefault() && !inherited.belongsToControl);
  }
  bool ContainsPixel(const Rect& rect) const { return const_cast<Rect&>(rect).Contains(pixel, camera); }

  Vec2 pixel;
  std::vector<UIHit>& hits;
  const Camera* camera = nullptr;
  const Canvas* searchedCanvas = nullptr;
};

namespace {

/// Whether canvas `a` is drawn over canvas `b`.
bool IsDrawnOver(const Canvas* a, const Canvas* b) {
  const Camera *cameraA = a->Outermost()->GetCamera(), *cameraB = b->Outermost()->GetCamera();
  if (cameraA != cameraB) {
    if (!cameraA || !cameraB) return !cameraA;  // a canvas without a camera is drawn last
    if (cameraA->Depth() != cameraB->Depth()) return cameraA->Depth() > cameraB->Depth();
    return cameraA->Object().HierarchyIndex() > cameraB->Object().HierarchyIndex();
  }
  if (a->SortingLayer() != b->SortingLayer()) return a->SortingLayer() > b->SortingLayer();
  if (a->Order() != b->Order()) return a->Order() > b->Order();
  // How much nearer to the camera `a` is.
  const float lead = cameraA ? cameraA->View().Distance(b->GetTransform().Position()) -
                                   cameraA->View().Distance(a->GetTransform().Position())
                             : 0;
  if (std::fabs(lead) > 0.001f) return lead > 0;
  return a->Object().HierarchyIndex() > b->Object().HierarchyIndex();
}

/// Lists that each search fills again, so that taps rarely allocate memory.
struct SearchBuffers {
  std::vector<const Canvas*> canvases;
  std::vector<std::pair<float, SceneObject*>> volumes;  // with their distances
};

constexpr std::size_t usualHits = 16;  // memory is reserved for this many

/// Adds the objects whose Volume the main camera sees at this pixel, the nearest first.
void AddHitVolumes(Vec2 pixel, std::vector<UIHit>& hits) {
  const Camera* camera = Camera::Main();
  if (!camera || Volume::All().empty()) return;
  const Ray ray = camera->RayThrough(pixel);
  auto& hitVolumes = State::Get<SearchBuffers>().volumes;
  hitVolumes.clear();
  hitVolumes.reserve(usualHits);
  for (const Volume* volume : Volume::All())
    if (camera->ShownLayers().Has(volume->Object().Layer()))
      if (const auto distance = volume->Hit(ray)) hitVolumes.emplace_back(*distance, &volume->Object());
  std::sort(hitVolumes.begin(), hitVolumes.end(), [](auto& a, auto& b) {
    return a.first != b.first ? a.first < b.first : a.second->HierarchyIndex() < b.second->HierarchyIndex();
  });
  for (const auto& [distance, object] : hitVolumes) hits.push_back({.object = object, .inWorld = true});
}

}  // namespace

/// Fills `hits` with all objects that a tap at this pixel can hit, the topmost first.
void UIEvents::HitsAt(Vec2 pixel, std::vector<UIHit>& hits) {
  hits.clear();
  hits.reserve(usualHits);
  auto& visibleCanvases = State::Get<SearchBuffers>().canvases;
  visibleCanvases.clear();
  for (const Canvas* canvas : Canvas::All()) {
    const Camera* camera = canvas->Outermost()->GetCamera();
    if (canvas->SeenBy(camera) && (!camera || camera->ActiveAndEnabled())) visibleCanvases.push_back(canvas);
  }
  std::sort(visibleCanvases.begin(), visibleCanvases.end(), IsDrawnOver);
  HitFinder finder(pixel, hits);
  for (const Canvas* canvas : visibleCanvases) finder.Search(*canvas);
  AddHitVolumes(pixel, hits);
}

}  // namespace Engine
