#include "game/ui/ui_rect_extensions.h"

namespace Vexo::UIRectExtensions {

using Engine::Vec3;

namespace {
void Flatten(Engine::Transform& place) { place.SetLocalPosition(place.LocalPosition() * Vec3(1, 1, 0)); }
}  // namespace

void SetAsProgressBar(Engine::Rect& rect, float normalizedValue) {
  rect.SetAnchors({0, 0}, {normalizedValue, 1});
  rect.SetOffsets({0, 0}, {0, 0});
}

void CopyPosition(Engine::Rect& rect, Engine::Rect& toCopy, Engine::Vec2 offset, Engine::Vec2 inset,
                  const Engine::Camera* uiCamera) {
  Engine::Transform& place = rect.GetTransform();
  const Engine::Transform& other = toCopy.GetTransform();
  if (uiCamera) {
    Flatten(place);
    Vec3 seen = uiCamera->WorldToViewport(other.Position());
    seen.z = uiCamera->WorldToViewport(place.Position()).z;
    place.SetPosition(uiCamera->ViewportToWorld(seen));
  } else {
    place.SetPosition(other.Position());
    Flatten(place);
  }
  rect.SetPivot(toCopy.Pivot());
  rect.SetAnchoredPosition(rect.AnchoredPosition() + offset);
  rect.SetSize(toCopy.Size() - inset);
  place.SetLocalScale(other.LocalScale());
  place.SetLocalAngles(other.LocalAngles());
}

}  // namespace Vexo::UIRectExtensions
