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
struct Latest {
  Engine::Ref<OrthoCameraRatioAdjuster> adjuster;
};
constexpr float wideEnough = 0.71f;  // aspect ratio above which islands need no correction
}  // namespace

OrthoCameraRatioAdjuster* OrthoCameraRatioAdjuster::Instance() {
  return Engine::State::Get<Latest>().adjuster.Get();
}

void OrthoCameraRatioAdjuster::Created() { Engine::State::Get<Latest>().adjuster = this; }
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
  constexpr float halfWidth = MOST_RIGHT_BUBBLE_POSITION + BUBBLE_RADIUS;
  myCamera->SetHalfHeight(std::max(halfWidth / Screen::Aspect(), defaultOrthograpicSize));
  if (keepsLowerEdge) {
    const float before = std::exchange(lift, myCamera->HalfHeight() - defaultOrthograpicSize);
    GetTransform().SetPosition(GetTransform().Position() + Engine::Vec3(0, lift - before, 0));
  }
  OnCameraUpdated.CallListeners(GetScaleFactor());
}

void RatioScaler::Started() {
  defaultScale = GetTransform().LocalScale();
  orthoCameraRatioAdjuster = OrthoCameraRatioAdjuster::Instance();
  if (!orthoCameraRatioAdjuster) return;
  orthoCameraRatioAdjuster->OnCameraUpdated.RegisterListener(Listen<&RatioScaler::Rescale>(this));
  Rescale(0);
}
void RatioScaler::Rescale(float) {
  const float factor = orthoCameraRatioAdjuster ? orthoCameraRatioAdjuster->GetScaleFactor() : -1;
  if (factor > 0) GetTransform().SetLocalScale(defaultScale * factor);
}

void PerspectiveCameraRatioAdjuster::Started() {
  defaultFieldOfView = Get<Engine::Camera>()->FieldOfView();
  Screen::OnResized().Add(Listen<&PerspectiveCameraRatioAdjuster::UpdateCamera>(this));
  UpdateCamera();
}
void PerspectiveCameraRatioAdjuster::UpdateCamera() {
  const float aspect = Screen::Aspect();
  const float narrow =
      aspect > wideEnough ? 0 : fovCorrection + defaultFieldOfView / aspect - defaultFieldOfView;
  Get<Engine::Camera>()->SetFieldOfView(std::max(defaultFieldOfView, narrow));
}

void CanvasSafeArea::Describe(Engine::Description<CanvasSafeArea>& d) {
  d.Base<Vexo::SceneBehaviour>().Needs<Engine::Rect>();
}
void CanvasSafeArea::Started() {
  defaultOffset = Engine::Rect::Of(Object())->UpperOffset();
  Screen::OnResized().Add(Listen<&CanvasSafeArea::Fit>(this));
  Fit();
}
void CanvasSafeArea::Fit() {
  Engine::Rect& rect = *Engine::Rect::Of(Object());
  Engine::Canvas* canvas = rect.GetCanvas();
  if (!canvas) return;
  const float covered = static_cast<float>(Screen::Height()) - Screen::SafeArea().Top();
  rect.SetOffsets(rect.LowerOffset(), defaultOffset - Engine::Vec2(0, covered / canvas->PixelsPerUnit()));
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
  if (secondsActive < secondsToTurn)
    camera.SetLocalRotation(glm::slerp(Engine::FromEuler(defaultRotation), camera.LocalRotation(),
                                       glm::smoothstep(0.f, secondsToTurn, secondsActive)));
}
