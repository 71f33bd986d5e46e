/*
 * Checks the helpers that turn the device's system, language and network into short names, and the
 * one that picks an advertising id. Known inputs run against tables of expected results, and the
 * fallback for unknown or absent values is tested beside them.
 */
#include "game/backend/backend_helpers.h"

#include <gtest/gtest.h>

#include "engine/base/log.h"
#include "engine/system/device.h"
#include "platform/advertising_id.h"
#include "platform/crash_reports_for_tests.h"

namespace Vexo::BackendHelpers {
namespace {

TEST(BackendHelpers, NameSystemLanguageAndNetwork) {
  CrashReportsForTests reports;
  const std::pair<const char*, const char*> systems[] = {{"Windows 10", "windows"},
                                                         {"MacOS 14", "mac"},
                                                         {"iPhone OS 17.1", "ios"},
                                                         {"Android OS 9 / API-28", "android"},
                                                         {"Linux 6.1.0", "linux"}};
  for (auto& [system, name] : systems) EXPECT_EQ(GetOperatingSystem(system), name);
  // Taken before the unknown system is tried, so the one report counted below can only come from
  // that system.
  EXPECT_TRUE(reports.Take().empty());
  // An unknown system is reported, and keeps its own name in lower case.
  EXPECT_EQ(GetOperatingSystem("BeOS R5"), "beos r5");
  EXPECT_EQ(reports.Take().size(), 1u);

  // A language without a code gets "00". The names are case-sensitive.
  const std::pair<const char*, const char*> languages[] = {
      {"Norwegian", "no"}, {"Chinese", "zh"}, {"ChineseSimplified", "00"}, {"Unknown", "00"},
      {"Abkhazian", "ab"}, {"Zulu", "zu"},    {"Volapük", "vo"},           {"english", "00"}};
  for (auto& [name, code] : languages) EXPECT_EQ(GetIso6391Language(name), code);

  Engine::Device::SetNetwork(Engine::Reachability::Mobile);
  EXPECT_EQ(GetOnlineStatus(), "online-cellular");
}

TEST(BackendHelpers, TakeTheDevicesIdWhereThereIsNoOther) {
  // Stands in for a platform without an advertising id: its empty optional forces the fallback.
  struct Silent : Platform::IAdvertisingId {
    std::optional<std::string> Get() override { return {}; }
  };
  Engine::Log::Quiet(true);
  // Must run before Silent is installed. It shows that the two ids differ at first, so their
  // equality below proves the fallback.
  EXPECT_NE(GetDeviceAdvertisingIdentifier(), Engine::Device::Id());
  Platform::Provided<Platform::IAdvertisingId>::Use(std::make_unique<Silent>());
  EXPECT_EQ(GetDeviceAdvertisingIdentifier(), Engine::Device::Id());
}

}  // namespace
}  // namespace Vexo::BackendHelpers
