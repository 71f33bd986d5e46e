#include "platform/service_settings.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/app/test_world.h"
#include "engine/system/files.h"
#include "engine/system/temporary_folder.h"
#include "platform/addresses.h"

namespace Platform {
namespace {

TEST(ServiceSettings, TheNearestSourceCounts) {
  Engine::TestWorld world;
  Engine::Files::Write(Engine::Files::SharedFolder() + "/services.txt",
                       "# a=remark\na=shared\nb=shared\nc = x=y \r\nd=");
  Engine::Files::Write(Engine::Files::DataFolder() + "/services.txt",
                       "a=own\nbackend_address=https://title.example/");
  EXPECT_EQ(ServiceSettings::Text("b"), "shared");
  EXPECT_EQ(ServiceSettings::Text("c"), "x=y");
  EXPECT_EQ(ServiceSettings::Text("d", "otherwise"), "otherwise");
  EXPECT_EQ(ServiceSettings::Text("a"), "own");
  setenv("PUFFLEWICK_A", "environment", 1);
  EXPECT_EQ(ServiceSettings::Secret("a"), "environment");
  ServiceSettings::Set("a", "set");
  EXPECT_EQ(ServiceSettings::Text("a"), "set");
  unsetenv("PUFFLEWICK_A");
  EXPECT_EQ(Addresses::Backend(), "https://title.example");
}

TEST(ServiceSettings, ASecretIsMadeOnceForAllProfiles) {
  const Engine::TemporaryFolder home, otherHome;
  const auto secretsOf = [](const Engine::TemporaryFolder& folder, const char* profile) {
    Engine::TestWorld world({.home = folder.Path(), .profile = profile});
    const std::string key = ServiceSettings::Secret("key");
    return key + ' ' + ServiceSettings::Secret("id", 4);
  };
  const std::string first = secretsOf(home, "ada");
  EXPECT_EQ(first.size(), 32u + 1 + 4);
  EXPECT_EQ(secretsOf(home, "bob"), first);
  EXPECT_NE(secretsOf(otherHome, "ada"), first);
}

TEST(ServiceSettings, ASecretThatAFullDiskDidNotTakeIsSavedLater) {
  const Engine::TemporaryFolder home;
  const auto inAGame = [&home](const std::function<void()>& play) {
    Engine::TestWorld world({.home = home.Path()});
    Engine::Log::Quiet(true);
    play();
  };
  std::string secret;
  inAGame([&] {
    Engine::Simulation::FillDisk(true);
    secret = ServiceSettings::Secret("key");
    Engine::Simulation::FillDisk(false);
    EXPECT_EQ(ServiceSettings::Secret("key"), secret);
  });
  inAGame([&] { EXPECT_EQ(ServiceSettings::Secret("key"), secret); });
}

}  // namespace
}  // namespace Platform
