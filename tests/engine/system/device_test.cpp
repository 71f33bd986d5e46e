#include "engine/system/device.h"

#include <gtest/gtest.h>

#include "engine/base/log.h"
#include "engine/base/state.h"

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

}  // namespace
}  // namespace Engine
