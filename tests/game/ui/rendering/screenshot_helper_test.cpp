#include "game/ui/rendering/screenshot_helper.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/render/graphics.h"
#include "engine/system/files.h"
#include "game/core/app.h"

namespace ScreenshotHelper {
namespace {

TEST(Screenshots, AreSquareAndShowOnlyTheCamerasViewInEveryWindow) {
  const struct {
    int width, height;
    int offset;  // how many pixels above the middle of the window to take the square from
    int largestSide = wholePicture;
  } windows[] = {{60, 21, 0},   {60, 21, 15},   {21, 60, 0},
                 {21, 60, 500}, {21, 60, -500}, {45, 60, /*offset=*/9, /*largestSide=*/21}};
  // The shorter side of the window, or the largest side that is asked for. An offset of 500 is beyond the
  // window's edge, and must be limited.
  constexpr int expectedSide = 21;
  for (auto& window : windows) {
    SCOPED_TRACE(std::to_string(window.width) + ' ' + std::to_string(window.offset));
    Engine::TestWorld world;
    Engine::OffscreenGraphics graphics(window.width, window.height);
    auto& eye = world.Place("Eye tag=MainCamera +Camera background=#ffffff");
    eye.Add<Vexo::App>();
    world.Step();
    auto& camera = *eye.Get<Engine::Camera>();
    const std::string path = Engine::Files::DataFolder() + "/pet.png";
    Engine::Files::Write(path, "an older one");
    std::string answer;  // the width of the picture, or "failed"
    TakeScreenshot(
        path, camera,
        {&eye,
         [&](const Engine::Asset<Engine::Sprite>& pet) { answer += std::to_string(int(pet->Size().x)); }},
        {&eye, [&] { answer += "failed"; }}, window.offset, window.largestSide);
    EXPECT_EQ(answer, std::to_string(expectedSide));
    const auto picture = Engine::Bitmap::Decode(*Engine::Files::Read(path));
    EXPECT_EQ(picture->height, expectedSide);
    for (const Engine::Rgba pixel : picture->pixels)
      ASSERT_GT(pixel.g, 250) << "all of the picture must show the camera's view, which is white";
    EXPECT_EQ(camera.Target(), nullptr);
  }
}

}  // namespace
}  // namespace ScreenshotHelper

namespace EditorTextureExtension {
namespace {

using Engine::Bitmap;

/// Returns the red values, row by row from the top.
std::string RedValues(const Bitmap& picture) {
  std::string text;
  for (int y = picture.height; y-- > 0;) {
    for (int x = 0; x < picture.width; ++x) text += static_cast<char>(picture.At(x, y).r);
    text += y ? "/" : "";
  }
  return text;
}

TEST(Textures, CanBeRotatedAndMirrored) {
  // A picture of 3 x 2 pixels, written row by row from the top.
  Bitmap letters(3, 2);
  for (int i = 0; i < 6; ++i) letters.At(i % 3, 1 - i / 3).r = static_cast<std::uint8_t>('a' + i);
  ASSERT_EQ(RedValues(letters), "abc/def");
  EXPECT_EQ(RedValues(Rotate(letters, TextureRotation::cw90Deg)), "da/eb/fc");
  EXPECT_EQ(RedValues(Rotate(letters, TextureRotation::ccw90Deg)), "cf/be/ad");
  EXPECT_EQ(RedValues(Rotate(letters, TextureRotation::cw180Deg)), "fed/cba");
  EXPECT_EQ(RedValues(Mirror(letters, /*xAxis=*/true, /*yAxis=*/false)), "cba/fed");
  EXPECT_EQ(RedValues(Mirror(letters, false, true)), "def/abc");
  EXPECT_EQ(RedValues(Mirror(letters, false, false)), "abc/def");
  // In pictures, y points down: a vector to the right turns clockwise to one that points down.
  EXPECT_EQ(RotateBy90Degrees({1, 0}, /*clockwise=*/true), Engine::Vec2(0, 1));
  EXPECT_EQ(RotateBy90Degrees({1, 0}, false), Engine::Vec2(0, -1));
}

}  // namespace
}  // namespace EditorTextureExtension
