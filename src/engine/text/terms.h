// The table of terms, which contains all texts of the game in each language.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Engine {

/// The table is content/game/Localization/terms.csv. Its first row is Key,English,German,… and quoted fields
/// may contain commas and line breaks. Labels that show a term update themselves when the language or the
/// table changes.
class Terms {
 public:
  /// Returns the text of "Category/Term" in the current language. A right-to-left text is ready to be drawn.
  /// Empty if the table lacks the term.
  static const std::string& Get(std::string_view key);
  /// Like Get, but doesn't prepare a right-to-left text for drawing.
  static const std::string& AsWritten(std::string_view key);
  /// Returns the keys of a category's terms, without "Category/".
  static std::vector<std::string> In(std::string_view category);
  /// Adds terms to the table, replacing those with the same key.
  static void Import(std::string_view csv);

  /// The English name of the current language. The game starts in the language that the player chose, or else
  /// in the device's language. If the table lacks both, it starts in the table's first language.
  static const std::string& Language();
  /// "de", "en-US"
  static const std::string& Code();
  static const std::vector<std::string>& Languages();
  /// Whether the settings contain a language that the player has chosen.
  static bool HasStoredChoice();
  /// Returns false and does nothing if the table lacks the language. `force` updates all texts even if the
  /// language is already the current one.
  static bool SetLanguage(std::string_view name, std::string_view code, bool remember = true,
                          bool force = false);

  /// Grows whenever texts may have changed.
  static std::uint32_t Version();
};

}  // namespace Engine
