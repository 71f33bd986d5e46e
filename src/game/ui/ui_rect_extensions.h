// Places one rectangle over another.
#pragma once
#include "engine/render/camera.h"
#include "engine/ui/rect.h"

namespace Vexo::UIRectExtensions {

/// Makes `rect` fill its parent from the left. `normalizedValue` is the filled fraction of the width.
void SetAsProgressBar(Engine::Rect& rect, float normalizedValue);

/// Puts `rect` exactly over `toCopy`, moved by `offset` and smaller by `inset`. With a camera, they match on
/// the screen even when their canvases are at different depths.
void CopyPosition(Engine::Rect& rect, Engine::Rect& toCopy, Engine::Vec2 offset, Engine::Vec2 inset,
                  const Engine::Camera* uiCamera = nullptr);

}  // namespace Vexo::UIRectExtensions
