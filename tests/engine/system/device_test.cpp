/*
 * Checks what the engine learns from the desktop and what it hands over to it: language, id,
 * network, pages, the folder for pictures and notifications. Much of this comes from environment
 * variables, which belong to the whole process, so the tests set the ones they depend on and clear
 * or restore many of them afterwards.
 */
#include "engine/system/device.h"

#include <SDL2/SDL_stdinc.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include "engine/app/test_world.h"
#include "engine/base/log.h"
#include "engine/base/state.h"
#include "engine/system/files.h"
#include "engine/system/temporary_folder.h"

namespace Engine {
namespace {

TEST(Device, NamesThePlayersLanguage) {
  struct {
    // C and POSIX name no language and count as English. A language without a known name keeps its
    // locale, but is called "Unknown".
    const char *lang, *locale, *language;
  } cases[] = {{"de_AT.UTF-8", "de_AT", "German"}, {"nb_NO", "nb_NO", "Norwegian"}, {"fr", "fr", "French"},
               {"C.UTF-8", "en", "English"},       {"POSIX", "en", "English"},      {"eo", "eo", "Unknown"}};
  SDL_setenv("LANGUAGE", "", 1);  // which also reaches an SDL that keeps a copy of the environment
  for (auto& c : cases) {
    SCOPED_TRACE(c.lang);
    SDL_setenv("LANG", c.lang, 1);
    EXPECT_EQ(Device::Locale(), c.locale);
    EXPECT_EQ(Device::Language(), c.language);
  }
  SDL_setenv("LANG", "", 1);
  EXPECT_EQ(Device::Language(), "English");
}

// The locale is the first of LC_ALL, LC_MESSAGES and LANG that is set. The first language in LANGUAGE
// replaces it, except where the locale is C.
TEST(Device, TakesTheLanguageFromTheSameVariablesAsTheDesktop) {
  struct {
    const char *lcAll, *lcMessages, *lang, *language, *locale;
  } cases[] = {{"", "", "en_US.UTF-8", "de:en_US", "de"},
               {"", "en_GB.UTF-8", "de_DE.UTF-8", "", "en_GB"},
               {"de_DE@euro", "en_GB.UTF-8", "fr_FR", "", "de_DE"},
               {"C.UTF-8", "", "de_DE", "de", "en"}};
  // Sets all four variables each time, so that nothing is left over from the case before.
  const auto set = [](const char* lcAll, const char* lcMessages, const char* lang, const char* language) {
    SDL_setenv("LC_ALL", lcAll, 1);
    SDL_setenv("LC_MESSAGES", lcMessages, 1);
    SDL_setenv("LANG", lang, 1);
    SDL_setenv("LANGUAGE", language, 1);
  };
  for (auto& c : cases) {
    set(c.lcAll, c.lcMessages, c.lang, c.language);
    EXPECT_EQ(Device::Locale(), c.locale);
  }
  set("", "", "", "");
}

TEST(Device, HasARandomIdForEachProfile) {
  const std::string id = Device::Id();
  EXPECT_EQ(id.size(), 32u);
  EXPECT_EQ(Device::Id(), id);
  // Stays alive to the end of the test, so the second id is asked for while this state is the
  // current one.
  const State gameWithAnotherProfile;  // becomes the current one
  EXPECT_NE(Device::Id(), id);
}

TEST(Device, IsOnlineUntilATestSaysOtherwise) {
  EXPECT_EQ(Device::Network(), Reachability::WiFi);
  Device::SetNetwork(Reachability::None);
  EXPECT_EQ(Device::Network(), Reachability::None);
}

TEST(Device, OpensOnlyPages) {
  Log::Quiet(true);
  EXPECT_TRUE(Device::Open("https://example.org/terms?a=1&b=$(reboot)"));
  // None of these is a web or shop address. They must also leave LastOpened() as it was, which is
  // checked after the loop.
  for (const char* wrong : {"file:///etc/passwd", "/bin/sh", "javascript:alert(1)", "--help", ""}) {
    SCOPED_TRACE(wrong);
    EXPECT_FALSE(Device::Open(wrong));
  }
  EXPECT_EQ(Device::LastOpened(), "https://example.org/terms?a=1&b=$(reboot)");
  EXPECT_TRUE(Device::Open("market://details?id=game"));
}

TEST(Device, FindsTheFolderForPicturesAsTheDesktopNamesIt) {
  const TemporaryFolder home;
  // The folders have to exist: "$HOME/Photos" is written just as correctly as "$HOME/Pictures",
  // but gives no folder as it isn't there.
  for (const char* name : {"Pictures", "Meine \"Bilder\"", ".config"})
    std::filesystem::create_directory(home.Path() + '/' + name);
  const std::string pictures = home.Path() + "/Pictures", none;
  // The list is the text of user-dirs.dirs, and the folder is the expected answer. The environment
  // is what XDG_PICTURES_DIR holds meanwhile, empty if a case leaves it out.
  const struct {
    const char* name;
    std::string list, folder, environment = {};
  } cases[] = {
      {"as written by the desktop",
       "# This file is written by xdg-user-dirs-update\nXDG_MUSIC_DIR=\"$HOME/Music\"\n"
       "XDG_PICTURES_DIR=\"$HOME/Pictures\"\nXDG_VIDEOS_DIR=\"$HOME/Videos\"\n",
       pictures},
      {"absolute", "XDG_PICTURES_DIR=\"" + pictures + "\"", pictures},
      {"escaped", R"(XDG_PICTURES_DIR="$HOME/Meine \"Bilder\"")", home.Path() + "/Meine \"Bilder\""},
      {"the last one counts", "XDG_PICTURES_DIR=\"$HOME\"\n  XDG_PICTURES_DIR=$HOME/Pictures", pictures},
      {"a remark", "#XDG_PICTURES_DIR=\"$HOME/Pictures\"", none},
      {"switched off", "XDG_PICTURES_DIR=\"$HOME/\"", none, pictures},
      {"not there", "XDG_PICTURES_DIR=\"$HOME/Photos\"", none},
      {"relative", "XDG_PICTURES_DIR=\"Pictures\"", none},
      {"a command", "XDG_PICTURES_DIR=\"$(echo $HOME/Pictures)\"", none},
      {"empty", "XDG_PICTURES_DIR=\n=\n\n", none},
      {"only in the environment", "", pictures, pictures}};
  // Copied into a string, as the pointer from getenv() may no longer be valid once the variable is
  // changed.
  const std::string before = std::getenv("HOME") ? std::getenv("HOME") : "";
  setenv("HOME", home.Path().c_str(), 1);
  // With this variable unset, the settings are looked for in .config below HOME, where the loop
  // writes them.
  unsetenv("XDG_CONFIG_HOME");
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The file goes before the environment: "switched off" yields no folder although the variable
    // names one. Only a file without an entry lets the variable count.
    setenv("XDG_PICTURES_DIR", c.environment.c_str(), 1);
    Files::Write(home.Path() + "/.config/user-dirs.dirs", c.list);
    EXPECT_EQ(Device::PicturesFolder(), c.folder);
  }
  // The last case has left XDG_PICTURES_DIR pointing to an existing folder, so the empty answer
  // below comes from the simulation alone.
  const TestWorld simulation;
  EXPECT_EQ(Device::PicturesFolder(), none) << "a simulated game must not write into the user's own folder";
  unsetenv("XDG_PICTURES_DIR");
  setenv("HOME", before.c_str(), 1);
}

TEST(Device, NotifiesWithoutWaitingForTheDesktop) {
  const TemporaryFolder folder;
  // A script with the name of the desktop's own program. It writes its arguments to "part" and
  // renames that to "shown", so the test never sees a half-written file.
  const std::string desktop = folder.Path() + "/notify-send", shown = folder.Path() + "/shown";
  // Hangs until the file "on" exists, but for 20 s at most.
  Files::Write(desktop,
               "#!/bin/sh\ncd \"${0%/*}\"\n"
               "for i in $(seq 200); do [ -e on ] && break; sleep 0.1; done\n"
               "printf '%s|' \"$@\" > part && mv part shown\n");
  std::filesystem::permissions(desktop, std::filesystem::perms::owner_all);
  const std::string path = std::getenv("PATH");
  // The folder goes in front, so this script is found before an installed one, while sh, seq and
  // sleep are still found behind it.
  setenv("PATH", (folder.Path() + ':' + path).c_str(), 1);
  Device::Notify("-u $HOME", "--help & <b>\"more\"</b>");
  setenv("PATH", path.c_str(), 1);
  // The script is still waiting for "on" here, so Notify() has returned without waiting for it.
  EXPECT_FALSE(Files::Exists(shown));
  Files::Write(folder.Path() + "/on", "");
  // Looks every 10 ms, 2000 times at most, which makes about 20 s before the test gives up.
  for (int i = 0; i < 2000 && !Files::Exists(shown); ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  // The script puts "|" behind each argument, so the text shows exactly three: "--", the title and
  // the message, with $HOME not expanded.
  EXPECT_EQ(Files::Read(shown), "--|-u $HOME|--help & <b>\"more\"</b>|")
      << "both texts must be passed on as they are, after \"--\", so that none is taken for an option";
}

}  // namespace
}  // namespace Engine
