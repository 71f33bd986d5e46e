// Rectangles of screens that follow a value or another rectangle.
#pragma once
#include "engine/render/camera.h"
#include "engine/ui/rect.h"

namespace UIRectExtensions {

/// Fills that part of its parent, from the left.
void SetAsProgressBar(Engine::Rect& rect, float normalizedValue);

/// Puts a rectangle where another one is seen through the camera, also when its canvas lies at another
/// distance. It becomes smaller by the inset.
void CopyPosition(Engine::Rect& rect, Engine::Rect& toCopy, Engine::Vec2 offset, Engine::Vec2 inset,
                  const Engine::Camera* uiCamera);

}  // namespace UIRectExtensions
