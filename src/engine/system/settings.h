// Stores settings: integers, floats and texts by key.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace Engine {

/// Kept in the data folder, with an older copy that is read when the file is damaged. If a value has another
/// type, the getters return `defaultValue`.
class Settings {
 public:
  static std::int64_t Int(std::string_view key, std::int64_t defaultValue = 0);
  static float Float(std::string_view key, float defaultValue = 0);
  static std::string Text(std::string_view key, std::string_view defaultValue = {});
  static void SetInt(std::string_view key, std::int64_t value);
  static void SetFloat(std::string_view key, float value);
  static void SetText(std::string_view key, std::string_view value);
  static bool Has(std::string_view key);
  static void Delete(std::string_view key);

  /// Writes changes at once. False when they can't be written.
  static bool Save();
  /// Called at the end of each frame. Saves changes, but waits some frames if the disk is still busy.
  static void SaveUnlessBusy();
};

}  // namespace Engine
