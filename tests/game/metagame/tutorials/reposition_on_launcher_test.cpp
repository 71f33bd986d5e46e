/*
 * Places a hint in a world without a launcher and in one with a level's launcher, steps each world
 * once, and compares the hint's position.
 */
#include "../../gameplay/played_level.h"

namespace QIV::Gameplay {
namespace {

TEST(RepositionOnLauncher, KeepsAnythingJustAboveTheLauncherIfThereIsOne) {
  constexpr const char* hint = "Hint pos=3,4,5 +RepositionOnLauncher";
  {
    Engine::TestWorld alone;
    const Engine::SceneObject& shown = alone.Place(hint);
    alone.Step();
    EXPECT_EQ(shown.GetTransform().Position(), Engine::Vec3(3, 4, 5));
  }
  // Any level will do, as only its launcher matters.
  PlayedLevel level("", "1 1 2 2 3 3 4 4 1 1 2\n . . . . . . . . . 1\n. . . . . . . . . . 2");
  const Engine::SceneObject& shown = level.world.Place(hint);
  level.world.Step();
  const Engine::Vec3 launcher = level.Service().LauncherOfLevel().GetTransform().Position();
  // x comes from the launcher and y lies 0.2 above it, while z keeps the 5 that the hint was
  // placed with.
  EXPECT_EQ(shown.GetTransform().Position(), Engine::Vec3(launcher.x, launcher.y + 0.2f, 5));
}

}  // namespace
}  // namespace QIV::Gameplay
