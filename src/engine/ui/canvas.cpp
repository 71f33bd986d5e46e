#include "engine/ui/canvas.h"

#include "engine/base/state.h"
#include "engine/render/screen.h"
#include "engine/ui/graphic.h"
#include "engine/ui/ui_events.h"

namespace Engine {

ENGINE_REGISTER(Canvas, CanvasGroup, Crop);

void Canvas::Describe(Description<Canvas>& d) {
  d.Base<Drawable>()
      .Needs<Rect>()
      .Fields<&Canvas::camera, &Canvas::distance, &Canvas::sorting, &Canvas::order, &Canvas::sortsItself>();
}
void CanvasGroup::Describe(Description<CanvasGroup>& d) {
  d.Base<Behaviour>().Needs<Rect>().Fields<&CanvasGroup::alpha, &CanvasGroup::hits>();
}
void Crop::Describe(Description<Crop>& d) { d.Base<Behaviour>().Needs<Rect>(); }

void Canvas::Attached() {
  Rect::Of(Object())->ownCanvas = this;
  ILayout::MarkChanged();
}
void CanvasGroup::Attached() { Rect::Of(Object())->canvasGroup = this; }
void Crop::Attached() { Rect::Of(Object())->crop = this; }

Canvas::~Canvas() { ILayout::MarkChanged(); }

// Position ------------------------------------------------------------------------------------------------

/// Returns all values on which the canvas's size and transform depend. FollowCamera compares them with those
/// of the last update.
Canvas::TransformInputs Canvas::CurrentTransformInputs() const {
  TransformInputs inputs;
  inputs.pivot = Rect::Of(Object())->Pivot();
  if (const SceneObject* parent = Object().Parent()) inputs.parentVersion = parent->GetTransform().Version();
  if (const Camera* c = camera.Get()) {
    inputs.camera = c;
    inputs.cameraVersion = c->GetTransform().Version();
    inputs.halfHeight = c->HalfHeight();
    inputs.fieldOfView = c->FieldOfView();
    inputs.distance = distance;
    inputs.width = c->Width();
    inputs.height = c->Height();
  } else {
    inputs.width = Screen::Width();
    inputs.height = Screen::Height();
  }
  return inputs;
}

/// Updates the canvas's size and transform if its camera, its parent or the screen has changed.
void Canvas::FollowCamera() {
  if (CurrentTransformInputs() == transformInputs) return;
  transformInputs = CurrentTransformInputs();
  UpdateTransform();  // may call FollowCamera, which then does nothing, as `transformInputs` is up to date
}

/// Makes the canvas fill the view of its camera or, without a camera, the screen.
void Canvas::UpdateTransform() {
  const Vec2 viewPixels(transformInputs.width, transformInputs.height);
  // The largest scale at which a canvas of the minimum size fits into the view.
  pixelsPerUnit = std::min(viewPixels.x / minimumSize.x, viewPixels.y / minimumSize.y);
  if (const Vec2 newSize = viewPixels / pixelsPerUnit; newSize != size) {
    size = newSize;
    ILayout::MarkChanged();
  }
  // Without a camera, world positions are pixels.
  Vec3 position(transformInputs.pivot * viewPixels, 0);
  Quat rotation(1, 0, 0, 0);
  float scale = pixelsPerUnit;
  if (const Camera* c = transformInputs.camera) {
    const float halfViewHeight =  // at the canvas's distance from the camera
        c->FieldOfView() > 0 ? std::tan(glm::radians(c->FieldOfView() / 2)) * distance : c->HalfHeight();
    scale = 2 * halfViewHeight / size.y;  // makes the canvas as high as the view
    rotation = c->GetTransform().Rotation();
    // The position is that of the pivot. The middle of the canvas lies straight ahead of the camera.
    position = c->GetTransform().Position() +
               rotation * Vec3((transformInputs.pivot - 0.5f) * size * scale, distance);
  }
  Vec3 localScale(scale);
  if (const SceneObject* parent = Object().Parent()) {
    const Transform& parentTransform = parent->GetTransform();
    position = parentTransform.PointToLocal(position);
    rotation = glm::inverse(parentTransform.Rotation()) * rotation;
    localScale /= parentTransform.Scale();
  }
  GetTransform().PlaceByLayout(position, rotation, localScale);
}

Vec2 Canvas::Size() {
  Canvas* outermost = Outermost();
  if (outermost != this) return Rect::Of(Object())->Size();
  return size;
}

float Canvas::PixelsPerUnit() { return Outermost()->pixelsPerUnit; }

namespace {
struct ActiveCanvases {
  std::vector<const Canvas*> list;
};
}  // namespace

const std::vector<const Canvas*>& Canvas::All() { return State::Get<ActiveCanvases>().list; }

void Canvas::Enabled() {
  Drawable::Enabled();
  transformInputs = {};  // makes FollowCamera update the canvas, as a pool may have moved it
  State::Get<ActiveCanvases>().list.push_back(this);
  UIEvents::Start();
}
void Canvas::Disabled() {
  Drawable::Disabled();
  std::erase(State::Get<ActiveCanvases>().list, this);
}

// Drawing -------------------------------------------------------------------------------------------------

/// What an object inherits from its parents while it is drawn.
struct Canvas::Inherited {
  float alpha = 1;
  const Crop* crop = nullptr;

  void ApplyCanvasGroup(const Rect& rect) {
    if (CanvasGroup* group = rect.canvasGroup.Get(); group && group->IsEnabled()) alpha *= group->Alpha();
  }
  void ApplyCrop(const Rect& rect) {
    if (Crop* own = rect.crop.Get(); own && own->IsEnabled()) {
      own->UpdateVisibleArea(crop);
      crop = own;
    }
  }
  /// Returns what a canvas inherits from its parents: their opacity, but no Crop.
  static Inherited FromParents(const SceneObject* parent) {
    if (!parent) return {};
    Inherited inherited = FromParents(parent->Parent());
    if (const Rect* rect = Rect::Of(*parent)) inherited.ApplyCanvasGroup(*rect);
    return inherited;
  }
};

void Crop::UpdateVisibleArea(const Crop* outer) {
  visibleArea = Rect::Of(Object())->Area();
  if (outer) {
    // Converts the visible area of `outer` to this object's coordinates. Assumes that neither is rotated.
    const Mat4 fromOuter = glm::inverse(GetTransform().ToWorld()) * outer->GetTransform().ToWorld();
    const Box& outerArea = outer->visibleArea;
    const Vec2 a(fromOuter * Vec4(outerArea.left, outerArea.bottom, 0, 1));
    const Vec2 b(fromOuter * Vec4(outerArea.Right(), outerArea.Top(), 0, 1));
    const Vec2 lowerLeft = glm::max(glm::min(a, b), Vec2(visibleArea.left, visibleArea.bottom));
    const Vec2 upperRight = glm::min(glm::max(a, b), Vec2(visibleArea.Right(), visibleArea.Top()));
    visibleArea = {lowerLeft.x, lowerLeft.y, std::max(upperRight.x - lowerLeft.x, 0.f),
                   std::max(upperRight.y - lowerLeft.y, 0.f)};
  }
  cropping = Cropping::Around(visibleArea, GetTransform().ToWorld());
}

/// An inner canvas is drawn by its outermost one, unless it sorts itself.
bool Canvas::SeenBy(const Camera* viewer) const {
  const Canvas* outermost = Outermost();
  if (outermost != this && !sortsItself) return false;
  return viewer == outermost->camera.Get() && (!viewer || viewer->ShownLayers().Has(Object().Layer()));
}

void Canvas::Draw(DrawList& list) {
  DrawItem item;
  item.sorting = {sorting.id, order, list.View().Distance(GetTransform().Position()),
                  Object().HierarchyIndex()};
  DrawTree(list, item, Object(), Inherited::FromParents(Object().Parent()));
}

/// Draws the graphics of `object` and its descendants. `sharedItem` holds what all graphics of the canvas
/// have in common.
void Canvas::DrawTree(DrawList& list, DrawItem& sharedItem, const SceneObject& object, Inherited inherited) {
  if (!object.Active()) return;
  if (const Rect* rect = Rect::Of(object)) {
    // An inner canvas is skipped if it is drawn separately, or not at all.
    if (Canvas* inner = rect->ownCanvas.Get(); inner && inner != this)
      if (inner->sortsItself || !inner->ActiveAndEnabled()) return;
    inherited.ApplyCanvasGroup(*rect);
    if (inherited.alpha <= 0) return;
    if (Graphic* graphic = rect->graphic.Get();
        graphic && graphic->ActiveAndEnabled() && graphic->HasStarted())
      CatchAndLog(graphic, [&] { DrawGraphic(list, sharedItem, *graphic, inherited); });
    inherited.ApplyCrop(*rect);  // crops the descendants, but not the object's own graphic
  }
  for (auto& child : object.Children()) DrawTree(list, sharedItem, *child, inherited);
}

/// On each canvas, images marked CutOut cut holes into those marked Backdrop. All of them have
/// the same hole number. The first of them sets it for the others, in `sharedItem`.
static void EnsureHoleNumber(DrawItem& sharedItem, DrawList& list) {
  if (!sharedItem.holeNumber) sharedItem.holeNumber = list.NewHole();
}

static void CutOrShowHoles(Graphic::Mark mark, DrawItem& item) {
  if (mark == Graphic::Mark::CutOut) {
    item.hole = Hole::Cut;
    item.sorting.distance += 0.01f;  // draws the hole before the backdrops
  } else if (mark == Graphic::Mark::Backdrop) {
    item.hole = Hole::LeaveOpen;
  }
}

void Canvas::DrawGraphic(DrawList& list, DrawItem& sharedItem, Graphic& graphic, const Inherited& inherited) {
  // An image can cut a hole into other images of the canvas, or show the holes that others cut into it.
  const bool cutsOrShowsHoles = graphic.GetMark() != Graphic::Mark::None;
  if (cutsOrShowsHoles) EnsureHoleNumber(sharedItem, list);  // for later images, too
  DrawItem item = sharedItem;
  if (inherited.crop) item.crop = &inherited.crop->cropping;
  if (cutsOrShowsHoles) CutOrShowHoles(graphic.GetMark(), item);
  graphic.AddTo(list, item, inherited.alpha);
}

}  // namespace Engine
