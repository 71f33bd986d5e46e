/*
 * Adapts cameras, scaled objects and panels to the screen's shape. The adjusters store the value
 * that content has set in Started, then compute from it again at every resize, so corrections
 * don't pile up. The level's camera passes its scale factor on through OnCameraUpdated, which
 * RatioScaler follows. CameraLookAtTarget is independent of this and works frame by frame.
 */
#include "game/core/camera/screen_ratio.h"

#include <glm/gtc/quaternion.hpp>

#include "engine/base/state.h"
#include "engine/render/screen.h"
#include "engine/scene/frame.h"
#include "engine/ui/canvas.h"

namespace QIV::Game::Ratio {

using Engine::Listen;
using Engine::Screen;

ENGINE_REGISTER(OrthoCameraRatioAdjuster, RatioScaler, PerspectiveCameraRatioAdjuster, CanvasSafeArea,
                CameraLookAtTarget);

namespace {
struct LatestAdjuster {
  Engine::Ref<OrthoCameraRatioAdjuster> adjuster;
};
constexpr float widestCorrectedAspect = 0.71f;  // islands need no correction on wider screens
}  // namespace

OrthoCameraRatioAdjuster* OrthoCameraRatioAdjuster::Instance() {
  return Engine::State::Get<LatestAdjuster>().adjuster.Get();
}

void OrthoCameraRatioAdjuster::Created() { Engine::State::Get<LatestAdjuster>().adjuster = this; }
void OrthoCameraRatioAdjuster::Started() {
  myCamera = Get<Engine::Camera>();
  defaultOrthograpicSize = myCamera->HalfHeight();
  Screen::OnResized().Add(Listen<&OrthoCameraRatioAdjuster::UpdateCamera>(this));
  UpdateCamera();
}

float OrthoCameraRatioAdjuster::GetScaleFactor() const {
  return myCamera ? myCamera->HalfHeight() / defaultOrthograpicSize : -1;
}

void OrthoCameraRatioAdjuster::UpdateCamera() {
  constexpr float halfRackWidth = MOST_RIGHT_BUBBLE_POSITION + BUBBLE_RADIUS;
  // With an aspect of 0.5, the rack's half width of 6.7536 needs a half height of 13.5072. A
  // default of 12 would grow to that, but stay 12 at an aspect of 0.75, where 9.0048 is enough.
  myCamera->SetHalfHeight(std::max(halfRackWidth / Screen::Aspect(), defaultOrthograpicSize));
  if (keepsLowerEdge) {  // a higher view would also show more below, so move the camera up
    const float previousLift = lift;
    lift = myCamera->HalfHeight() - defaultOrthograpicSize;
    // The position already contains the previous lift, so only the difference is added. When the
    // screen gets wider again, the difference is negative and the camera moves back down.
    GetTransform().SetPosition(GetTransform().Position() + Engine::Vec3(0, lift - previousLift, 0));
  }
  OnCameraUpdated.CallListeners(GetScaleFactor());
}

void RatioScaler::Started() {
  defaultScale = GetTransform().LocalScale();
  orthoCameraRatioAdjuster = OrthoCameraRatioAdjuster::Instance();
  if (!orthoCameraRatioAdjuster) return;
  orthoCameraRatioAdjuster->OnCameraUpdated.RegisterListener(Listen<&RatioScaler::Rescale>(this));
  // The adjuster may have sent its first update before this listener was registered. If it hasn't
  // started yet, this call changes nothing and its update follows.
  Rescale();
}
void RatioScaler::Rescale(float) {
  const float factor = orthoCameraRatioAdjuster ? orthoCameraRatioAdjuster->GetScaleFactor() : -1;
  // Without a started adjuster the factor is -1, and the scale stays untouched. Enabled relies on
  // this.
  if (factor > 0) GetTransform().SetLocalScale(defaultScale * factor);
}

void PerspectiveCameraRatioAdjuster::Started() {
  defaultFieldOfView = Get<Engine::Camera>()->FieldOfView();
  Screen::OnResized().Add(Listen<&PerspectiveCameraRatioAdjuster::UpdateCamera>(this));
  UpdateCamera();
}
void PerspectiveCameraRatioAdjuster::UpdateCamera() {
  const float aspect = Screen::Aspect();
  // On wide screens, 0 lets the maximum below choose the default. With a default of 60, a
  // correction of 10 and an aspect of 0.5, the result is 10 + 120 - 60 = 70 degrees.
  const float correctedFieldOfView =
      aspect > widestCorrectedAspect ? 0 : fovCorrection + defaultFieldOfView / aspect - defaultFieldOfView;
  Get<Engine::Camera>()->SetFieldOfView(std::max(defaultFieldOfView, correctedFieldOfView));
}

void CanvasSafeArea::Describe(Engine::Description<CanvasSafeArea>& d) {
  d.Base<Vexo::SceneBehaviour>().Needs<Engine::Rect>();
}
void CanvasSafeArea::Started() {
  defaultOffset = Engine::Rect::Of(Object())->UpperOffset();
  Screen::OnResized().Add(Listen<&CanvasSafeArea::KeepBelowUnsafeArea>(this));
  KeepBelowUnsafeArea();
}
void CanvasSafeArea::KeepBelowUnsafeArea() {
  Engine::Rect& rect = *Engine::Rect::Of(Object());
  Engine::Canvas* canvas = rect.GetCanvas();
  if (!canvas) return;
  const float unsafePixels = static_cast<float>(Screen::Height()) - Screen::SafeArea().Top();
  // Offsets are in canvas units: 100 unsafe pixels at 2 pixels per unit lower the edge by 50.
  const Engine::Vec2 unsafeHeight(0, unsafePixels / canvas->PixelsPerUnit());
  rect.SetOffsets(rect.LowerOffset(), defaultOffset - unsafeHeight);
}

}  // namespace QIV::Game::Ratio

void CameraLookAtTarget::Stop() {
  active = false;
  GetTransform().SetLocalAngles(defaultRotation);
}
void CameraLookAtTarget::Update() {
  if (!active || !target) return;
  Engine::Transform& camera = GetTransform();
  camera.LookAt(target->GetTransform().Position());
  secondsActive += Engine::Frame::Delta();
  // LookAt has already set the full turn, so each frame blends towards the target's present
  // position. Halfway through secondsToTurn, the blend is 0.5; if secondsToTurn is 0, the camera
  // turns at once.
  if (secondsActive < secondsToTurn)  // at first, turns gradually from its old rotation to the target
    camera.SetLocalRotation(glm::slerp(Engine::FromEuler(defaultRotation), camera.LocalRotation(),
                                       glm::smoothstep(0.f, secondsToTurn, secondsActive)));
}
