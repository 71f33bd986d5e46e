// The packed islands, as the game will use them.
#include <gtest/gtest.h>

#include "engine/animate/animator.h"
#include "engine/app/content.h"
#include "engine/app/step_frame.h"
#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/render/bitmap.h"
#include "engine/render/highlight.h"
#include "engine/render/mesh_renderer.h"
#include "engine/render/sky.h"
#include "engine/scene/scenes.h"
#include "engine/text/terms.h"
#include "gallery/island_show.h"

namespace Gallery {
namespace {

// Runs at 30 frames per second, so 0.1 seconds are 3 frames. Animations and scripts go on, but
// nothing is rendered.
void PlayWithoutDrawing(double seconds) {
  for (int frame = 0; frame < seconds * 30; ++frame) Engine::StepFrame(1 / 30., false);
}

TEST(Islands, ScenesHaveAllUpgradesAndSpawnPointsOfTheirRecords) {
  Engine::TestWorld world;
  Engine::OpenContent();
  std::vector<int> ids;
  for (const auto& data : IslandShow::All()) {
    SCOPED_TRACE(data->SceneName());
    const IslandShow show(data);
    const auto& record = data->IslandUpgrade();
    ASSERT_EQ(show.Upgrades().size(), record.Major.size() + record.Minor.size());
    EXPECT_EQ(static_cast<int>(show.Places().size()), data->TotalSpawnPoints());
    ids.push_back(data->Id());
  }
  // Compares only the first eleven, so islands added behind them don't break the test. The minimum
  // keeps resize from filling a list that is too short with zeros.
  ids.resize(std::min<std::size_t>(ids.size(), 11));
  EXPECT_EQ(ids, (std::vector{8, 2, 1, 7, 9, 10, 11, 12, 13, 14, 15}))
      << "add new islands at the end: saved progress and tutorial steps refer to these ids";
  EXPECT_NE(Engine::Terms::Get("FTUEStep/ContextualIslandUnlock_8_major12"), "")
      << "the texts that are packed with the islands must be found";
}

TEST(Islands, LoadAsScenesInTheBackground) {
  Engine::TestWorld world;
  Engine::OpenContent();
  Engine::Assets::Add("island_ftux", Engine::BundleFile::Open("assets/android/island_ftux"));
  Engine::SceneLoad load = Engine::LoadSceneInBackground("KettleCove", Engine::SceneMode::Add);
  load.AddWhenLoaded();
  // The limit ends the test if the load neither finishes nor fails; the check below then fails,
  // because the load isn't done.
  for (int frame = 0; frame < 1000 && !load.Done() && !load.Failed(); ++frame)
    Engine::StepFrame(1 / 60., false);
  EXPECT_TRUE(load.Done() && !load.Failed());
}

TEST(Islands, AnUpgradeStaysBuiltWhenTheIslandIsSwitchedOffAndCanBeBuiltAgain) {
  Engine::TestWorld world;
  Engine::OpenContent();
  IslandShow show(IslandShow::All()[0]);
  Engine::SceneObject &upgrade = *show.Upgrades()[0], &visuals = *show.Root().Child("Visuals");
  const auto& sky = *visuals.FindInSubtree<Engine::Sky>();
  // An upgrade's child Add has what it adds to the island, and Remove has what it replaces. When it is built,
  // its Look has grown to full size.
  const auto isBuilt = [&] {
    return upgrade.Child("Add")->Active() && !upgrade.Child("Remove")->Active() &&
           upgrade.Find("Add/Look")->GetTransform().LocalScale() == Engine::Vec3(1);
  };
  PlayWithoutDrawing(0.1);
  // Read after a few frames, so that the sky is compared in its running state and not as it was
  // loaded.
  const float redBefore = sky.dusk.r;
  show.BuildNext();
  PlayWithoutDrawing(3);
  EXPECT_TRUE(isBuilt());
  EXPECT_GT(sky.dusk.r, redBefore) << "each upgrade must make the sky warmer";

  visuals.SetActive(false);
  // The island must spend some frames switched off, and then run again for a while, to show that
  // its animator doesn't fall back to the state before the upgrade.
  PlayWithoutDrawing(0.1);
  visuals.SetActive(true);
  PlayWithoutDrawing(0.5);
  EXPECT_TRUE(isBuilt());
  // The second round starts from what the first replay has left behind, so the animation must be
  // repeatable, not just playable once more.
  for (int again = 0; again < 2; ++again) {
    upgrade.Get<Engine::Animator>()->SetTrigger("Upgrade");
    PlayWithoutDrawing(0.3);
    EXPECT_FALSE(isBuilt()) << "the animation must be under way";
    PlayWithoutDrawing(2);
    EXPECT_TRUE(isBuilt());
  }
}

TEST(Islands, AnUpgradeCanBeTintedAndHighlighted) {
  Engine::TestWorld world;
  const Engine::OffscreenGraphics graphics(270, 480);
  Engine::OpenContent();
  IslandShow show(IslandShow::All()[0]);
  // This is a count, while Upgrades() is indexed from 0: with 2 built, the cottage is at index 1.
  show.SetBuilt(2);  // the cottage is the second upgrade
  Engine::SceneObject& cottage = *show.Upgrades()[1];
  auto& look = *cottage.Find("Add/Look")->Get<Engine::MeshRenderer>();
  // Must come before the first picture, since drawing uploads the mesh.
  EXPECT_FALSE(look.Mesh()->IsUploaded()) << "a mesh must be uploaded only when it is drawn";
  show.LookFrom(show.FrontViewOf(cottage));
  PlayWithoutDrawing(0.1);
  // The comma makes Render() run first; the result is what ReadScreen() then returns.
  const auto picture = [&] { return show.Camera().Render(), Engine::Graphics::ReadScreen(); };
  const auto at = [&](const Engine::Bitmap& seen, Engine::Vec3 local) {
    // The point is given in the cottage's own space, so that the test keeps looking at the same
    // spot of the model wherever the cottage stands on the island. It must be in view of the
    // camera, as the result is used as a pixel index.
    const Engine::Vec3 pixel = show.Camera().WorldToScreen(cottage.GetTransform().PointToWorld(local));
    return seen.At(int(pixel.x), int(pixel.y));
  };
  const Engine::Vec3 roof(0, 3.2f, -1), door(0.2f, 0.5f, -1.45f);
  const Engine::Bitmap red = picture();  // the roof is red at first
  // Changes the tint for this renderer. The roof must follow it, while the door, drawn by the same
  // renderer, must keep its exact colour.
  look.Overrides().Set(Engine::Material::Id("_TintColor"), Engine::Colour{0.2f, 0.3f, 1});
  const Engine::Bitmap blue = picture();
  EXPECT_GT(at(red, roof).r, at(red, roof).b + 40);
  EXPECT_GT(at(blue, roof).b, at(blue, roof).r + 40);
  EXPECT_EQ(at(blue, door), at(red, door)) << "the door has no tint";

  // counts the pixels in the colour of the highlight
  const auto countHighlighted = [](const Engine::Bitmap& seen) {
    return std::ranges::count_if(seen.pixels, [](auto p) { return p.r == 255 && p.g == 209 && p.b < 80; });
  };
  look.Get<Engine::Highlight>()->SetEnabled(true);
  // The blue picture shows the same view without the highlight, so pixels that happen to have this
  // colour anyway are not counted as part of it.
  EXPECT_GT(countHighlighted(picture()), countHighlighted(blue) + 100);
}

}  // namespace
}  // namespace Gallery
