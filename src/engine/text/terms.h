// The table of terms: all texts, in the player's language.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Engine {

/// The table is content/game/Localization/terms.csv. Its first row is Key,English,German,… and quoted fields
/// may contain commas and line breaks. Labels with a key show changes in the next frame.
class Terms {
 public:
  /// Returns the text of "Category/Term" in the current language, ready to be drawn even if that runs from
  /// right to left. Empty if the table lacks it.
  static const std::string& Get(std::string_view key);
  /// Exactly what the table says.
  static const std::string& AsWritten(std::string_view key);
  /// Returns the keys of a category's terms, without "Category/".
  static std::vector<std::string> In(std::string_view category);
  /// Adds terms to the table, replacing those with the same key.
  static void Import(std::string_view csv);

  /// The current language's English name, as in the table. It starts as the player's choice, else as the
  /// device's language, else as the table's first.
  static const std::string& Language();
  /// "de", "en-US"
  static const std::string& Code();
  static const std::vector<std::string>& Languages();
  /// Whether the settings contain the player's choice.
  static bool HasStoredChoice();
  /// Returns false and does nothing if the table lacks the language. `force` updates all texts even if the
  /// language is already the current one.
  static bool SetLanguage(std::string_view name, std::string_view code, bool remember = true,
                          bool force = false);

  /// Grows whenever texts may have changed.
  static std::uint32_t Version();
};

}  // namespace Engine
