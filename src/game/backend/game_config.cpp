/*
 * Holds one config in the engine's state and mirrors it in a salted file. Config() fills that
 * state on first use, with defaults and then with the file's content if it can be read.
 * DeserializeConfig compares new JSON with the held config, and only a difference replaces it and
 * rewrites the file.
 */
#include "game/backend/game_config.h"

#include "engine/base/state.h"
#include "engine/system/files.h"
#include "game/util/file_helper.h"
#include "platform/crash_reports.h"
#include "platform/service_settings.h"

namespace com::kvib::qiv::config {

namespace {
namespace FileHelper = lib::util::FileHelper;

// Empty until the first load, so Config() can tell whether it still has to read the file.
struct CurrentConfig {
  std::optional<vo::GameConfigVO> value;
};

std::string ConfigPath() { return Engine::Files::DataFolder() + '/' + GameConfig::GAME_CONFIG_FILE; }
std::string ConfigSalt() {
  return Platform::ServiceSettings::Text("game_config_cache_password", "k7Qm2XvB9dLw4RtZ6nHc1YsF8pJg3AeU");
}
}  // namespace

/// The first call reads the cache file.
vo::GameConfigVO& GameConfig::Config() {
  auto& config = Engine::State::Get<CurrentConfig>().value;
  if (!config) LoadFromDisk();
  return *config;
}

void GameConfig::LoadFromDisk() {
  auto& config = Engine::State::Get<CurrentConfig>().value;
  // The defaults go in first, so that Config() has a value to return whichever way this function
  // ends.
  if (!config) config.emplace();
  if (!Engine::Files::Exists(ConfigPath())) return;
  const auto json = FileHelper::ReadSaltedBase64JsonFile(ConfigPath(), ConfigSalt());
  if (!json) {  // the file and its older copy are damaged
    Engine::Files::Delete(ConfigPath());
    return;
  }
  try {
    // Parsed into a separate object, so that an exception halfway leaves the held config
    // untouched.
    vo::GameConfigVO storedConfig;
    Engine::FromJsonText(storedConfig, *json);
    config = storedConfig;
  } catch (const std::exception& fault) {
    Platform::ReportCrash("Was not able to load the game config from disk!", fault.what(),
                          Engine::StackOfThrow());
    Engine::Files::Delete(ConfigPath());
  }
}

void GameConfig::DeserializeConfig(std::string_view gameConfigJSON) {
  if (gameConfigJSON.empty()) return;
  try {
    vo::GameConfigVO newConfig;
    Engine::FromJsonText(newConfig, gameConfigJSON);
    // Compares the text of both records, so JSON that differs only in spacing causes no write.
    if (Engine::ToJsonText(newConfig) == Engine::ToJsonText(Config())) return;
    Config() = newConfig;
    SaveToDisk();
  } catch (const std::exception& fault) {
    Platform::ReportCrash("Was not able to deserialize the game config!", fault.what(),
                          Engine::StackOfThrow());
  }
}

void GameConfig::SaveToDisk() {
  FileHelper::WriteSaltedBase64JsonFile(Engine::ToJsonText(Config()), ConfigSalt(), ConfigPath());
}

}  // namespace com::kvib::qiv::config
