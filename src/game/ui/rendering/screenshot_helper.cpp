/*
 * Renders a camera into a borrowed target and reads back a rectangle of pixels, then saves,
 * reloads or rearranges such pictures. The screenshot functions build on each other: the whole,
 * centred and square versions all end in GetCurrentlyRenderedScreenCropped(), which does the
 * rendering. TakeScreenshot() also loads the written file again and hands it over as a sprite. The
 * bitmap functions below are separate from this, and compute a new position for each pixel.
 */
#include "game/ui/rendering/screenshot_helper.h"

#include "engine/system/files.h"
#include "game/ui/rendering/image_file.h"

using Engine::Bitmap;

namespace ScreenshotHelper {

namespace Files = Vexo::IO::FileHelper;

Bitmap GetCurrentlyRenderedScreenCropped(int x, int y, int width, int height, Engine::Camera& camera,
                                         int depthBits) {
  // The target has the camera's full size even for a small crop, so that `x` and `y` are pixels of
  // the whole view.
  const auto target = Engine::RenderTarget::Borrow(camera.Width(), camera.Height(), depthBits);
  Engine::RenderTarget* const originalTarget = camera.Target();
  camera.SetTarget(target.get());
  camera.Render();
  // Without this, the camera would go on rendering into the borrowed target after this function
  // returns.
  camera.SetTarget(originalTarget);
  return target->Read(x, y, width, height);
}

Bitmap GetCurrentlyRenderedScreenCroppedAndCentered(int width, int height, Engine::Camera& camera,
                                                    int yPixleOffsetFromCenter) {
  // In a view of 1920 by 1080, a square of 500 starts at 710,290 when the offset is 0.
  return GetCurrentlyRenderedScreenCropped((camera.Width() - width) / 2,
                                           yPixleOffsetFromCenter + (camera.Height() - height) / 2, width,
                                           height, camera);
}

Bitmap GetCurrentlyRenderedScreen(Engine::Camera& camera) {
  return GetCurrentlyRenderedScreenCropped(0, 0, camera.Width(), camera.Height(), camera);
}

bool TakeSquaredCenteredScreenshot(const std::string& path, Engine::Camera& camera,
                                   int yPixleOffsetFromCenter, int largestSide) {
  const int side = std::min({camera.Width(), camera.Height(), largestSide});
  // Keeps the square inside the view. With a height of 601 and a side of 500, the margins are 50
  // below and 51 above, so the lower edge can lie from 0 to 101. The odd pixel goes above because
  // the centring function also rounds the lower margin down.
  const int marginBelow = (camera.Height() - side) / 2, marginAbove = camera.Height() - side - marginBelow;
  const int offset = std::clamp(yPixleOffsetFromCenter, -marginBelow, marginAbove);
  return Files::WriteTextureToDiskAsPNG(
      Engine::Texture(GetCurrentlyRenderedScreenCroppedAndCentered(side, side, camera, offset)), path);
}

void TakeScreenshot(const std::string& path, Engine::Camera& camera,
                    Engine::Answer<Engine::Asset<Engine::Sprite>> onDone, Engine::Answer<> onFailed,
                    int yPixleOffsetFromCenter, int largestSide) {
  constexpr int framesTillTimeout = 200;
  constexpr float pixelsPerUnit = 100;
  // If writing failed with an old file still there, the load below could deliver the picture of an
  // earlier call.
  Engine::Files::Delete(path);
  TakeSquaredCenteredScreenshot(path, camera, yPixleOffsetFromCenter, largestSide);
  Engine::Tracked* const asker = onDone.Asker();  // if it is destroyed, nothing is called
  Files::TryLoadFileAsynchronously(path,
                                   {asker,
                                    [onDone](const Engine::Asset<Engine::Texture>& picture) mutable {
                                      onDone(Files::ConvertToSprite(picture, pixelsPerUnit));
                                    }},
                                   std::move(onFailed), framesTillTimeout);
}

}  // namespace ScreenshotHelper

namespace EditorTextureExtension {

namespace {
struct PixelPosition {
  int x, y;  // counted from the lower left
};

/// Returns a picture of this size. `newPosition` gets the old position of a pixel, and returns the new one.
template <class F>
Bitmap MovePixels(const Bitmap& original, int width, int height, F&& newPosition) {
  Bitmap moved(width, height);
  for (int y = 0; y < original.height; ++y)
    for (int x = 0; x < original.width; ++x) {
      const PixelPosition position = newPosition(x, y);
      // `newPosition` must map each pixel to a different place inside the new size, or some pixels
      // of the result are never written.
      moved.At(position.x, position.y) = original.At(x, y);
    }
  return moved;
}
}  // namespace

Bitmap Rotate(const Bitmap& texture, TextureRotation rotation) {
  const int width = texture.width, height = texture.height;
  // Where the pixel at x,y moves to. `y` is counted from the bottom.
  const auto clockwise = [=](int x, int y) { return PixelPosition{y, width - 1 - x}; };
  // In a picture of 3 by 2, this moves the lower left pixel 0,0 to 1,0, the lower right of the new
  // picture. `clockwise` moves it to 0,2, the upper left.
  const auto counterclockwise = [=](int x, int y) { return PixelPosition{height - 1 - y, x}; };
  switch (rotation) {
    // Quarter turns swap the sides, so 3 by 2 becomes 2 by 3.
    case TextureRotation::cw90Deg: return MovePixels(texture, height, width, clockwise);
    case TextureRotation::ccw90Deg: return MovePixels(texture, height, width, counterclockwise);
    default:  // cw180Deg
      // Mirroring both axes equals a half turn: in 3 by 2, the pixel 0,0 goes to 2,1.
      return Mirror(texture, /*xAxis=*/true, /*yAxis=*/true);
  }
}

Bitmap Mirror(const Bitmap& texture, bool xAxis, bool yAxis) {
  const int width = texture.width, height = texture.height;
  return MovePixels(texture, width, height, [=](int x, int y) {
    return PixelPosition{xAxis ? width - 1 - x : x, yAxis ? height - 1 - y : y};
  });
}

// With y pointing down, clockwise turns 1,0 (right) into 0,1 (down). Rotate() counts y from the
// bottom instead, so don't carry positions from one to the other unchanged.
Engine::Vec2 RotateBy90Degrees(Engine::Vec2 v, bool clockwise) {
  return clockwise ? Engine::Vec2(-v.y, v.x) : Engine::Vec2(v.y, -v.x);
}

}  // namespace EditorTextureExtension
