/*
 * Tells the game about the computer it runs on and passes its requests to the desktop, using SDL,
 * environment variables and small system files. The device's id and the network type are kept in
 * the Settings, and the last opened address in the State. Web pages and folders take the same
 * path: the address is stored first, and SDL opens it only if there is a display. So LastOpened()
 * also works where nothing can be shown.
 */
#include "engine/system/device.h"

#include <SDL.h>
#include <spawn.h>
#include <sys/utsname.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <iomanip>
#include <memory>
#include <sstream>
#include <thread>

#include "engine/base/log.h"
#include "engine/base/state.h"
#include "engine/system/crypto.h"
#include "engine/system/files.h"
#include "engine/system/http.h"
#include "engine/system/settings.h"
#include "engine/system/simulation.h"

namespace Engine {

namespace {
struct LanguageName {
  const char *code, *english;
};
// Device::Language compares the whole code before the "_", so a language with several codes needs
// an entry for each, such as "he" and "iw" for Hebrew.
constexpr LanguageName languages[] = {
    {"af", "Afrikaans"},  {"ar", "Arabic"},     {"be", "Belarusian"}, {"bg", "Bulgarian"},
    {"bs", "Bosnian"},    {"ca", "Catalan"},    {"cs", "Czech"},      {"cy", "Welsh"},
    {"da", "Danish"},     {"de", "German"},     {"el", "Greek"},      {"en", "English"},
    {"es", "Spanish"},    {"et", "Estonian"},   {"eu", "Basque"},     {"fa", "Persian"},
    {"fi", "Finnish"},    {"fo", "Faroese"},    {"fr", "French"},     {"ga", "Irish"},
    {"gl", "Galician"},   {"he", "Hebrew"},     {"hi", "Hindi"},      {"hr", "Croatian"},
    {"hu", "Hungarian"},  {"id", "Indonesian"}, {"is", "Icelandic"},  {"it", "Italian"},
    {"iw", "Hebrew"},     {"ja", "Japanese"},   {"ko", "Korean"},     {"lt", "Lithuanian"},
    {"lv", "Latvian"},    {"mk", "Macedonian"}, {"ms", "Malay"},      {"nb", "Norwegian"},
    {"nl", "Dutch"},      {"nn", "Norwegian"},  {"no", "Norwegian"},  {"pl", "Polish"},
    {"pt", "Portuguese"}, {"ro", "Romanian"},   {"ru", "Russian"},    {"sk", "Slovak"},
    {"sl", "Slovenian"},  {"sq", "Albanian"},   {"sr", "Serbian"},    {"sv", "Swedish"},
    {"th", "Thai"},       {"tr", "Turkish"},    {"uk", "Ukrainian"},  {"vi", "Vietnamese"},
    {"zh", "Chinese"}};

// With another key, Device::Id would no longer find the stored id and would create a new one.
constexpr const char* idKey = "Device/Id";
constexpr const char* networkKey = "Device/Network";

struct LastOpenedAddress {
  std::string address;
};

/// Without a display, the game opens no web pages or folders, as nobody would see them.
bool HasDisplay() {
  // SDL returns null while no video driver is initialized, which counts as no display.
  const char* driver = SDL_GetCurrentVideoDriver();
  return driver && std::string_view(driver) != "dummy" && std::string_view(driver) != "offscreen";
}

std::string EnvironmentVariable(const std::string& name) {
  // An unset variable looks like an empty one, so DesktopLocale passes over both.
  const char* value = std::getenv(name.c_str());
  return value ? value : "";
}

/// Whether the locale begins with a language code, as in "de_DE". False for "C" and "POSIX".
bool HasLanguageCode(const std::string& locale) {
  // Only the length is checked: "de_DE" and "de" give 2, but "C" gives 1 and "POSIX" 5. The
  // encoding must be cut off before, since "de.UTF-8" would give 8.
  const std::size_t codeLength = locale.substr(0, locale.find('_')).size();
  return codeLength == 2 || codeLength == 3;
}

/// Reads the same environment variables as other desktop programs. SDL ignores some of them.
std::string DesktopLocale() {
  std::string locale;
  // The first variable that isn't empty wins, so LC_ALL overrides the other two.
  for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"})
    if (locale.empty()) locale = EnvironmentVariable(name);
  locale = locale.substr(0, locale.find_first_of(".@"));          // "de_DE.UTF-8" becomes "de_DE"
  const std::string languages = EnvironmentVariable("LANGUAGE");  // such as "de:en", the preferred one first
  // LANGUAGE has no effect if the locale is unset or "C".
  return HasLanguageCode(locale) && !languages.empty() ? languages.substr(0, languages.find_first_of(":.@"))
                                                       : locale;
}
}  // namespace

std::string Device::System() {
  utsname systemInfo{};
  // If this fails, the zeroed structure leaves the release empty.
  uname(&systemInfo);
  return std::string(SDL_GetPlatform()) + ' ' + systemInfo.release;
}

std::string Device::Model() {
  // A missing file and an empty first line both lead to the name of the platform.
  const auto name = Files::Read("/sys/devices/virtual/dmi/id/product_name").value_or("");
  const std::string model = name.substr(0, name.find('\n'));
  return model.empty() ? SDL_GetPlatform() : model;
}

std::string Device::Locale() {
  std::string locale = DesktopLocale();
  // SDL is asked only when the variables give nothing at all. A locale of "C" isn't empty, so it
  // skips SDL and ends as "en".
  if (locale.empty()) {
    // SDL returns a list in a single allocation, so one SDL_free releases it. Only its first
    // entry, the preferred one, is read, and its country may be null.
    const std::unique_ptr<SDL_Locale, decltype(&SDL_free)> preferred(SDL_GetPreferredLocales(), &SDL_free);
    if (preferred && preferred->language) locale = preferred->language;
    if (preferred && preferred->country) locale += std::string("_") + preferred->country;
  }
  return HasLanguageCode(locale) ? locale : "en";
}

std::string Device::Language() {
  const std::string locale = Locale();
  for (auto& language : languages)
    if (locale.substr(0, locale.find('_')) == language.code) return language.english;
  return "Unknown";
}

std::string Device::Id() {
  // The first call creates the id, 32 hexadecimal digits from 16 random bytes, and saves it at
  // once, so that later runs find the same one.
  if (!Settings::Has(idKey)) {
    Settings::SetText(idKey, Crypto::Hex(Crypto::RandomBytes(16)));
    Settings::Save();
  }
  return Settings::Text(idKey);
}

Reachability Device::Network() {
  const auto stored = Settings::Int(networkKey, static_cast<int>(Reachability::WiFi));
  // Nothing is measured here: this is the value from SetNetwork, or WiFi if there is none. The
  // clamp keeps other stored numbers out of the enumeration; 7 becomes 2.
  return static_cast<Reachability>(std::clamp<std::int64_t>(stored, 0, 2));
}
void Device::SetNetwork(Reachability network) { Settings::SetInt(networkKey, static_cast<int>(network)); }

void Device::KeepAwake(bool awake) {
  if (awake)
    SDL_DisableScreenSaver();
  else
    SDL_EnableScreenSaver();
}

void Device::ShowKeyboard(bool show) {
  if (!HasDisplay()) return;
  if (show)
    SDL_StartTextInput();
  else if (SDL_HasScreenKeyboardSupport())
    SDL_StopTextInput();
}

bool Device::Open(const std::string& address) {
  // Without a colon, the whole address counts as the scheme and is refused. The comparison is
  // case-sensitive, so "HTTPS:" is refused, too.
  const auto scheme = address.substr(0, address.find(':'));
  if (scheme != "http" && scheme != "https" && scheme != "market") {
    Log::Error("can't open this address, as it isn't a web page: " + address);
    return false;
  }
  // Stored before the attempt, so LastOpened() returns this address even if opening it fails. A
  // refused address leaves the earlier one in place.
  State::Get<LastOpenedAddress>().address = address;
  Log::Info("opening " + address);
  if (HasDisplay() && SDL_OpenURL(address.c_str()) != 0) {
    Log::Error("can't open " + address + ": " + SDL_GetError());
    return false;
  }
  return true;
}

/// Reads the line XDG_PICTURES_DIR="$HOME/Pictures" in user-dirs.dirs. Without this line, uses the
/// environment variable of the same name. If the result is the home folder itself, the user has no folder for
/// pictures.
std::string Device::PicturesFolder() {
  if (Simulation::Running()) return {};
  const std::string name = "XDG_PICTURES_DIR", home = EnvironmentVariable("HOME"),
                    configFolder = EnvironmentVariable("XDG_CONFIG_HOME");
  std::string folder = EnvironmentVariable(name);
  std::istringstream userFolders(
      Files::Read((configFolder.empty() ? home + "/.config" : configFolder) + "/user-dirs.dirs")
          .value_or(""));
  for (std::string line; std::getline(userFolders, line);) {
    std::istringstream words(line);
    std::string key;
    // Spaces before the key are skipped, and std::quoted removes the quotation marks. A line
    // starting with "#" has a different key, so it is ignored. If several lines match, the last
    // one wins.
    if (std::getline(words >> std::ws, key, '=') && key == name) words >> std::quoted(folder);
  }
  // The file holds "$HOME" literally, as no shell expands it here. With the home folder /home/me,
  // "$HOME/Pictures" becomes "/home/me/Pictures".
  if (folder.starts_with("$HOME")) folder.replace(0, 5, home);
  std::error_code ignored;
  const bool exists = folder.starts_with('/') && std::filesystem::is_directory(folder, ignored);
  // Compares the folders themselves, not their names, so a link to the home folder or a slash at
  // the end makes no difference. With the error code, a failure returns false instead of throwing.
  return exists && !std::filesystem::equivalent(folder, home, ignored) ? folder : "";
}

void Device::OpenFolder(const std::string& path) {
  std::string& address = State::Get<LastOpenedAddress>().address = "file://";  // LastOpened() returns it, too
  for (const char letter : path) address += letter == '/' ? "/" : EscapeForAddress({&letter, 1});
  if (HasDisplay() && SDL_OpenURL(address.c_str()) != 0)
    Log::Error("can't open " + address + ": " + SDL_GetError());
}

// The reference leads to the stored text itself, so the next Open or OpenFolder changes what it
// shows.
const std::string& Device::LastOpened() { return State::Get<LastOpenedAddress>().address; }

void Device::CopyToClipboard(const std::string& text) {
  if (HasDisplay()) SDL_SetClipboardText(text.c_str());
}

// Notify doesn't check this itself.
bool Device::CanNotify() { return HasDisplay() && SDL_getenv("DBUS_SESSION_BUS_ADDRESS"); }

void Device::Notify(const std::string& title, const std::string& text) {
  // posix_spawnp wants writable arguments, hence the copies. No shell is involved, so quotation
  // marks and "$" arrive unchanged, and "--" keeps a title such as "-5 coins" from being read as
  // an option.
  std::string program = "notify-send", endOfOptions = "--", summary = title, body = text;
  char* arguments[] = {program.data(), endOfOptions.data(), summary.data(), body.data(), nullptr};
  pid_t process = 0;
  // The process must be waited for, or it would remain as a zombie after it ends. The thread
  // copies the process number, since this function returns before the wait is over.
  if (posix_spawnp(&process, arguments[0], nullptr, nullptr, arguments, environ) == 0)
    std::thread([process] { waitpid(process, nullptr, 0); }).detach();  // notify-send may hang
}

}  // namespace Engine
