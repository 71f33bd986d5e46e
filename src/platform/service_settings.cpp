#include "platform/service_settings.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <optional>

#include "engine/base/state.h"
#include "engine/system/crypto.h"
#include "engine/system/file_lock.h"
#include "engine/system/files.h"

namespace Platform {

namespace {

constexpr const char* lockEnding = ".lock";  // of the file that a FileLock locks

using SettingsByName = std::map<std::string, std::string, std::less<>>;

std::string_view WithoutBlanks(std::string_view text) {
  const auto first = text.find_first_not_of(" \t\r");
  return first == text.npos ? "" : text.substr(first, text.find_last_not_of(" \t\r") - first + 1);
}

/// Adds the settings in the text, except those that already have a value.
void AddMissingSettings(std::string_view text, SettingsByName& settings) {
  while (!text.empty()) {
    const std::size_t lineLength = std::min(text.find('\n'), text.size());
    const std::string_view line = WithoutBlanks(text.substr(0, lineLength));
    text.remove_prefix(std::min(lineLength + 1, text.size()));
    const auto equals = line.find('=');
    if (line.starts_with('#') || equals == line.npos) continue;
    if (const auto value = WithoutBlanks(line.substr(equals + 1)); !value.empty())
      settings.emplace(WithoutBlanks(line.substr(0, equals)), value);
  }
}

std::string SettingsPathIn(const std::string& folder) {
  return folder + '/' + std::string(ServiceSettings::fileName);
}

/// Separate from SettingsOfFiles, so that a command line can set values before a profile is open.
struct SettingsOfThisRun {
  SettingsByName values;
};

struct SettingsOfFiles {
  SettingsOfFiles() {
    // The first file that contains a setting wins.
    if (const char* chosenPath = std::getenv("PUFFLEWICK_SETTINGS"))
      AddMissingSettings(Engine::Files::Read(chosenPath).value_or(""), values);
    for (const std::string& folder : {Engine::Files::DataFolder(), Engine::Files::SharedFolder()})
      AddMissingSettings(Engine::Files::Read(SettingsPathIn(folder)).value_or(""), values);
  }
  SettingsByName values;
  SettingsByName unsaved;  // secrets that could not be written yet
};

/// Searches the places that ServiceSettings lists, in the same order.
std::optional<std::string> FindSetting(std::string_view name) {
  const auto& setInThisRun = Engine::State::Get<SettingsOfThisRun>().values;
  if (const auto found = setInThisRun.find(name); found != setInThisRun.end()) return found->second;

  std::string variable = "PUFFLEWICK_";
  for (const char c : name) variable += c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
  if (const char* value = std::getenv(variable.c_str()); value && *value) return value;

  const auto& stored = Engine::State::Get<SettingsOfFiles>().values;
  if (const auto found = stored.find(name); found != stored.end()) return found->second;
  return {};
}

/// Appends the unsaved secrets to the file that all profiles share. The caller must hold its FileLock, or a
/// game that runs with another profile could lose its secrets.
bool AppendUnsavedSecrets(const std::string& path) {
  auto& unsaved = Engine::State::Get<SettingsOfFiles>().unsaved;
  std::string text = Engine::Files::Read(path).value_or("");
  if (!text.empty() && !text.ends_with('\n')) text += '\n';
  for (const auto& [name, secret] : unsaved) text += name + '=' + secret + '\n';
  if (!Engine::Files::Write(path, text)) return false;
  unsaved.clear();
  return true;
}

}  // namespace

std::string ServiceSettings::Text(std::string_view name, std::string_view otherwise) {
  return FindSetting(name).value_or(std::string(otherwise));
}

std::string ServiceSettings::Secret(std::string_view name, int length) {
  auto& stored = Engine::State::Get<SettingsOfFiles>();
  SaveSecrets();  // tries again with those that couldn't be written before
  if (const auto value = FindSetting(name)) return *value;

  // A game that runs with another profile may have stored the secret since this one has read the file, or may
  // be about to.
  const std::string path = SettingsPathIn(Engine::Files::SharedFolder());
  const Engine::FileLock lock(path + lockEnding);
  AddMissingSettings(Engine::Files::Read(path).value_or(""), stored.values);
  if (const auto value = FindSetting(name)) return *value;

  const std::string secret = Engine::Crypto::Hex(Engine::Crypto::RandomBytes(length)).substr(0, length);
  stored.values.emplace(name, secret);
  stored.unsaved.emplace(name, secret);
  AppendUnsavedSecrets(path);
  return secret;
}

/// If the file already contains a value for the same secret, the game uses that older value after a restart.
bool ServiceSettings::SaveSecrets() {
  if (Engine::State::Get<SettingsOfFiles>().unsaved.empty()) return true;
  const std::string path = SettingsPathIn(Engine::Files::SharedFolder());
  const Engine::FileLock lock(path + lockEnding);
  return AppendUnsavedSecrets(path);
}

void ServiceSettings::Set(std::string_view name, std::string_view value) {
  Engine::State::Get<SettingsOfThisRun>().values.insert_or_assign(std::string(name), std::string(value));
}

}  // namespace Platform
