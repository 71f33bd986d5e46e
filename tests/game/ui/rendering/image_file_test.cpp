#include "game/ui/rendering/image_file.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/system/files.h"
#include "game/core/app.h"

namespace Vexo::IO::FileHelper {
namespace {

TEST(ImageFile, ALoadWaitsForItsFileUntilTheTimeout) {
  Engine::TestWorld world;
  auto& receiver = world.Place("Game");
  receiver.Add<Vexo::App>();
  world.Step();
  const std::string path = Engine::Files::DataFolder() + "/PetScreenshot.png";
  std::string answers;
  // Returns what was called immediately: nothing while the load waits for the file.
  const auto load = [&](int framesTillTimeout) {
    TryLoadFileAsynchronously(
        path,
        {&receiver, [&](Asset<Texture> picture) { answers += std::to_string(picture->Width()) + " wide "; }},
        {&receiver, [&] { answers += "failed "; }}, framesTillTimeout);
    return std::exchange(answers, "");
  };
  EXPECT_EQ(load(0), "failed ") << "there is no file yet, and no time to wait for it";
  EXPECT_EQ(load(5), "");
  world.Play(4.5, /*frame=*/1);  // until the five frames are over
  EXPECT_EQ(std::exchange(answers, ""), "failed ");

  EXPECT_EQ(load(5), "");
  Clear();  // stops waiting
  world.Play(6, 1);
  EXPECT_EQ(std::exchange(answers, ""), "") << "after Clear, not even the time-out may be reported";

  EXPECT_EQ(load(200), "");
  world.Play(3, 1);
  EXPECT_TRUE(WriteTextureToDiskAsPNG(Texture(Engine::Bitmap(30, 20)), path));
  EXPECT_TRUE(Engine::Files::Read(path)->starts_with("\xff\xd8"))
      << "the file must be a JPEG, which is smaller, whatever its name says";
  EXPECT_EQ(answers, "");
  world.Step();  // finds the file
  EXPECT_EQ(std::exchange(answers, ""), "30 wide ");
  EXPECT_EQ(load(0), "30 wide ") << "a file that exists must be delivered inside the call";

  const Asset<Sprite> sprite = LoadNewSprite(path, 10);
  EXPECT_EQ(sprite->Pivot(), Engine::Vec2(0));
  EXPECT_EQ(sprite->PixelsPerUnit(), 10);
  Engine::Files::Write(path, "no picture");
  EXPECT_EQ(load(200), "failed ");
  EXPECT_FALSE(LoadNewSprite(path, 10));
}

}  // namespace
}  // namespace Vexo::IO::FileHelper
