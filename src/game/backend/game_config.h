// The game's general settings from the title data. They are cached for the next start of the game.
#pragma once
#include <string_view>

#include "game/player/records/game_config_vo.h"

namespace com::kvib::qiv::config {

class GameConfig {
 public:
  static constexpr const char* GAME_CONFIG_FILE = "game_config.dat";

  /// Returns the config from the title data. Before that arrives, returns the cached config or the defaults.
  static vo::GameConfigVO& Config();
  /// Deletes the cache file if it can't be read.
  static void LoadFromDisk();
  /// Replaces the config, and updates the cache file. Empty or invalid JSON changes nothing.
  static void DeserializeConfig(std::string_view gameConfigJSON);
  static void SaveToDisk();
};

}  // namespace com::kvib::qiv::config

namespace QIV {
using com::kvib::qiv::config::GameConfig;
}
