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
void CanvasGroup::Attached() { Rect::Of(Object())->group = this; }
void Crop::Attached() { Rect::Of(Object())->crop = this; }

Canvas::~Canvas() { ILayout::MarkChanged(); }

// Position ------------------------------------------------------------------------------------------------

Canvas::Standpoint Canvas::CurrentStandpoint() const {
  Standpoint now;
  now.pivot = Rect::Of(Object())->Pivot();
  if (const SceneObject* parent = Object().Parent()) now.parentMoves = parent->GetTransform().Version();
  if (const Camera* c = camera.Get()) {
    now.camera = c;
    now.cameraMoves = c->GetTransform().Version();
    now.halfHeight = c->HalfHeight();
    now.fieldOfView = c->FieldOfView();
    now.distance = distance;
    now.width = c->Width();
    now.height = c->Height();
  } else {
    now.width = Screen::Width();
    now.height = Screen::Height();
  }
  return now;
}

void Canvas::FollowCamera() {
  if (CurrentStandpoint() == standpoint) return;
  standpoint = CurrentStandpoint();
  UpdateTransform();  // may call FollowCamera, which then does nothing, as `standpoint` is up to date
}

void Canvas::UpdateTransform() {
  const Vec2 pixels(standpoint.width, standpoint.height);
  pixelsPerUnit = std::min(pixels.x / area.x, pixels.y / area.y);
  if (const Vec2 now = pixels / pixelsPerUnit; now != size) {
    size = now;
    ILayout::MarkChanged();
  }
  Vec3 position(standpoint.pivot * pixels, 0);
  Quat rotation(1, 0, 0, 0);
  float scale = pixelsPerUnit;
  if (const Camera* c = standpoint.camera) {
    const float half =
        c->FieldOfView() > 0 ? std::tan(glm::radians(c->FieldOfView() / 2)) * distance : c->HalfHeight();
    scale = 2 * half / size.y;
    rotation = c->GetTransform().Rotation();
    position =
        c->GetTransform().Position() + rotation * Vec3((standpoint.pivot - 0.5f) * size * scale, distance);
  }
  Vec3 scales(scale);
  if (const SceneObject* parent = Object().Parent()) {
    const Transform& above = parent->GetTransform();
    position = above.PointToLocal(position);
    rotation = glm::inverse(above.Rotation()) * rotation;
    scales /= above.Scale();
  }
  GetTransform().PlaceByLayout(position, rotation, scales);
}

Vec2 Canvas::Size() {
  Canvas* outermost = Outermost();
  if (outermost != this) return Rect::Of(Object())->Size();
  return size;
}

float Canvas::PixelsPerUnit() { return Outermost()->pixelsPerUnit; }

namespace {
struct Shown {
  std::vector<const Canvas*> all;
};
}  // namespace

const std::vector<const Canvas*>& Canvas::All() { return State::Part<Shown>().all; }

void Canvas::Enabled() {
  Drawable::Enabled();
  standpoint = {};  // makes FollowCamera update the canvas, as a pool may have moved it
  State::Part<Shown>().all.push_back(this);
  UIEvents::Start();
}
void Canvas::Disabled() {
  Drawable::Disabled();
  std::erase(State::Part<Shown>().all, this);
}

// Drawing -------------------------------------------------------------------------------------------------

/// What an object inherits from its parents while it is drawn.
struct Canvas::Inherited {
  float alpha = 1;
  const Crop* crop = nullptr;

  void Fade(const Rect& rect) {
    if (CanvasGroup* group = rect.group.Get(); group && group->IsEnabled()) alpha *= group->Alpha();
  }
  void Frame(const Rect& rect) {
    if (Crop* own = rect.crop.Get(); own && own->IsEnabled()) {
      own->Frame(crop);
      crop = own;
    }
  }
  /// Returns what a canvas inherits from its parents: their opacity, but no Crop.
  static Inherited From(const SceneObject* object) {
    if (!object) return {};
    Inherited inherited = From(object->Parent());
    if (const Rect* rect = Rect::Of(*object)) inherited.Fade(*rect);
    return inherited;
  }
};

void Crop::Frame(const Crop* outer) {
  open = Rect::Of(Object())->Area();
  if (outer) {
    // Converts the visible area of `outer` to this object's coordinates. Assumes that neither is rotated.
    const Mat4 here = glm::inverse(GetTransform().ToWorld()) * outer->GetTransform().ToWorld();
    const Box& o = outer->open;
    const Vec2 a(here * Vec4(o.left, o.bottom, 0, 1)), b(here * Vec4(o.Right(), o.Top(), 0, 1));
    const Vec2 least = glm::max(glm::min(a, b), Vec2(open.left, open.bottom));
    const Vec2 greatest = glm::min(glm::max(a, b), Vec2(open.Right(), open.Top()));
    open = {least.x, least.y, std::max(greatest.x - least.x, 0.f), std::max(greatest.y - least.y, 0.f)};
  }
  edges = Cropping::Around(open, GetTransform().ToWorld());
}

bool Canvas::SeenBy(const Camera* seer) const {
  const Canvas* outermost = Outermost();
  if (outermost != this && !sortsItself) return false;
  return seer == outermost->camera.Get() && (!seer || seer->ShownLayers().Has(Object().Layer()));
}

void Canvas::Draw(DrawList& list) {
  DrawItem look;
  look.sorting = {sorting.id, order, list.View().Distance(GetTransform().Position()),
                  Object().HierarchyIndex()};
  Draw(list, look, Object(), Inherited::From(Object().Parent()));
}

void Canvas::Draw(DrawList& list, DrawItem& look, const SceneObject& object, Inherited inherited) {
  if (!object.Active()) return;
  if (const Rect* rect = Rect::Of(object)) {
    if (Canvas* own = rect->ownCanvas.Get(); own && own != this)
      if (own->sortsItself || !own->ActiveAndEnabled()) return;
    inherited.Fade(*rect);
    if (inherited.alpha <= 0) return;
    if (Graphic* graphic = rect->graphic.Get();
        graphic && graphic->ActiveAndEnabled() && graphic->HasStarted())
      Guarded(graphic,
              [&] { graphic->Show(list, Marked(list, look, *graphic, inherited.crop), inherited.alpha); });
    inherited.Frame(*rect);
  }
  for (auto& child : object.Children()) Draw(list, look, *child, inherited);
}

/// Returns a copy of `look` with the graphic's crop and its mark (see Graphic::Mark).
DrawItem Canvas::Marked(DrawList& list, DrawItem& look, const Graphic& graphic, const Crop* crop) {
  const auto mark = graphic.GetMark();
  if (mark != Graphic::Mark::None && !look.holeNumber) look.holeNumber = list.NewHole();
  DrawItem marked = look;
  marked.crop = crop ? &crop->edges : nullptr;
  if (mark == Graphic::Mark::CutOut) {
    marked.hole = Hole::Cut;
    marked.sorting.distance += 0.01f;  // draws the hole before the backdrops
  } else if (mark == Graphic::Mark::Backdrop) {
    marked.hole = Hole::LeaveOpen;
  }
  return marked;
}

}  // namespace Engine
