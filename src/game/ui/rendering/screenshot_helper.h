// Pictures of what a camera sees, for players to share.
#pragma once
#include <limits>

#include "engine/base/answer.h"
#include "engine/render/camera.h"
#include "engine/render/sprite.h"

namespace ScreenshotHelper {

constexpr int wholePicture = std::numeric_limits<int>::max();

/// Renders all that the camera sees. Canvases without a camera are left out.
Engine::Bitmap GetCurrentlyRenderedScreen(Engine::Camera& camera);
/// Renders a part of the camera's view. `x` and `y` are pixels from the lower left.
Engine::Bitmap GetCurrentlyRenderedScreenCropped(int x, int y, int width, int height, Engine::Camera& camera,
                                                 int depthBits = 24);
/// Renders the part around the middle of the view, moved up by `yPixleOffsetFromCenter` pixels.
Engine::Bitmap GetCurrentlyRenderedScreenCroppedAndCentered(int width, int height, Engine::Camera& camera,
                                                            int yPixleOffsetFromCenter);

/// Writes a square picture of the view's middle to a file. The square is as large as possible, up to
/// `largestSide` pixels. Returns false when writing fails.
bool TakeSquaredCenteredScreenshot(const std::string& path, Engine::Camera& camera,
                                   int yPixleOffsetFromCenter, int largestSide = wholePicture);
/// Writes a square picture to a file, then loads it from there. Both callbacks may be empty.
void TakeScreenshot(const std::string& path, Engine::Camera& camera,
                    Engine::Answer<Engine::Asset<Engine::Sprite>> onDone, Engine::Answer<> onFailed,
                    int yPixleOffsetFromCenter, int largestSide = wholePicture);

}  // namespace ScreenshotHelper

enum class TextureRotation { cw90Deg, cw180Deg, ccw90Deg };

namespace EditorTextureExtension {

Engine::Bitmap Rotate(const Engine::Bitmap& texture, TextureRotation rotation);
/// `xAxis` swaps left and right, `yAxis` swaps top and bottom.
Engine::Bitmap Mirror(const Engine::Bitmap& texture, bool xAxis, bool yAxis);
/// Assumes that y points down. If it points up, `clockwise` turns the other way.
Engine::Vec2 RotateBy90Degrees(Engine::Vec2 v, bool clockwise);

}  // namespace EditorTextureExtension
