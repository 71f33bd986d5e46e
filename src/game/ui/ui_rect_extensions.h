// Rectangles that lie over others.
#pragma once
#include "engine/render/camera.h"
#include "engine/ui/rect.h"

namespace Vexo::UIRectExtensions {

/// Fills that fraction of its parent's width, from the left.
void SetAsProgressBar(Engine::Rect& rect, float normalizedValue);

/// Lies exactly over another one, moved by `offset` and smaller by `inset`. With a camera the two may belong
/// to canvases at different depths: they cover each other on the screen.
void CopyPosition(Engine::Rect& rect, Engine::Rect& toCopy, Engine::Vec2 offset, Engine::Vec2 inset,
                  const Engine::Camera* uiCamera = nullptr);

}  // namespace Vexo::UIRectExtensions
