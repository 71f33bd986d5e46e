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
  if (!launcher->AllowInput()) {
    HideNoTargetSign();  // an earlier aim line stays until the launcher calls Clear
    return;
  }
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
    return {.point = Vec3(beforeHit, 0), .validTarget = false, .hitTop = true};
  if (layer == borderLayer.number) return {.point = Vec3(shotAtHit, 0), .bounces = true};
  return {.point = Vec3(beforeHit, 0), .hitTop = layer != bubbleOnRackLayer.number};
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

/// Returns where the line is cut off because it gets too high, or nullopt if it ends before that. Only the
/// line is cut off: the shot flies on.
std::optional<Vec3> LauncherPreviewPathRenderer::FindCutOff(Vec2 from, Vec2 direction, float length) const {
  const float maxHeight = MaxLineHeight();
  const bool getsTooHigh = from.y + direction.y * length >= maxHeight && direction.y > 1e-3f;
  if (!getsTooHigh) return {};
  return Vec3(from + direction * ((maxHeight - from.y) / direction.y), 0);
}

/// Adds the end of the line's next straight part to currentPreviewPoints, and then the parts after each
/// bounce. Also tells the listeners what the shot would hit, so that they highlight it.
void LauncherPreviewPathRenderer::FindPreviewPath(Vec2 from, Vec2 direction, bool afterBounce) {
  if (currentPreviewPoints.size() == PreviewPointAmount) return ClearHighlights();  // too many bounces
  ILaunchableBubble& bubble = *launcher->ActiveBubble();
  const bool showsWholePath = aimLineConfiguration->HasExtendedAimLine(bubble.Type());
  const float maxLength = afterBounce && !showsWholePath ? currentMaxBounceLineLength : Engine::endless;
  Engine::SweepHit hit = Engine::Physics::Sweep(from, direction, aimLineConfiguration->AimLineBoxCastWidth(),
                                                maxLength, layersToDetectCollisionsIn.bits);
  // Returns if nothing is in the way, not even a wall.
  if (!hit && !afterBounce) return;
  if (!hit) hit.distance = currentMaxBounceLineLength;  // the line ends in the air

  if (currentPreviewPoints.empty()) currentPreviewPoints.push_back(LineStart(from, direction));
  PartEnd end = FindPartEnd(hit, from, direction);
  const bool mayBeCutOff = !showsWholePath && !afterBounce;
  const std::optional<Vec3> cutOff = mayBeCutOff ? FindCutOff(from, direction, hit.distance) : std::nullopt;
  if (cutOff) end.point = *cutOff;
  currentPreviewPoints.push_back(end.point);

  const bool goesOn = end.bounces && !cutOff && ShowsBounce(bubble);
  if (goesOn)
    FindPreviewPath(from + direction * hit.distance, glm::reflect(direction, hit.normal),
                    /*afterBounce=*/true);
  if (bubble.GetImpactType() == ImpactType::RadialImpact) {
    // If the line goes on, the call for its next part has reported where the shot explodes.
    if (!end.bounces)
      ReportRadialImpact(bubble, hit, from, direction, end);
    else if (!goesOn)
      ClearHighlights();  // the line ends before it reaches a target
  } else if (bubble.GetImpactType() == ImpactType::LinearImpact) {
    // A line that is cut off counts as valid, because the shot itself flies on.
    onLinearLineReachesImpactPoint.CallListeners({.start = Vec3(from, 0),
                                                  .direction = direction,
                                                  .extent = bubble.GetImpactExtent(),
                                                  .validTarget = end.validTarget || cutOff});
  }
  UpdateNoTargetSign(bubble, end.point, direction);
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
  const std::vector<Vec3>& points = currentPreviewPoints;
  for (std::size_t start = 0; start < aimLineSegmentList.size(); ++start) {
    AimLineSegmentView& segment = *aimLineSegmentList[start];
    const std::size_t end = start + 1;
    if (end >= points.size()) {
      segment.ResetLineSegment();
      continue;
    }
    const bool isLastSegment = end + 1 == points.size();
    segment.SetLinePoints({points[start], width}, {points[end], width}, isLastSegment);
    segment.UpdateColor(color);
  }
}

void LauncherPreviewPathRenderer::SetOpacity(float opacity) {
  for (auto& segment : aimLineSegmentList) segment->SetOpacity(opacity);
}

void LauncherPreviewPathRenderer::AimCancelled(Vec2) {
  HideNoTargetSign();
  AimLineReset();
}

void LauncherPreviewPathRenderer::AimLineReset() {
  for (auto& segment : aimLineSegmentList) segment->ResetLineSegment();
}

void LauncherPreviewPathRenderer::Clear() {
  AimLineReset();
  HideNoTargetSign();
  DrawDebugPath(/*seconds=*/10);  // keeps the last path in view, to compare the shot with it
  currentPreviewPoints.clear();
}

/// Shows a sign near the end of the line if the launcher would refuse the shot. It refuses only a shot that
/// acts along a line and would hit nothing.
void LauncherPreviewPathRenderer::UpdateNoTargetSign(const ILaunchableBubble& bubble, Vec3 lineEnd,
                                                     Vec2 direction) {
  if (!inputNotAllowed) return;
  const bool actsAlongLine = bubble.GetImpactType() == ImpactType::LinearImpact;
  const bool wouldHitNothing = launcher->Visualizer()->CurrentHighlightedHexfieldCount() <= 0;
  const bool isAiming = launcher->LastInputPosition() != Launcher::InputPositionState::Invalid;
  inputNotAllowed->SetActive(actsAlongLine && wouldHitNothing && isAiming);
  inputNotAllowed->GetTransform().SetPosition(Vec3(Vec2(lineEnd) - direction, 0));
}

void LauncherPreviewPathRenderer::HideNoTargetSign() {
  if (inputNotAllowed) inputNotAllowed->SetActive(false);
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
