// Which language a player speaks, and where.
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
  /// What the device says; English in Britain where it says nothing.
  explicit Language(const BabelfishLanguage& language);
  /// As ToString writes it, "English_UnitedKingdom". Unknown when either half is.
  explicit Language(std::string_view text);
  /// By the name that Engine::Device::Language has for it; English for all that the game doesn't speak.
  static Language OfSystem(std::string_view language);
  static Language Fallback() { return {LanguageCountry::UnitedKingdom, LanguageName::English}; }

  LanguageName Name() const { return name; }
  void SetName(LanguageName value) { name = value; }
  LanguageCountry Country() const { return country; }
  void SetCountry(LanguageCountry value) { country = value; }

  /// "de"
  void InitLanguage(std::string_view languageAbbreviation);
  /// "DE"
  void InitCountry(std::string_view countryAbbreviation);
  static LanguageContinent GetContinentByCountry(LanguageCountry country);

  std::string ToString() const;
  bool operator==(const Language&) const = default;

 private:
  LanguageName name = LanguageName::Unknown;
  LanguageCountry country = LanguageCountry::Unknown;
};

}  // namespace Vexo
