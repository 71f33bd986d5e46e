/*
 * Fits a rectangle to a share of its parent through anchors, or over another rectangle through
 * world or viewport positions.
 */
#include "game/ui/ui_rect_extensions.h"

namespace Vexo::UIRectExtensions {

using Engine::Vec3;

namespace {
/// Moves the object into the plane of its parent.
void MoveIntoParentPlane(Engine::Transform& transform) {
  transform.SetLocalPosition(transform.LocalPosition() * Vec3(1, 1, 0));
}
}  // namespace

void SetAsProgressBar(Engine::Rect& rect, float normalizedValue) {
  // The value isn't clamped: 0.25 fills the left quarter, and 1.5 reaches past the parent's right
  // edge.
  rect.SetAnchors({0, 0}, {normalizedValue, 1});
  rect.SetOffsets({0, 0}, {0, 0});
}

void CopyPosition(Engine::Rect& rect, Engine::Rect& toCopy, Engine::Vec2 offset, Engine::Vec2 inset,
                  const Engine::Camera* uiCamera) {
  Engine::Transform& transform = rect.GetTransform();
  const Engine::Transform& original = toCopy.GetTransform();
  if (uiCamera) {  // the same place on the screen, but at the depth of this canvas
    // Must come first, because the depth read below has to be that of the parent's plane.
    MoveIntoParentPlane(transform);
    Vec3 onScreen = uiCamera->WorldToViewport(original.Position());
    onScreen.z = uiCamera->WorldToViewport(transform.Position()).z;
    transform.SetPosition(uiCamera->ViewportToWorld(onScreen));
  } else {
    transform.SetPosition(original.Position());
    // Must come after the copied world position, which brings along the depth of the original.
    MoveIntoParentPlane(transform);
  }
  rect.SetPivot(toCopy.Pivot());
  rect.SetAnchoredPosition(rect.AnchoredPosition() + offset);
  rect.SetSize(toCopy.Size() - inset);
  transform.SetLocalScale(original.LocalScale());
  transform.SetLocalAngles(original.LocalAngles());
}

}  // namespace Vexo::UIRectExtensions
