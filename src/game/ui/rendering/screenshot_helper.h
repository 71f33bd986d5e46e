// Pictures of what a camera sees, for players to share.
#pragma once
#include <limits>

#include "engine/base/answer.h"
#include "engine/render/camera.h"
#include "engine/render/sprite.h"

namespace ScreenshotHelper {

constexpr int wholePicture = std::numeric_limits<int>::max();

/// All that it sees now. Canvases without a camera are no part of it.
Engine::Bitmap GetCurrentlyRenderedScreen(Engine::Camera& camera);
/// A part, in pixels from the lower left.
Engine::Bitmap GetCurrentlyRenderedScreenCropped(int x, int y, int width, int height, Engine::Camera& camera,
                                                 int depthBits = 24);
/// From the middle, or so many pixels above it.
Engine::Bitmap GetCurrentlyRenderedScreenCroppedAndCentered(int width, int height, Engine::Camera& camera,
                                                            int yPixleOffsetFromCenter);

/// The largest square that the picture holds, or a smaller one of so many pixels a side, goes to a file.
/// False when it can't be written.
bool TakeSquaredCenteredScreenshot(const std::string& path, Engine::Camera& camera,
                                   int yPixleOffsetFromCenter, int largestSide = wholePicture);
/// And comes back from it. Either answer may be none.
void TakeScreenshot(const std::string& path, Engine::Camera& camera,
                    Engine::Answer<Engine::Asset<Engine::Sprite>> onDone, Engine::Answer<> onFailed,
                    int yPixleOffsetFromCenter, int largestSide = wholePicture);

}  // namespace ScreenshotHelper

enum class TextureRotation { cw90Deg, cw180Deg, ccw90Deg };

namespace EditorTextureExtension {

Engine::Bitmap Rotate(const Engine::Bitmap& texture, TextureRotation rotation);
/// Left for right, top for bottom, or both.
Engine::Bitmap Mirror(const Engine::Bitmap& texture, bool xAxis, bool yAxis);
/// Seen from behind: with y upwards, clockwise turns to the left.
Engine::Vec2 RotateBy90Degrees(Engine::Vec2 v, bool clockwise);

}  // namespace EditorTextureExtension
