// Sprite pages leave GPU memory after a minute without use.
#include <GLES3/gl3.h>
#include <gtest/gtest.h>

#include "engine/app/content.h"
#include "engine/app/step_frame.h"
#include "engine/app/test_world.h"
#include "engine/assets/asset.h"
#include "engine/render/graphics.h"
#include "engine/render/sprite.h"

TEST(IdlePages, ASpritePageLeavesGpuMemoryAfterAMinuteWithoutUseAndComesBack) {
  const Engine::TestWorld world;
  const Engine::OffscreenGraphics graphics(16, 16);
  Engine::OpenContent();
  const auto sprite = Engine::Load<Engine::Sprite>("pets/kinds/cat");
  ASSERT_TRUE(sprite);
  const auto play = [](int seconds) {
    for (int frame = 0; frame < seconds * 10; ++frame) Engine::StepFrame(0.1);
  };
  // Each call of UploadedName counts as a use, and uploads the page if necessary.
  const GLuint name = sprite->Page().UploadedName();
  for (int use = 0; use < 2; ++use) {
    play(50);
    ASSERT_TRUE(glIsTexture(name));
    sprite->Page().UploadedName();
  }
  play(61);
  EXPECT_FALSE(glIsTexture(name));
  EXPECT_TRUE(glIsTexture(sprite->Page().UploadedName()));
}
