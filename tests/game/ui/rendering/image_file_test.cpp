#include "game/ui/rendering/image_file.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/system/files.h"
#include "game/core/app.h"

namespace Vexo::IO::FileHelper {
namespace {

TEST(ImageFile, IsHandedOverAsSoonAsItIsThere) {
  Engine::TestWorld world;
  auto& asker = world.Place("Game");
  asker.Add<Vexo::App>();
  world.Step();
  const std::string path = Engine::Files::DataFolder() + "/PetScreenshot.png";
  std::string heard;
  const auto ask = [&](int frames) {
    TryLoadFileAsynchronously(
        path, {&asker, [&](Asset<Texture> picture) { heard += std::to_string(picture->Width()) + " wide "; }},
        {&asker, [&] { heard += "failed "; }}, frames);
    return std::exchange(heard, "");
  };
  EXPECT_EQ(ask(0), "failed ");
  EXPECT_EQ(ask(5), "");
  world.Play(4.5, 1);
  EXPECT_EQ(std::exchange(heard, ""), "failed ");

  EXPECT_EQ(ask(5), "");
  Clear();
  world.Play(6, 1);
  EXPECT_EQ(std::exchange(heard, ""), "") << "a caller must not be called after its time-out";

  EXPECT_EQ(ask(200), "");
  world.Play(3, 1);
  EXPECT_TRUE(WriteTextureToDiskAsPNG(Texture(Engine::Bitmap(30, 20)), path));
  EXPECT_TRUE(Engine::Files::Read(path)->starts_with("\xff\xd8")) << "the file must be a JPEG";
  EXPECT_EQ(heard, "");
  world.Step();
  EXPECT_EQ(std::exchange(heard, ""), "30 wide ");
  EXPECT_EQ(ask(0), "30 wide ") << "a file that exists must be delivered inside the call";

  const Asset<Sprite> sprite = LoadNewSprite(path, 10);
  EXPECT_EQ(sprite->Pivot(), Engine::Vec2(0));
  EXPECT_EQ(sprite->PixelsPerUnit(), 10);
  Engine::Files::Write(path, "no picture");
  EXPECT_EQ(ask(200), "failed ");
  EXPECT_FALSE(LoadNewSprite(path, 10));
}

}  // namespace
}  // namespace Vexo::IO::FileHelper
