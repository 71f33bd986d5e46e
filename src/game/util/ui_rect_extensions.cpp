/*
 * Places a rectangle by its anchors or by the transform of another rectangle. Both functions set
 * the values once, so call them again when the source changes.
 */
#include "game/util/ui_rect_extensions.h"

namespace UIRectExtensions {

using Engine::Vec3;

void SetAsProgressBar(Engine::Rect& rect, float normalizedValue) {
  rect.SetAnchors({0, 0}, {normalizedValue, 1});
  rect.SetSizeDifference({0, 0});
}

void CopyPosition(Engine::Rect& rect, Engine::Rect& toCopy, Engine::Vec2 offset, Engine::Vec2 inset,
                  const Engine::Camera* uiCamera) {
  Engine::Transform& own = rect.GetTransform();
  const Engine::Transform& other = toCopy.GetTransform();
  const auto flatten = [&own] { own.SetLocalPosition({own.LocalPosition().x, own.LocalPosition().y, 0}); };
  if (uiCamera) {
    // Flattens first, because the depth read below must be the one the rectangle keeps. Without a
    // camera, flattening comes last, since SetPosition also sets the depth.
    flatten();
    Vec3 seen = uiCamera->WorldToViewport(other.Position());
    // Keeps the rectangle's own distance from the camera and takes only x and y from the other
    // one.
    seen.z = uiCamera->WorldToViewport(own.Position()).z;
    own.SetPosition(uiCamera->ViewportToWorld(seen));
  } else {
    own.SetPosition(other.Position());
    flatten();
  }
  rect.SetPivot(toCopy.Pivot());
  rect.SetAnchoredPosition(rect.AnchoredPosition() + offset);
  rect.SetSize(toCopy.Size() - inset);
  own.SetLocalScale(other.LocalScale());
  own.SetLocalAngles(other.LocalAngles());
}

}  // namespace UIRectExtensions
