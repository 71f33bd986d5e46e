/*
 * Draws a short text into an offscreen picture and counts bright pixels to find out which letters
 * can be seen, first without and then with a debug build.
 */
#include "game/debug/hud/editor_draw_extension.h"

#include <gtest/gtest.h>

#include "engine/app/app.h"
#include "engine/app/test_world.h"
#include "engine/render/bitmap.h"
#include "engine/render/graphics.h"

namespace {

TEST(EditorDrawExtension, DrawsTextOnlyInDebugBuilds) {
  Engine::TestWorld world;
  const Engine::OffscreenGraphics graphics(100, 40);
  // The view is 2 units high on 40 pixels, so a unit has 20 pixels and the left edge is at -2.5.
  // The text's x of -2.4 is 2 pixels from it.
  world.Place("Eye tag=MainCamera pos=0,0,-10 +Camera halfHeight=1");
  world.Step();
  // Draws "Ab-1", and returns "#" for each of four places that has a visible letter.
  const auto visibleLetters = [&] {
    EditorDrawExtension::DrawText({-2.4f, -0.8f, 0}, "Ab-1");
    world.Step();
    const Engine::Bitmap picture = Engine::Graphics::ReadScreen();
    std::string columns;
    for (int left = 0; left < 88; left += 22) {
      int pixels = 0;
      for (int x = left; x < left + 22; ++x)
        for (int y = 0; y < 40; ++y) pixels += picture.At(x, y).r > 200;
      // A few stray bright pixels don't count as a letter.
      columns += pixels > 20 ? '#' : '.';
    }
    return columns;
  };
  EXPECT_EQ(visibleLetters(), "....");
  Engine::App::SetDebugBuild(true);
  EXPECT_EQ(visibleLetters(), "###.") << "A, b and 1 must be visible: there is no sign for the -";
}

}  // namespace
