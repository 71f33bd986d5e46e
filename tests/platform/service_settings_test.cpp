/*
 * Checks where ServiceSettings takes a value from and how it makes and keeps secrets. Files in the
 * shared folder and in the profile's folder, environment variables and Set compete for the same
 * names. The tests of secrets open several worlds on one home folder, one after another or in two
 * processes, to show that a secret is made once and then read by all.
 */
#include "platform/service_settings.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cstdlib>

#include "engine/app/test_world.h"
#include "engine/system/files.h"
#include "engine/system/temporary_folder.h"
#include "platform/addresses.h"

namespace Platform {
namespace {

TEST(ServiceSettings, AProfilesFileOverridesTheSharedFileAndTheEnvironmentOverridesBothFiles) {
  Engine::TestWorld world;
  // All profiles read the first file, and only this profile reads the second.
  Engine::Files::Write(Engine::Files::SharedFolder() + "/services.txt",
                       "# a=remark\na=shared\nb=shared\nc = x=y \r\nd=");
  Engine::Files::Write(Engine::Files::DataFolder() + "/services.txt",
                       "a=own\nbackend_address=https://title.example/");
  EXPECT_EQ(ServiceSettings::Text("b"), "shared");
  // Only the first equals sign separates name and value, and the spaces and the carriage return
  // around them are dropped.
  EXPECT_EQ(ServiceSettings::Text("c"), "x=y");
  EXPECT_EQ(ServiceSettings::Text("d", "otherwise"), "otherwise");
  EXPECT_EQ(ServiceSettings::Text("a"), "own");
  setenv("PUFFLEWICK_A", "environment", 1);
  EXPECT_EQ(ServiceSettings::Secret("a"), "environment");
  // Set wins even over the environment, where the variable still exists at this point.
  ServiceSettings::Set("a", "set");
  EXPECT_EQ(ServiceSettings::Text("a"), "set");
  // The environment belongs to the whole process, so the variable would otherwise reach later
  // tests.
  unsetenv("PUFFLEWICK_A");
  EXPECT_EQ(Addresses::Backend(), "https://title.example");
}

TEST(ServiceSettings, ASecretIsMadeOnceAndSharedByAllProfiles) {
  const Engine::TemporaryFolder home, otherHome;
  // Each call opens a world of its own and closes it again, so a later call can only get the same
  // secrets from the folder.
  const auto secretsOf = [](const Engine::TemporaryFolder& folder, const char* profile) {
    Engine::TestWorld world({.home = folder.Path(), .profile = profile});
    const std::string key = ServiceSettings::Secret("key");
    return key + ' ' + ServiceSettings::Secret("id", 4);
  };
  const std::string first = secretsOf(home, "ada");
  // 32 characters by default, a space, and the 4 asked for.
  EXPECT_EQ(first.size(), 32u + 1 + 4);
  EXPECT_EQ(secretsOf(home, "bob"), first);
  EXPECT_NE(secretsOf(otherHome, "ada"), first);
}

TEST(ServiceSettings, TwoGamesThatStartTogetherMakeTheSameSecrets) {
  const Engine::TemporaryFolder home;
  std::array<pid_t, 2> games{};
  for (pid_t& game : games) {
    game = fork();
    // The parent goes on to start the next game, and only the child, for which fork returns 0,
    // runs the rest of the loop's body.
    if (game != 0) continue;
    Engine::TestWorld world({.home = home.Path(), .profile = &game == &games[0] ? "ada" : "bob"});
    std::string secrets;
    for (int i = 0; i < 100; ++i) secrets += ServiceSettings::Secret("key" + std::to_string(i));
    Engine::Files::Write(Engine::Files::DataFolder() + "/secrets", secrets);
    // Ends the child here, so that it doesn't run the remaining tests as well. The status is 0
    // only if everything was saved.
    _exit(Engine::Files::HasFailedToSave());
  }
  // Both games must have ended before their files are compared.
  for (const pid_t game : games) {
    int status = 0;
    waitpid(game, &status, 0);
    EXPECT_EQ(status, 0) << "a secret wasn't saved";
  }
  EXPECT_EQ(Engine::Files::Read(home.Path() + "/ada/secrets"),
            Engine::Files::Read(home.Path() + "/bob/secrets"));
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
    // The disk has room again, so this call has to return the same secret and also save it: the
    // next world finds it only in the folder.
    EXPECT_EQ(ServiceSettings::Secret("key"), secret);
  });
  inAGame([&] { EXPECT_EQ(ServiceSettings::Secret("key"), secret); });
}

}  // namespace
}  // namespace Platform
