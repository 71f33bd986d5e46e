// The table of terms: all texts, in the player's language.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Engine {

/// The table is content/game/Localization/terms.csv: first row Key,English,German,…; quoted fields may hold
/// commas and line breaks. Labels that name a key follow a change in the next picture.
class Terms {
 public:
  /// "Category/Term"; in the current language and ready to be drawn, also when that runs from right to left.
  /// Empty when the table lacks it.
  static const std::string& Get(std::string_view key);
  /// Exactly what the table says.
  static const std::string& AsWritten(std::string_view key);
  /// The terms of a category, without its name.
  static std::vector<std::string> In(std::string_view category);
  /// Adds to the table; what it has already is replaced.
  static void Import(std::string_view csv);

  /// By its English name, as in the table: at first the player's choice, else the device's, else the table's
  /// first.
  static const std::string& Language();
  /// "de", "en-US"
  static const std::string& Code();
  static const std::vector<std::string>& Languages();
  /// A choice that was to be remembered stands in the settings.
  static bool HasStoredChoice();
  /// False, and nothing happens, when the table has no such language. `force` redraws everything even when it
  /// is the current one.
  static bool SetLanguage(std::string_view name, std::string_view code, bool remember = true,
                          bool force = false);

  /// Grows whenever texts may have changed.
  static std::uint32_t Version();
};

}  // namespace Engine
