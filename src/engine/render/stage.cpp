#include "engine/render/stage.h"

#include <GLES3/gl3.h>

#include "engine/base/state.h"
#include "engine/render/blur.h"
#include "engine/render/camera.h"
#include "engine/render/debug_lines.h"
#include "engine/render/mesh_renderer.h"
#include "engine/render/painter.h"
#include "engine/render/screen.h"
#include "engine/render/smooth_edges.h"

namespace Engine {

void Drawable::Enabled() { Stage::Current().Add(*this); }
void Drawable::Disabled() { Stage::Current().Remove(*this); }
bool Drawable::SeenBy(const Camera* camera) const { return camera && camera->Shows().Has(Object().Layer()); }

Stage& Stage::Current() { return State::Part<Stage>(); }
const std::vector<Camera*>& Stage::Cameras() { return Current().cameras; }

void Stage::Add(Drawable& drawable) {
  drawable.number = drawables.size();
  drawables.push_back(&drawable);
}

void Stage::Remove(Drawable& drawable) {
  // When the engine's State ends, the stage may be destroyed before the drawables. They are then removed from
  // a new, empty stage.
  if (drawable.number >= drawables.size() || drawables[drawable.number] != &drawable) return;
  drawables[drawable.number] = drawables.back();
  drawables[drawable.number]->number = drawable.number;
  drawables.pop_back();
}

static bool BelongsToScreen(const SceneObject& object) {
  for (const SceneObject* above = object.Parent(); above; above = above->Parent()) {
    const auto* drawable = above->Get<Drawable>();
    if ((drawable && drawable->IsScreen()) || above->Tag() == Drawable::onScreenTag) return true;
  }
  return false;
}

static bool HangsNearerOnScreen(const SceneObject& object, const View& view, float distance) {
  for (const SceneObject* above = object.Parent(); above; above = above->Parent())
    if (above->Tag() == Drawable::onScreenTag)
      return view.Distance(above->GetTransform().Position()) < distance;
  return false;
}

void Stage::Watch::Look(Drawable& drawable, const DrawList& list, std::size_t since) {
  if (drawable.IsScreen())
    farthestScreen = std::max(farthestScreen, list.View().Distance(drawable.GetTransform().Position()));
  const float distance = list.NearestSolid(since);
  if (drawable.reported || !std::isfinite(distance) || (solid && nearest <= distance)) return;
  if (BelongsToScreen(drawable.Object())) return;
  solid = &drawable;
  nearest = distance;
}

void Stage::Watch::Report() const {
  if (!solid || nearest >= farthestScreen) return;
  solid->reported = true;
  Log::Warning(solid->Where() + " hides a screen, as it is nearer to the camera: its distance is " +
               std::to_string(nearest) + ", and the screen's is " + std::to_string(farthestScreen));
}

void Stage::Draw(const View& view, const Camera* camera) {
  Require(!drawing, "a camera can't draw while another camera is drawing");
  drawing = true;
  list.Begin(view, camera);
  const bool worldIsHidden = std::ranges::any_of(drawables, [camera](const Drawable* drawable) {
    return drawable->HidesWorld() && drawable->HasStarted() && drawable->SeenBy(camera);
  });
  Watch watch;
  for (std::size_t i = 0; i < drawables.size(); ++i) {
    Drawable& drawable = *drawables[i];
    if (!drawable.HasStarted() || !drawable.SeenBy(camera)) continue;
    if (worldIsHidden && dynamic_cast<MeshRenderer*>(&drawable) && !BelongsToScreen(drawable.Object()))
      continue;
    if (camera && camera->nearestOnScreen > 0 &&
        HangsNearerOnScreen(drawable.Object(), view, camera->nearestOnScreen))
      continue;
    const std::size_t before = list.Count();
    Guarded(&drawable, [&] { drawable.Draw(list); });
    if (DebugLines::Shown()) watch.Look(drawable, list, before);
  }
  watch.Report();
  if (camera && camera == Camera::Main()) DebugLines::Draw(list);
  list.Finish();
  Paint(list);
  drawing = false;
}

void Stage::Draw(Camera& camera) {
  RenderTarget::Bind(camera.Target());
  const Colour c = camera.background;
  glClearColor(c.r * c.a, c.g * c.a, c.b * c.a, c.a);
  glDepthMask(GL_TRUE);
  GLbitfield cleared = GL_STENCIL_BUFFER_BIT;  // the stencil buffer marks holes in canvases
  if (camera.clears != Camera::Clear::Nothing) cleared |= GL_DEPTH_BUFFER_BIT;
  if (camera.clears == Camera::Clear::ColourAndDepth) cleared |= GL_COLOR_BUFFER_BIT;
  glClear(cleared);
  if (camera.Samples() > 1 && (camera.Target() || !Graphics::DrawsInSoftware())) {
    DrawSampled(camera);
  } else {
    Draw(camera.View(), &camera);
    if (const auto* edges = camera.Get<SmoothEdges>(); edges && edges->ActiveAndEnabled())
      edges->DrawAgain(list, camera.Target(), camera.background);
  }
  if (const Blur* blur = camera.Get<Blur>(); blur && blur->ActiveAndEnabled()) blur->Soften(camera.Target());
}

// Draws into a target with several samples per pixel, and then draws the result over the camera's picture.
// The window itself has one sample per pixel. More would slow down levels, and Blur couldn't copy the window.
void Stage::DrawSampled(Camera& camera) {
  const int width = camera.Width(), height = camera.Height();
  const auto sampled = RenderTarget::Lend(width, height, 24, camera.Samples());
  RenderTarget::Bind(sampled.get());
  RenderTarget::Clear({0, 0, 0, 0});
  Draw(camera.View(), &camera);
  const auto plain = RenderTarget::Lend(width, height, 0);
  plain->CopyFrom(sampled.get());

  list.Begin(View::Pixels(width, height), nullptr);
  Vertex* corners = list.Quads({.page = plain->Picture().Get()}, 1);
  for (int i = 0; i < 4; ++i)
    corners[i] = {{i & 1 ? width : 0, i & 2 ? height : 0, 0}, {float(i & 1), float(i >> 1)}};
  list.Finish();
  RenderTarget::Bind(camera.Target());
  Paint(list);
}

void Stage::DrawFrame() {
  if (!Graphics::Drawing()) return;
  Log::Hold(true);  // log listeners wait, as they might change what is being drawn
  Stage& stage = Current();
  Graphics::Done() = {};
  if (stage.cameras.empty()) {
    RenderTarget::Bind(nullptr);
    RenderTarget::Clear({0, 0, 0, 1});
  }
  auto& ordered = stage.ordered;
  ordered.assign(stage.cameras.begin(), stage.cameras.end());
  std::sort(ordered.begin(), ordered.end(), [](const Camera* a, const Camera* b) {
    if (a->Depth() != b->Depth()) return a->Depth() < b->Depth();
    return a->Object().HierarchyIndex() < b->Object().HierarchyIndex();
  });
  for (Camera* camera : ordered) stage.Draw(*camera);
  RenderTarget::Bind(nullptr);
  glDepthMask(GL_TRUE);
  glClear(GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
  stage.Draw(View::Pixels(Screen::Width(), Screen::Height()), nullptr);
  RenderTarget::Tidy();
  Texture::EvictIdle();
  Log::Hold(false);
}

}  // namespace Engine
