/*
 * Tests writing a texture to disk and loading it again as a texture or a sprite. A load looks for
 * its file at once and, if there is none, keeps looking as frames pass until its time-out. The
 * fixture records in one string which of the two callbacks answered, so "none yet" means neither
 * has.
 */
#include "game/ui/rendering/image_file.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/system/files.h"
#include "game/core/app.h"

namespace Vexo::IO::FileHelper {
namespace {

class ImageFile : public testing::Test {
 protected:
  Engine::TestWorld world;
  Engine::SceneObject& receiver = world.Place("Game");
  const std::string path = Engine::Files::DataFolder() + "/PetScreenshot.png";
  std::string answer;

  void SetUp() override {
    receiver.Add<Vexo::App>();
    world.Step();
  }
  void Load(int framesTillTimeout) {
    // Set before the load starts, because the load may answer during the call. Set afterwards, it
    // would overwrite that answer.
    answer = "none yet";
    TryLoadFileAsynchronously(
        path,
        {&receiver, [this](Asset<Texture> picture) { answer = std::to_string(picture->Width()) + " wide"; }},
        {&receiver, [this] { answer = "failed"; }}, framesTillTimeout);
  }
  void PlayFrames(int count) {
    for (int i = 0; i < count; ++i) world.Step();
  }
  void WriteImage(int width) {
    EXPECT_TRUE(WriteTextureToDiskAsPNG(Texture(Engine::Bitmap(width, /*height=*/20)), path));
  }
};

TEST_F(ImageFile, ALoadWaitsForItsFile) {
  Load(/*framesTillTimeout=*/200);
  PlayFrames(3);
  WriteImage(/*width=*/30);
  EXPECT_EQ(answer, "none yet");
  world.Step();  // finds the file
  EXPECT_EQ(answer, "30 wide");

  Load(/*framesTillTimeout=*/0);
  EXPECT_EQ(answer, "30 wide") << "a file that exists must be loaded immediately";
}

TEST_F(ImageFile, ALoadFailsIfThereIsNoFileUntilTheTimeout) {
  // With no frames to wait, a missing file is reported during the call itself.
  Load(/*framesTillTimeout=*/0);
  EXPECT_EQ(answer, "failed");

  Load(/*framesTillTimeout=*/5);
  // Four of the five frames pass without an answer, and the fifth brings the failure.
  PlayFrames(4);
  EXPECT_EQ(answer, "none yet");
  world.Step();
  EXPECT_EQ(answer, "failed");
}

TEST_F(ImageFile, ClearStopsWaitingWithoutAnAnswer) {
  Load(/*framesTillTimeout=*/5);
  Clear();
  // Twice as long as the time-out, so a load that was still waiting would have failed by now.
  PlayFrames(10);
  EXPECT_EQ(answer, "none yet");
}

TEST_F(ImageFile, IsAJpegEvenIfItsNameEndsInPng) {
  WriteImage(/*width=*/30);
  // The data is a JPEG whatever the path says, so the test looks at the first bytes.
  EXPECT_TRUE(Engine::Files::Read(path)->starts_with("\xff\xd8")) << "each JPEG begins with these bytes";
}

TEST_F(ImageFile, BecomesASpriteWithItsPivotAtTheLowerLeft) {
  WriteImage(/*width=*/30);
  // At 10 pixels per unit, the picture of 30 by 20 pixels is 3 by 2 units large.
  const Asset<Sprite> sprite = LoadNewSprite(path, /*pixelsPerUnit=*/10);
  EXPECT_EQ(sprite->Pivot(), Engine::Vec2(0));
  EXPECT_EQ(sprite->PixelsPerUnit(), 10);
}

TEST_F(ImageFile, AFileThatIsNoPictureIsRefused) {
  Engine::Files::Write(path, "no picture");
  Load(/*framesTillTimeout=*/200);
  EXPECT_EQ(answer, "failed") << "it must not wait for a better file";
  // The caller gets an empty asset here, not an exception, and has to check for it.
  EXPECT_FALSE(LoadNewSprite(path, /*pixelsPerUnit=*/10));
}

}  // namespace
}  // namespace Vexo::IO::FileHelper
