// Values for the whole game that come with the title data, and are kept for the next start.
#pragma once
#include <string_view>

#include "game/player/records/game_config_vo.h"

namespace com::kvib::qiv::config {

class GameConfig {
 public:
  static constexpr const char* GAME_CONFIG_FILE = "game_config.dat";

  /// At first that of the cache file, or the defaults.
  static vo::GameConfigVO& Config();
  /// A damaged file is reported and deleted.
  static void LoadFromDisk();
  /// Takes the text and keeps it in the cache file. An empty or a broken one changes nothing.
  static void DeserializeConfig(std::string_view gameConfigJSON);
  static void SaveToDisk();
};

}  // namespace com::kvib::qiv::config

namespace QIV {
using com::kvib::qiv::config::GameConfig;
}
