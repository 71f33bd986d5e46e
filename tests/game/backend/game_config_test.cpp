#include "game/backend/game_config.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/system/files.h"
#include "engine/system/temporary_folder.h"
#include "platform/crash_reports_for_tests.h"

namespace com::kvib::qiv::config {
namespace {

// Without a configuration from the backend, WhatsNewMinLevel is 12.
TEST(GameConfig, KeepsTheLastSoundTitleDataForTheNextStart) {
  const Engine::TemporaryFolder home;
  {
    const Engine::TestWorld world(Engine::TestWorld::Options{.home = home.Path()});
    CrashReportsForTests crashes;
    EXPECT_EQ(GameConfig::Config().WhatsNewMinLevel, 12);
    GameConfig::DeserializeConfig(R"({"WhatsNewMinLevel":30})");
    GameConfig::DeserializeConfig(R"({"WhatsNewMinLevel":"soon"})");
    EXPECT_EQ(crashes.Take().size(), 1u);
  }
  {
    const Engine::TestWorld world(Engine::TestWorld::Options{.home = home.Path()});
    EXPECT_EQ(GameConfig::Config().WhatsNewMinLevel, 30);
  }
  const Engine::TestWorld world(Engine::TestWorld::Options{.home = home.Path()});
  CrashReportsForTests crashes;
  const std::string file = Engine::Files::DataFolder() + '/' + GameConfig::GAME_CONFIG_FILE;
  Engine::Files::Write(file, "damaged");
  EXPECT_EQ(GameConfig::Config().WhatsNewMinLevel, 12);
  EXPECT_FALSE(Engine::Files::Exists(file));
  EXPECT_EQ(crashes.Take().size(), 1u);
}

}  // namespace
}  // namespace com::kvib::qiv::config
