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
bool Drawable::SeenBy(const Camera* camera) const {
  return camera && camera->ShownLayers().Has(Object().Layer());
}

Stage& Stage::Current() { return State::Get<Stage>(); }
const std::vector<Camera*>& Stage::Cameras() { return Current().cameras; }

void Stage::Add(Drawable& drawable) {
  drawable.stageIndex = drawables.size();
  drawables.push_back(&drawable);
}

void Stage::Remove(Drawable& drawable) {
  // When the engine's State ends, the stage may be destroyed before the drawables. They are then removed from
  // a new, empty stage.
  const std::size_t index = drawable.stageIndex;
  if (index >= drawables.size() || drawables[index] != &drawable) return;
  // Fills the gap with the last drawable.
  drawables[index] = drawables.back();
  drawables[index]->stageIndex = index;
  drawables.pop_back();
}

/// Whether the object is a descendant of a canvas, or of an object that is tagged as a part of a UI screen.
static bool BelongsToUiScreen(const SceneObject& object) {
  for (const SceneObject* ancestor = object.Parent(); ancestor; ancestor = ancestor->Parent()) {
    const auto* drawable = ancestor->Get<Drawable>();
    if ((drawable && drawable->IsCanvas()) || ancestor->Tag() == Drawable::onScreenTag) return true;
  }
  return false;
}

/// Whether the object belongs to a UI screen that is nearer than this distance.
static bool IsOnNearerScreen(const SceneObject& object, const View& view, float distance) {
  for (const SceneObject* ancestor = object.Parent(); ancestor; ancestor = ancestor->Parent())
    if (ancestor->Tag() == Drawable::onScreenTag)
      return view.Distance(ancestor->GetTransform().Position()) < distance;
  return false;
}

/// Whether this is a model of the world, not of a UI screen.
static bool IsModelOfWorld(const Drawable& drawable) {
  return dynamic_cast<const MeshRenderer*>(&drawable) && !BelongsToUiScreen(drawable.Object());
}

void Stage::BlockedCanvasCheck::AddCanvas(float distance) {
  farthestCanvasDistance = std::max(farthestCanvasDistance, distance);
}

void Stage::BlockedCanvasCheck::AddSolid(Drawable& drawable, float distance) {
  if (drawable.warnedAbout) return;  // one warning for each drawable is enough
  const bool isNearest = distance < nearestSolidDistance;
  if (!isNearest) return;
  if (BelongsToUiScreen(drawable.Object())) return;  // a screen's own models may stand in front of its canvas
  nearestSolid = &drawable;
  nearestSolidDistance = distance;
}

void Stage::BlockedCanvasCheck::WarnIfBlocked() const {
  if (!nearestSolid || nearestSolidDistance >= farthestCanvasDistance) return;
  nearestSolid->warnedAbout = true;
  Log::Warning(nearestSolid->LogName() + " hides a screen, as it is nearer to the camera: its distance is " +
               std::to_string(nearestSolidDistance) + ", and the screen's is " +
               std::to_string(farthestCanvasDistance));
}

/// Draws everything that the camera sees. A null camera means the canvases over the finished frame.
void Stage::DrawView(const View& view, const Camera* camera) {
  Require(!drawing, "a camera can't draw while another camera is drawing");
  drawing = true;
  list.Begin(view, camera);
  const float minOnScreenDistance = camera ? camera->minOnScreenDistance : 0;
  // A canvas that covers the whole view hides the world.
  const bool worldIsHidden = std::ranges::any_of(drawables, [camera](const Drawable* drawable) {
    return drawable->HidesWorld() && drawable->HasStarted() && drawable->SeenBy(camera);
  });
  BlockedCanvasCheck canvasCheck;  // in debug builds, warns if a solid mesh hides a canvas
  for (std::size_t i = 0; i < drawables.size(); ++i) {
    Drawable& drawable = *drawables[i];
    if (!drawable.HasStarted() || !drawable.SeenBy(camera)) continue;
    if (worldIsHidden && IsModelOfWorld(drawable)) continue;
    // Leaves out UI screens that are nearer than the camera allows. By default, it allows all.
    if (minOnScreenDistance > 0 && IsOnNearerScreen(drawable.Object(), view, minOnScreenDistance)) continue;
    const std::size_t firstItem = list.ItemCount();
    CatchAndLog(&drawable, [&] { drawable.Draw(list); });
    if (DebugLines::Shown()) {
      if (drawable.IsCanvas()) canvasCheck.AddCanvas(view.Distance(drawable.GetTransform().Position()));
      canvasCheck.AddSolid(drawable, list.NearestSolidDistance(firstItem));
    }
  }
  canvasCheck.WarnIfBlocked();
  if (camera && camera == Camera::Main()) DebugLines::Draw(list);
  list.Finish();
  Paint(list);
  drawing = false;
}

/// Draws the camera's picture into its target or, without a target, into the window.
void Stage::DrawCamera(Camera& camera) {
  RenderTarget::Bind(camera.Target());
  const Colour c = camera.background;
  glClearColor(c.r * c.a, c.g * c.a, c.b * c.a, c.a);
  glDepthMask(GL_TRUE);
  GLbitfield clearedBuffers = GL_STENCIL_BUFFER_BIT;  // the stencil buffer marks holes in canvases
  if (camera.clears != Camera::Clear::Nothing) clearedBuffers |= GL_DEPTH_BUFFER_BIT;
  if (camera.clears == Camera::Clear::ColourAndDepth) clearedBuffers |= GL_COLOR_BUFFER_BIT;
  glClear(clearedBuffers);
  // Without a graphics card, several samples per pixel would make the window too slow.
  const bool multisampled = camera.Samples() > 1 && (camera.Target() || !Graphics::DrawsWindowInSoftware());
  if (multisampled) {
    DrawMultisampled(camera);
  } else {
    DrawView(camera.View(), &camera);
    if (const auto* edges = camera.Get<SmoothEdges>(); edges && edges->ActiveAndEnabled())
      edges->RedrawMeshes(list, camera.Target(), camera.background);
  }
  if (const Blur* blur = camera.Get<Blur>(); blur && blur->ActiveAndEnabled()) blur->Apply(camera.Target());
}

// Draws into a target with several samples per pixel, and then draws the result over the camera's picture.
// The window itself has one sample per pixel. More would slow down levels, and Blur couldn't copy the window.
void Stage::DrawMultisampled(Camera& camera) {
  const int width = camera.Width(), height = camera.Height();
  const auto multisampled = RenderTarget::Borrow(width, height, /*depthBits=*/24, camera.Samples());
  RenderTarget::Bind(multisampled.get());
  RenderTarget::Clear({0, 0, 0, 0});
  DrawView(camera.View(), &camera);
  const auto resolved = RenderTarget::Borrow(width, height, /*depthBits=*/0);
  resolved->CopyFrom(multisampled.get());  // averages the samples of each pixel

  list.Begin(View::InPixels(width, height), /*camera=*/nullptr);
  Vertex* corners = list.AddQuads({.texture = resolved->AsTexture().Get()}, 1);
  for (int i = 0; i < 4; ++i) {
    const float x = float(i & 1), y = float(i >> 1);  // of the corner, as fractions of the picture's size
    corners[i] = {{x * float(width), y * float(height), 0}, {x, y}};
  }
  list.Finish();
  RenderTarget::Bind(camera.Target());
  Paint(list);
}

void Stage::DrawFrame() {
  if (!Graphics::Drawing()) return;
  Log::HoldDelivery();  // log listeners wait, as they might change what is being drawn
  Stage& stage = Current();
  Graphics::FrameStats() = {};
  if (stage.cameras.empty()) {
    RenderTarget::Bind(nullptr);
    RenderTarget::Clear({0, 0, 0, 1});
  }
  auto& camerasByDepth = stage.camerasByDepth;
  camerasByDepth.assign(stage.cameras.begin(), stage.cameras.end());
  std::sort(camerasByDepth.begin(), camerasByDepth.end(), [](const Camera* a, const Camera* b) {
    if (a->Depth() != b->Depth()) return a->Depth() < b->Depth();
    return a->Object().HierarchyIndex() < b->Object().HierarchyIndex();
  });
  for (Camera* camera : camerasByDepth) stage.DrawCamera(*camera);
  // Canvases without a camera are drawn over the finished picture.
  RenderTarget::Bind(nullptr);
  glDepthMask(GL_TRUE);
  glClear(GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
  stage.DrawView(View::InPixels(Screen::Width(), Screen::Height()), /*camera=*/nullptr);
  RenderTarget::FreeIdle();
  Texture::EvictIdle();
  Log::ResumeDelivery();
}

}  // namespace Engine
