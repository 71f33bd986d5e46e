/*
 * Plays three starts of the game, each in a new TestWorld on one shared temporary folder, so that
 * a setting can pass from one start to the next only through the saved file.
 */
#include "game/backend/game_config.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/system/files.h"
#include "engine/system/temporary_folder.h"
#include "platform/crash_reports_for_tests.h"

namespace com::kvib::qiv::config {
namespace {

// The backend sends the configuration, here with the single setting WhatsNewMinLevel.
TEST(GameConfig, KeepsTheLastValidConfigurationForTheNextStart) {
  constexpr int defaultLevel = 12;
  // Declared outside the blocks because the folder must outlive each world that uses it.
  const Engine::TemporaryFolder home;
  {
    const Engine::TestWorld world(Engine::TestWorld::Options{.home = home.Path()});
    CrashReportsForTests crashes;
    EXPECT_EQ(GameConfig::Config().WhatsNewMinLevel, defaultLevel);
    GameConfig::DeserializeConfig(R"({"WhatsNewMinLevel":30})");
    // Valid JSON, but with text where a number belongs. The 30 from the call before must survive
    // this, which the next start checks.
    GameConfig::DeserializeConfig(R"({"WhatsNewMinLevel":"soon"})");
    EXPECT_EQ(crashes.Take().size(), 1u) << "the invalid configuration must be reported";
  }
  {
    const Engine::TestWorld world(Engine::TestWorld::Options{.home = home.Path()});
    EXPECT_EQ(GameConfig::Config().WhatsNewMinLevel, 30);
  }

  // At the next start, the saved configuration is damaged.
  const Engine::TestWorld world(Engine::TestWorld::Options{.home = home.Path()});
  CrashReportsForTests crashes;
  const std::string file = Engine::Files::DataFolder() + '/' + GameConfig::GAME_CONFIG_FILE;
  // Must come before this world's first call of Config, which would otherwise still find the
  // intact file with 30.
  Engine::Files::Write(file, "damaged");
  EXPECT_EQ(GameConfig::Config().WhatsNewMinLevel, defaultLevel);
  EXPECT_FALSE(Engine::Files::Exists(file)) << "the damaged file must be removed";
  EXPECT_EQ(crashes.Take().size(), 1u) << "the damage must be reported";
}

}  // namespace
}  // namespace com::kvib::qiv::config
