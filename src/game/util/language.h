// The player's language and country.
#pragma once
#include <string>
#include <string_view>

#include "game/util/language_country.h"

class BabelfishLanguage;

namespace Vexo {

class Language {
 public:
  enum class LanguageName { Unknown, German, English, French, SpainSpanish };
  enum class LanguageContinent {
    Unknown,
    NorthAmerica,
    SouthAmerica,
    Europe,
    Africa,
    Asia,
    AustraliaAndOceania
  };
  using LanguageCountry = Vexo::LanguageCountry;

  Language() = default;
  Language(LanguageCountry country, LanguageName name) : name(name), country(country) {}
  /// Reads a device's language tag. Parts that it lacks default to English and the United Kingdom.
  explicit Language(const BabelfishLanguage& language);
  /// Reads what ToString writes, such as "English_UnitedKingdom". If one half is unknown, both become
  /// Unknown.
  explicit Language(std::string_view text);
  /// Converts a name from Engine::Device::Language. Returns English for languages that the game doesn't have.
  static Language OfSystem(std::string_view language);
  static Language Fallback() { return {LanguageCountry::UnitedKingdom, LanguageName::English}; }

  LanguageName Name() const { return name; }
  void SetName(LanguageName value) { name = value; }
  LanguageCountry Country() const { return country; }
  void SetCountry(LanguageCountry value) { country = value; }

  /// Reads a code such as "de".
  void InitLanguage(std::string_view languageAbbreviation);
  /// Reads a code such as "DE".
  void InitCountry(std::string_view countryAbbreviation);
  static LanguageContinent GetContinentByCountry(LanguageCountry country);

  std::string ToString() const;
  bool operator==(const Language&) const = default;

 private:
  LanguageName name = LanguageName::Unknown;
  LanguageCountry country = LanguageCountry::Unknown;
};

}  // namespace Vexo
