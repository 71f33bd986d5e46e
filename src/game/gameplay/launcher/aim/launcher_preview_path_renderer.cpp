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

/// Shows the aim line for a shot in this direction.
void LauncherPreviewPathRenderer::PreviewShot(Vec3 direction, Engine::Colour color, BubbleType type) {
  if (!launcher->AllowInput()) return ToggleInputNotAllowedBillboard({0, 1, 0}, /*show=*/false);
  for (auto& segment : aimLineSegmentList) segment->UpdateMaterial(aimLineConfiguration->MaterialFor(type));
  const Vec3 origin = launcher->BubbleHolder().FirstSlot().BubblePosition();
  currentPreviewPoints.clear();
  FindPreviewPath(Vec2(origin), Vec2(direction), /*afterBounce=*/false);
  if (currentPreviewPoints.size() >= 2) AimLineAssignPoints(color);
  DrawDebugPath(/*seconds=*/0);
}

void LauncherPreviewPathRenderer::DrawDebugPath(float seconds) const {
  if (!debugMode && !RackMarks::Shown()) return;
  for (std::size_t i = 1; i < currentPreviewPoints.size(); ++i)
    Engine::DebugLine(currentPreviewPoints[i - 1], currentPreviewPoints[i], {0, 0, 1, 1}, seconds);
}

/// Computed anew each time, as the camera changes with the size of the screen.
float LauncherPreviewPathRenderer::MaxLineHeight() const {
  const Engine::Camera& camera = *ServiceLocator::GetCameraService()->GameplayCamera();
  return camera.GetTransform().Position().y + camera.HalfHeight() * lineDrawingBorderHeightInPercent / 100;
}

/// Returns where a straight part of the line ends, and what happens to the shot there.
LauncherPreviewPathRenderer::PartEnd LauncherPreviewPathRenderer::FindPartEnd(const Engine::SweepHit& hit,
                                                                              Vec2 from,
                                                                              Vec2 direction) const {
  const Vec2 shotAtHit = from + direction * hit.distance;
  const Vec2 beforeHit = shotAtHit - direction * std::min(bubbleOffset, hit.distance);
  const int layer = hit ? hit.collider->Object().Layer() : -1;
  if (!hit || layer == bubbleBarrierLayer.number)
    return {.point = Vec3(beforeHit, 0), .validTarget = false, .allowsAreaEffect = true, .hitTop = true};
  if (layer == borderLayer.number) return {.point = Vec3(shotAtHit, 0), .bounces = true};
  return {.point = Vec3(beforeHit, 0), .allowsAreaEffect = true, .hitTop = layer != bubbleOnRackLayer.number};
}

/// Whether the line goes on after it has hit a wall.
bool LauncherPreviewPathRenderer::ShowsBounce(const ILaunchableBubble& bubble) const {
  return aimLineConfiguration->HasExtendedAimLine(bubble.Type()) ||
         (static_cast<int>(currentPreviewPoints.size()) < normalBubbleMaxBounceAmount &&
          bubble.GetImpactType() == ImpactType::None);
}

/// Returns where the line begins, next to the bubble that is shot.
Vec3 LauncherPreviewPathRenderer::LineStart(Vec2 bubblePosition, Vec2 direction) const {
  const bool aimsFromBelow = launcher->CurrentInputStartPosition() == Launcher::InputPositionState::Bottom;
  const float distance = startOffset - (aimsFromBelow ? tailLength : 0);
  return Vec3(bubblePosition + direction * distance, 0);
}

/// Adds the end of a straight part of the line to currentPreviewPoints. If the shot bounces there, goes on
/// with the next part. Then highlights the fields that the shot would affect.
void LauncherPreviewPathRenderer::FindPreviewPath(Vec2 from, Vec2 direction, bool afterBounce) {
  if (currentPreviewPoints.size() == PreviewPointAmount) return ClearHighlights();
  ILaunchableBubble& bubble = *launcher->ActiveBubble();
  const bool showsWholePath = aimLineConfiguration->HasExtendedAimLine(bubble.Type());
  const float maxLength = afterBounce && !showsWholePath ? currentMaxBounceLineLength : Engine::endless;
  Engine::SweepHit hit = Engine::Physics::Sweep(from, direction, aimLineConfiguration->AimLineBoxCastWidth(),
                                                maxLength, layersToDetectCollisionsIn.bits);
  if (!hit && !afterBounce) return;
  if (!hit) hit.distance = currentMaxBounceLineLength;

  if (currentPreviewPoints.empty()) currentPreviewPoints.push_back(LineStart(from, direction));
  PartEnd end = FindPartEnd(hit, from, direction);
  const Vec2 shotAtHit = from + direction * hit.distance;
  // The line may end below the top of the screen, although the shot flies on.
  const float maxHeight = MaxLineHeight();
  const bool isCutOff = !showsWholePath && !afterBounce && shotAtHit.y >= maxHeight && direction.y > 1e-3f;
  if (isCutOff) end.point = Vec3(from + direction * ((maxHeight - from.y) / direction.y), 0);
  currentPreviewPoints.push_back(end.point);
  if (end.bounces && !isCutOff && ShowsBounce(bubble))
    FindPreviewPath(shotAtHit, glm::reflect(direction, hit.normal), /*afterBounce=*/true);
  else if (end.bounces && bubble.GetImpactType() == ImpactType::RadialImpact)
    ClearHighlights();  // the line ends before it reaches a target

  if (end.allowsAreaEffect && bubble.GetImpactType() == ImpactType::RadialImpact)
    ReportRadialImpact(bubble, hit, from, direction, end);
  if (bubble.GetImpactType() == ImpactType::LinearImpact)
    onLinearLineReachesImpactPoint.CallListeners({.start = Vec3(from, 0),
                                                  .direction = direction,
                                                  .extent = bubble.GetImpactExtent(),
                                                  .validTarget = end.validTarget || isCutOff});
  const bool wouldHitNothing = launcher->Visualizer()->CurrentHighlightedHexfieldCount() <= 0;
  const bool isAiming = launcher->LastInputPosition() != Launcher::InputPositionState::Invalid;
  ToggleInputNotAllowedBillboard(Vec3(Vec2(end.point) - direction, 0), /*show=*/wouldHitNothing && isAiming);
}

/// Tells the listeners where a shot with an area effect would explode.
void LauncherPreviewPathRenderer::ReportRadialImpact(ILaunchableBubble& bubble, const Engine::SweepHit& hit,
                                                     Vec2 from, Vec2 direction, const PartEnd& end) {
  const Vec2 shotAtHit = from + direction * hit.distance;
  const bool reachesTopRow = hit && hit.collider->Object().Get<TopRowCollider>();
  const Vec2 hitPoint =
      reachesTopRow ? BubblePhysicsController::ArrivalAtTopRow(*hit.collider, from, direction) : shotAtHit;
  onRadialLineReachesImpactPoint.CallListeners(
      {.bubble = &bubble,
       .targetPosition = hit ? hit.collider->GetTransform().Position() : Vec3(shotAtHit, 0),
       .direction = direction,
       .hitPoint = Vec3(hitPoint, 0),
       .hitTop = end.hitTop,
       .validTarget = end.validTarget});
}

/// Clears the highlighted fields. A shot with three bubbles has three aim lines, but only the middle one
/// highlights fields.
void LauncherPreviewPathRenderer::ClearHighlights() const {
  const bool isMiddleLine = onRadialLineReachesImpactPoint.ListenerCount() > 0;
  if (isMiddleLine && launcher->Visualizer()) launcher->Visualizer()->ClearAllHighlights();
}

/// Shows a segment between each two points of the path, and hides the others.
void LauncherPreviewPathRenderer::AimLineAssignPoints(Engine::Colour color) {
  const std::size_t usedSegments = currentPreviewPoints.size() - 1;
  for (std::size_t i = 0; i < aimLineSegmentList.size(); ++i) {
    auto& segment = *aimLineSegmentList[i];
    if (i >= usedSegments) {
      segment.ResetLineSegment();
      continue;
    }
    segment.SetLinePoints({currentPreviewPoints[i], width}, {currentPreviewPoints[i + 1], width},
                          /*isLastLineSegment=*/i + 1 == usedSegments);
    segment.UpdateColor(color);
  }
}

void LauncherPreviewPathRenderer::SetOpacity(float opacity) {
  for (auto& segment : aimLineSegmentList) segment->SetOpacity(opacity);
}

void LauncherPreviewPathRenderer::AimCancelled(Vec2) {
  ToggleInputNotAllowedBillboard(Vec3(0), /*show=*/false);
  AimLineReset();
}

void LauncherPreviewPathRenderer::AimLineReset() {
  for (auto& segment : aimLineSegmentList) segment->ResetLineSegment();
}

void LauncherPreviewPathRenderer::Clear() {
  AimLineReset();
  ToggleInputNotAllowedBillboard({0, 1, 0}, /*show=*/false);
  DrawDebugPath(/*seconds=*/10);  // keeps the last path in view, to compare the shot with it
  currentPreviewPoints.clear();
}

/// Only shots that act along a line are refused if they hit nothing, so the sign never shows for others.
void LauncherPreviewPathRenderer::ToggleInputNotAllowedBillboard(Vec3 position, bool show) {
  if (!inputNotAllowed) return;
  const ILaunchableBubble* bubble = launcher ? launcher->ActiveBubble() : nullptr;
  inputNotAllowed->SetActive(show && bubble && bubble->GetImpactType() == ImpactType::LinearImpact);
  inputNotAllowed->GetTransform().SetPosition(position);
}

/// The boost for a longer aim line gives the length after a bounce.
void LauncherPreviewPathRenderer::GrantAimLineExtension(ItemType itemType, int amount) {
  if (itemType == ItemType::AimLineExtension) currentMaxBounceLineLength = static_cast<float>(amount);
}

/// Ends the boost of GrantAimLineExtension.
void LauncherPreviewPathRenderer::OnGameEnd() {
  currentMaxBounceLineLength = aimLineConfiguration->AimLineBounceLength();
}

}  // namespace QIV::Gameplay
