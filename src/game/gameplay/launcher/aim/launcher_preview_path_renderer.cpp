#include "game/gameplay/launcher/aim/launcher_preview_path_renderer.h"

#include "engine/render/camera.h"
#include "engine/render/debug_lines.h"
#include "game/core/camera/camera_service.h"
#include "game/core/ids/item_type.h"
#include "game/core/service_locator.h"
#include "game/gameplay/bubbles/bubble_physics_controller.h"
#include "game/gameplay/contracts/rack_marks.h"
#include "game/gameplay/launcher/launcher.h"

namespace QIV::Gameplay {

using Engine::Vec2, Engine::Vec3, Engine::Listen;
ENGINE_REGISTER(AimLineConfiguration, LauncherPreviewPathRenderer);

void LauncherPreviewPathRenderer::Describe(Engine::Description<LauncherPreviewPathRenderer>& d) {
  using L = LauncherPreviewPathRenderer;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&L::inputNotAllowed, &L::borderLayer, &L::bubbleOnRackLayer, &L::bubbleBarrierLayer,
              &L::layersToDetectCollisionsIn, &L::aimLineConfiguration, &L::aimLineSegmentList,
              &L::startOffset, &L::tailLength, &L::currentMaxBounceLineLength,
              &L::lineDrawingBorderHeightInPercent, &L::bubbleOffset, &L::width,
              &L::normalBubbleMaxBounceAmount, &L::debugMode>()
      .Operations<&L::SetOpacity>();
}

void LauncherPreviewPathRenderer::Initialize(Launcher& owner) {
  if (launcher) return;
  launcher = &owner;
  currentPreviewPoints.reserve(PreviewPointAmount);
  aimLineConfiguration->Init();
  AimLineReset();
  owner.OnAimStarted().RegisterListener(Listen<&LauncherPreviewPathRenderer::AimStarted>(this));
  owner.OnAimCancelled().RegisterListener(Listen<&LauncherPreviewPathRenderer::AimCancelled>(this));
}

void LauncherPreviewPathRenderer::PreviewShot(Vec3 direction, Engine::Colour color, BubbleType type) {
  if (!launcher->AllowInput()) return ToggleInputNotAllowedBillboard({0, 1, 0}, false);
  for (auto& segment : aimLineSegmentList) segment->UpdateMaterial(aimLineConfiguration->MaterialFor(type));
  const Vec3 origin = launcher->BubbleHolder().FirstSlot().BubblePosition();
  currentPreviewPoints.clear();
  FindPreviewPath(Vec2(origin), Vec2(direction), false);
  if (currentPreviewPoints.size() >= 2) AimLineAssignPoints(color);
  DrawDebugPath(0);
}

void LauncherPreviewPathRenderer::DrawDebugPath(float seconds) const {
  if (!debugMode && !RackMarks::Shown()) return;
  for (std::size_t i = 1; i < currentPreviewPoints.size(); ++i)
    Engine::DebugLine(currentPreviewPoints[i - 1], currentPreviewPoints[i], {0, 0, 1, 1}, seconds);
}

/// Computed anew each time, as the camera changes with the size of the screen.
float LauncherPreviewPathRenderer::HeightBorder() const {
  const Engine::Camera& camera = *ServiceLocator::GetCameraService()->GameplayCamera();
  return camera.GetTransform().Position().y + camera.HalfHeight() * lineDrawingBorderHeightInPercent / 100;
}

/// Returns where the line ends at this hit, and what happens there.
LauncherPreviewPathRenderer::Ending LauncherPreviewPathRenderer::EndOf(const Engine::SweepHit& hit, Vec2 from,
                                                                       Vec2 direction) const {
  const Vec2 centre = from + direction * hit.distance;
  const Vec2 before = centre - direction * std::min(bubbleOffset, hit.distance);
  const int layer = hit ? hit.collider->Object().Layer() : -1;
  if (!hit || layer == bubbleBarrierLayer.number)
    return {.point = Vec3(before, 0), .validTarget = false, .radial = true, .hitTop = true};
  if (layer == borderLayer.number) return {.point = Vec3(centre, 0), .bounces = true};
  return {.point = Vec3(before, 0), .radial = true, .hitTop = layer != bubbleOnRackLayer.number};
}

bool LauncherPreviewPathRenderer::GoesOnBehindWall(const ILaunchableBubble& bubble) const {
  return aimLineConfiguration->HasExtendedAimLine(bubble.Type()) ||
         (static_cast<int>(currentPreviewPoints.size()) < normalBubbleMaxBounceAmount &&
          bubble.GetImpactType() == ImpactType::None);
}

void LauncherPreviewPathRenderer::FindPreviewPath(Vec2 from, Vec2 direction, bool afterBounce) {
  if (currentPreviewPoints.size() == PreviewPointAmount) return ClearMarks();
  ILaunchableBubble& bubble = *launcher->ActiveBubble();
  const bool extended = aimLineConfiguration->HasExtendedAimLine(bubble.Type());
  const float distance = afterBounce && !extended ? currentMaxBounceLineLength : Engine::endless;
  Engine::SweepHit hit = Engine::Physics::Sweep(from, direction, aimLineConfiguration->AimLineBoxCastWidth(),
                                                distance, layersToDetectCollisionsIn.bits);
  if (!hit && !afterBounce) return;
  if (!hit) hit.distance = currentMaxBounceLineLength;

  if (currentPreviewPoints.empty()) {
    const bool fromBelow = launcher->CurrentInputStartPosition() == Launcher::InputPositionState::Bottom;
    currentPreviewPoints.emplace_back(from + direction * (startOffset - (fromBelow ? tailLength : 0)), 0);
  }
  Ending end = EndOf(hit, from, direction);
  const Vec2 centre = from + direction * hit.distance;
  // The line may end at this height, although the shot flies on.
  const float heightBorder = HeightBorder();
  const bool endsAtBorder = !extended && !afterBounce && centre.y >= heightBorder && direction.y > 1e-3f;
  if (endsAtBorder) end.point = Vec3(from + direction * ((heightBorder - from.y) / direction.y), 0);
  currentPreviewPoints.push_back(end.point);
  if (end.bounces && !endsAtBorder && GoesOnBehindWall(bubble))
    FindPreviewPath(centre, glm::reflect(direction, hit.normal), true);
  else if (end.bounces && bubble.GetImpactType() == ImpactType::RadialImpact)
    ClearMarks();  // the line ends before it reaches a target

  if (end.radial && bubble.GetImpactType() == ImpactType::RadialImpact) {
    const Vec3 target = hit ? hit.collider->GetTransform().Position() : Vec3(centre, 0);
    const bool arrives = hit && hit.collider->Object().Get<TopRowCollider>();
    const Vec2 touch =
        arrives ? BubblePhysicsController::ArrivalAtTopRow(*hit.collider, from, direction) : centre;
    onRadialLineReachesImpactPoint.CallListeners(
        {&bubble, target, direction, Vec3(touch, 0), end.hitTop, end.validTarget});
  }
  if (bubble.GetImpactType() == ImpactType::LinearImpact)
    onLinearLineReachesImpactPoint.CallListeners(
        {Vec3(from, 0), direction, bubble.GetImpactExtent(), end.validTarget || endsAtBorder});
  ToggleInputNotAllowedBillboard(Vec3(Vec2(end.point) - direction, 0),
                                 launcher->Visualizer()->CurrentHighlightedHexfieldCount() <= 0 &&
                                     launcher->LastInputPosition() != Launcher::InputPositionState::Invalid);
}

/// Clears the highlighted fields. A shot with three bubbles has three aim lines, but only the middle one
/// highlights fields.
void LauncherPreviewPathRenderer::ClearMarks() const {
  const bool marks = onRadialLineReachesImpactPoint.ListenerCount() > 0;
  if (marks && launcher->Visualizer()) launcher->Visualizer()->ClearAllHighlights();
}

void LauncherPreviewPathRenderer::AimLineAssignPoints(Engine::Colour color) {
  const std::size_t drawn = currentPreviewPoints.size() - 1;
  for (std::size_t i = 0; i < aimLineSegmentList.size(); ++i) {
    auto& segment = *aimLineSegmentList[i];
    if (i >= drawn) {
      segment.ResetLineSegment();
      continue;
    }
    segment.SetLinePoints({currentPreviewPoints[i], width}, {currentPreviewPoints[i + 1], width},
                          i + 1 == drawn);
    segment.UpdateColor(color);
  }
}

void LauncherPreviewPathRenderer::SetOpacity(float opacity) {
  for (auto& segment : aimLineSegmentList) segment->SetOpacity(opacity);
}

void LauncherPreviewPathRenderer::AimCancelled(Vec2) {
  ToggleInputNotAllowedBillboard(Vec3(0), false);
  AimLineReset();
}

void LauncherPreviewPathRenderer::AimLineReset() {
  for (auto& segment : aimLineSegmentList) segment->ResetLineSegment();
}

void LauncherPreviewPathRenderer::Clear() {
  AimLineReset();
  ToggleInputNotAllowedBillboard({0, 1, 0}, false);
  DrawDebugPath(/*seconds=*/10);  // keeps the last path in view, to compare the shot with it
  currentPreviewPoints.clear();
}

void LauncherPreviewPathRenderer::ToggleInputNotAllowedBillboard(Vec3 position, bool show) {
  if (!inputNotAllowed) return;
  const ILaunchableBubble* bubble = launcher ? launcher->ActiveBubble() : nullptr;
  inputNotAllowed->SetActive(show && bubble && bubble->GetImpactType() == ImpactType::LinearImpact);
  inputNotAllowed->GetTransform().SetPosition(position);
}

void LauncherPreviewPathRenderer::GrantAimLineExtension(ItemType itemType, int amount) {
  if (itemType == ItemType::AimLineExtension) currentMaxBounceLineLength = static_cast<float>(amount);
}

void LauncherPreviewPathRenderer::OnGameEnd() {
  currentMaxBounceLineLength = aimLineConfiguration->AimLineBounceLength();
}

}  // namespace QIV::Gameplay
