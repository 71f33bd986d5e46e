#include "game/ui/ui_rect_extensions.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/ui/canvas.h"

namespace Vexo {
namespace {

// The inset makes the cover smaller than the button. Both have their pivot in the lower right corner, so this
// corner must be at the same place on the screen.
TEST(UIRectExtensions, CopyPositionCoversAButtonThatIsOnACanvasAtAnotherDistance) {
  Engine::TestWorld world;
  auto& camera = *world.Place("Camera tag=MainCamera +Camera").Get<Engine::Camera>();
  auto& screen = world.Place(
      "Screen at=fill +Canvas distance=20\n"
      "  Panel at=top pos=30,-200 size=600,400\n"
      "    Button at=bottomright pos=-20,40 size=300,120");
  auto& tutorial = world.Place("Tutorial at=fill +Canvas distance=5\n  Cover size=10,10");
  screen.Get<Engine::Canvas>()->SetCamera(&camera);
  tutorial.Get<Engine::Canvas>()->SetCamera(&camera);
  world.Step();

  auto& button = *Engine::Rect::Of(*screen.Find("Panel/Button"));
  auto& cover = *Engine::Rect::Of(*tutorial.Child("Cover"));
  UIRectExtensions::CopyPosition(cover, button, /*offset=*/{0, 0}, /*inset=*/{20, 10}, &camera);
  const auto lowerRightCornerOnScreen = [&](Engine::Rect& rect) {
    const Engine::Box area = rect.Area();
    return camera.WorldToScreen(rect.GetTransform().PointToWorld({area.Right(), area.bottom, 0}));
  };
  EXPECT_NEAR(lowerRightCornerOnScreen(cover).x, lowerRightCornerOnScreen(button).x, 0.1);
  EXPECT_NEAR(lowerRightCornerOnScreen(cover).y, lowerRightCornerOnScreen(button).y, 0.1);
  EXPECT_EQ(cover.Size(), Engine::Vec2(300 - 20, 120 - 10));
}

}  // namespace
}  // namespace Vexo
