#include "engine/system/device.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include "engine/base/log.h"
#include "engine/base/state.h"
#include "engine/system/files.h"
#include "engine/system/temporary_folder.h"

namespace Engine {
namespace {

TEST(Device, NamesThePlayersLanguage) {
  struct {
    const char *lang, *locale, *language;
  } cases[] = {{"de_AT.UTF-8", "de_AT", "German"}, {"nb_NO", "nb_NO", "Norwegian"}, {"fr", "fr", "French"},
               {"C.UTF-8", "en", "English"},       {"POSIX", "en", "English"},      {"eo", "eo", "Unknown"}};
  unsetenv("LANGUAGE");
  for (auto& c : cases) {
    SCOPED_TRACE(c.lang);
    setenv("LANG", c.lang, 1);
    EXPECT_EQ(Device::Locale(), c.locale);
    EXPECT_EQ(Device::Language(), c.language);
  }
  unsetenv("LANG");
  EXPECT_EQ(Device::Language(), "English");
}

TEST(Device, HasAnIdOfItsOwnAndANetworkUntilToldOtherwise) {
  const std::string id = Device::Id();
  EXPECT_EQ(id.size(), 32u);
  EXPECT_EQ(Device::Id(), id);
  EXPECT_EQ(Device::Network(), Reachability::WiFi);
  Device::SetNetwork(Reachability::None);
  EXPECT_EQ(Device::Network(), Reachability::None);
  const State other;
  EXPECT_NE(Device::Id(), id);
}

TEST(Device, OpensOnlyPages) {
  Log::Quiet(true);
  EXPECT_TRUE(Device::Open("https://example.org/terms?a=1&b=$(reboot)"));
  for (const char* wrong : {"file:///etc/passwd", "/bin/sh", "javascript:alert(1)", "--help", ""}) {
    SCOPED_TRACE(wrong);
    EXPECT_FALSE(Device::Open(wrong));
  }
  EXPECT_EQ(Device::LastOpened(), "https://example.org/terms?a=1&b=$(reboot)");
  EXPECT_TRUE(Device::Open("market://details?id=game"));
}

TEST(Device, NotifiesWithoutWaitingForTheDesktop) {
  const TemporaryFolder folder;
  const std::string desktop = folder.Path() + "/notify-send", shown = folder.Path() + "/shown";
  // Hangs until the game goes on, but for 20 s at most.
  Files::Write(desktop,
               "#!/bin/sh\ncd \"${0%/*}\"\n"
               "for i in $(seq 200); do [ -e on ] && break; sleep 0.1; done\n"
               "printf '%s|' \"$@\" > part && mv part shown\n");
  std::filesystem::permissions(desktop, std::filesystem::perms::owner_all);
  const std::string path = std::getenv("PATH");
  setenv("PATH", (folder.Path() + ':' + path).c_str(), 1);
  Device::Notify("-u $HOME", "--help & <b>\"more\"</b>");
  setenv("PATH", path.c_str(), 1);
  EXPECT_FALSE(Files::Exists(shown));
  Files::Write(folder.Path() + "/on", "");
  for (int i = 0; i < 2000 && !Files::Exists(shown); ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  EXPECT_EQ(Files::Read(shown), "--|-u $HOME|--help & <b>\"more\"</b>|");
}

}  // namespace
}  // namespace Engine
