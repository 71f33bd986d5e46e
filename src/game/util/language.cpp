/*
 * Works out a player's language and country, and the continent of a country. The input is either a
 * Babelfish language with short codes, the name of a system language, or the text that ToString
 * writes. Codes are looked up in fixed tables and comparisons, and the continent in one list of
 * countries per continent. What the tables don't know becomes Unknown, except for system
 * languages, where English takes that place. ToString and the constructor from text belong
 * together: a change to the format of one needs the same change in the other.
 */
#include "game/util/language.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/describe/names.h"
#include "game/util/babelfish.h"

namespace Vexo {

namespace {

using enum LanguageCountry;
using LanguageName = Language::LanguageName;
using Continent = Language::LanguageContinent;

using CountryNames = Engine::Enum<Unknown, Zimbabwe>;
using LanguageNames = Engine::Enum<LanguageName::Unknown, LanguageName::SpainSpanish>;

// Pairs a region code with its country. Several codes could share a country, but if a code were
// listed twice, InitCountry would use the first entry.
struct CountryCode {
  std::string_view code;
  LanguageCountry country;
};
// The order has no meaning, because InitCountry searches from the start and compares whole codes.
// A region that isn't listed makes the country Unknown. To support another one, add its code here,
// and check that its country is in one of the continents' lists below.
constexpr CountryCode countryCodes[] = {{"DE", Germany},
                                        {"GT", Guatemala},
                                        {"PT", Portugal},
                                        {"CU", Cuba},
                                        {"ES", Spain},
                                        {"BO", Bolivia},
                                        {"BR", Brazil},
                                        {"DO", DominicanRepublic},
                                        {"UK", UnitedKingdom},
                                        {"HN", Honduras},
                                        {"US", UnitedStatesOfAmerica},
                                        {"PY", Paraguay},
                                        {"MX", Mexico},
                                        {"SV", ElSalvador},
                                        {"CO", Colombia},
                                        {"NI", Nicaragua},
                                        {"RA", Argentina},
                                        {"CR", CostaRica},
                                        {"PE", Peru},
                                        {"PR", PuertoRico},
                                        {"VE", Venezuela},
                                        {"PA", Panama},
                                        {"CL", Chile},
                                        {"UY", Uruguay},
                                        {"EC", Ecuador},
                                        {"GQ", EquatorialGuinea}};

// Includes Central America and the Caribbean: Panama and Cuba count as North America. A country
// should be in just one of these six lists, because GetContinentByCountry stops at the first that
// contains it.
constexpr LanguageCountry inNorthAmerica[] = {AntiguaAndBarbuda,
                                              Bahamas,
                                              Barbados,
                                              Belize,
                                              Canada,
                                              CostaRica,
                                              Cuba,
                                              Dominica,
                                              DominicanRepublic,
                                              ElSalvador,
                                              Grenada,
                                              Guatemala,
                                              Haiti,
                                              Honduras,
                                              Jamaica,
                                              Mexico,
                                              Nicaragua,
                                              Panama,
                                              PuertoRico,
                                              StKittsAndNevis,
                                              StLucia,
                                              StVincentAndTheGrenadines,
                                              TrinidadAndTobago,
                                              UnitedStatesOfAmerica};
// Continues where the list above ends: Colombia is here, its neighbour Panama is there.
constexpr LanguageCountry inSouthAmerica[] = {Argentina, Bolivia,  Brazil, Chile,    Colombia, Ecuador,
                                              Guyana,    Paraguay, Peru,   Suriname, Uruguay,  Venezuela};
// Countries at the border with Asia, such as Turkey, Georgia, Armenia, Azerbaijan, Cyprus and
// Russia, are listed here and not in inAsia, so they count as Europe.
constexpr LanguageCountry inEurope[] = {Albania,       Andorra,    Armenia,       Austria,
                                        Azerbaijan,    Belarus,    Belgium,       BosniaAndHerzegovina,
                                        Croatia,       Cyprus,     Denmark,       Estonia,
                                        Finland,       France,     Georgia,       Germany,
                                        Greece,        Hungary,    Iceland,       Ireland,
                                        Italy,         Latvia,     Liechtenstein, Lithuania,
                                        Luxembourg,    Macedonia,  Malta,         Moldova,
                                        Monaco,        Montenegro, Netherlands,   Norway,
                                        Poland,        Portugal,   Romania,       Russia,
                                        SanMarino,     Serbia,     Slovakia,      Slovenia,
                                        Spain,         Sweden,     Switzerland,   Turkey,
                                        UnitedKingdom, VaticanCity};
// EquatorialGuinea is the only country of this list with an entry in countryCodes, so "GQ" is the
// one region code that leads to Africa.
constexpr LanguageCountry inAfrica[] = {Algeria,
                                        Angola,
                                        Benin,
                                        Botswana,
                                        BurkinaFaso,
                                        Burundi,
                                        CaboVerde,
                                        Cameroon,
                                        CentralAfricanRepublic,
                                        Chad,
                                        Comoros,
                                        RepublicOfTheCongo,
                                        DemocraticRepublicOfTheCongo,
                                        CoteDIvoire,
                                        Djibouti,
                                        Egypt,
                                        EquatorialGuinea,
                                        Eritrea,
                                        Ethiopia,
                                        Gabon,
                                        Gambia,
                                        Guinea,
                                        GuineaBissau,
                                        Kenya,
                                        Lesotho,
                                        Libya,
                                        Madagascar,
                                        Malawi,
                                        Mali,
                                        Mauritania,
                                        Mauritius,
                                        Morocco,
                                        Mozambique,
                                        Namibia,
                                        Niger,
                                        Nigeria,
                                        Rwanda,
                                        SaoTomeAndPrincipe,
                                        Senegal,
                                        Seychelles,
                                        SierraLeone,
                                        Somalia,
                                        SouthAfrica,
                                        SouthSudan,
                                        Sudan,
                                        Swaziland,
                                        Tanzania,
                                        Togo,
                                        Tunisia,
                                        Uganda,
                                        Zambia,
                                        Zimbabwe};
// None of these countries has an entry in countryCodes. A region code therefore never leads to
// Asia, but a country read by the constructor from text can.
constexpr LanguageCountry inAsia[] = {Afghanistan,  Bahrain,
                                      Bangladesh,   Bhutan,
                                      Brunei,       Cambodia,
                                      China,        India,
                                      Iran,         Iraq,
                                      Israel,       Japan,
                                      Jordan,       Kazakhstan,
                                      Kuwait,       Kyrgyzstan,
                                      Laos,         Lebanon,
                                      Malaysia,     Maldives,
                                      Mongolia,     Myanmar,
                                      Nepal,        NorthKorea,
                                      Oman,         Pakistan,
                                      Philippines,  Qatar,
                                      SaudiArabia,  Singapore,
                                      SouthKorea,   SriLanka,
                                      Syria,        Tajikistan,
                                      Thailand,     TimorLeste,
                                      Turkmenistan, UnitedArabianEmirates,
                                      Uzbekistan,   Vietnam,
                                      Yemen};
// As with Asia, no region code leads here, only a country that is given by its name or value.
constexpr LanguageCountry inAustraliaAndOceania[] = {
    Australia, Fiji,           Kiribati, MarshallIslands, Micronesia, Nauru,  NewZealand,
    Palau,     PapuaNewGuinea, Samoa,    SolomonIslands,  Tonga,      Tuvalu, Vanuatu};

}  // namespace

// Starts from the fallback, and then replaces the parts that Babelfish knows. The script is logged
// but has no influence. For example, the code "es" with the region "MX" gives SpainSpanish and
// Mexico.
Language::Language(const BabelfishLanguage& language) : Language(Fallback()) {
  Engine::Log::Info("Code: " + language.code);
  Engine::Log::Info("Script: " + language.script);
  Engine::Log::Info("Region: " + language.region);
  // An empty region keeps the fallback's country, but a region that isn't in the table replaces it
  // with Unknown. The language code below works the same way: "" keeps the fallback's language,
  // and "it" gives Unknown.
  if (!language.region.empty()) InitCountry(language.region);
  if (!language.code.empty()) InitLanguage(language.code);
}

// Reads what ToString writes. In "German_Germany", the underscore is at 6, so the language is
// "German" and the rest is "Germany".
Language::Language(std::string_view text) {
  // Without an underscore, the whole text is the language's name and the rest is empty.
  const auto underscore = std::min(text.find('_'), text.size());
  // The start is limited to the text's size, because substr throws if it begins beyond the end.
  // That would happen for a text without an underscore, where underscore + 1 is one too many.
  const std::string_view rest = text.substr(std::min(underscore + 1, text.size()));
  const auto readName = LanguageNames::Value(text.substr(0, underscore));
  // Stops at a second underscore, so anything that follows the country is ignored.
  const auto readCountry = CountryNames::Value(rest.substr(0, rest.find('_')));
  // Sets both or neither. If one name isn't known, the members keep their initial values, and no
  // half-read language results.
  if (readName && readCountry) name = *readName, country = *readCountry;
}

// Expects the language's English name, not a code such as "de". Any other name, even an empty one,
// gives English, so the result always has a language that is known.
Language Language::OfSystem(std::string_view language) {
  const auto languageName = language == "French"    ? LanguageName::French
                            : language == "German"  ? LanguageName::German
                            : language == "Spanish" ? LanguageName::SpainSpanish
                                                    : LanguageName::English;
  // The system's language says nothing about the country. GetContinentByCountry gives Unknown for
  // it, too.
  return {LanguageCountry::Unknown, languageName};
}

// Compares the whole code in lower case, so "DE" or "de-AT" would give Unknown. Spanish is
// SpainSpanish in every region; only the country tells a player in Mexico from one in Spain.
void Language::InitLanguage(std::string_view abbreviation) {
  name = abbreviation == "de"   ? LanguageName::German
         : abbreviation == "es" ? LanguageName::SpainSpanish
         : abbreviation == "en" ? LanguageName::English
         : abbreviation == "fr" ? LanguageName::French
                                : LanguageName::Unknown;
}

// Codes must match in upper case: "US" is found, "us" isn't.
void Language::InitCountry(std::string_view abbreviation) {
  const auto found = std::find_if(std::begin(countryCodes), std::end(countryCodes),
                                  [&](const CountryCode& entry) { return entry.code == abbreviation; });
  // Assigns even if nothing was found, so no earlier country remains beside a region that isn't
  // known.
  country = found == std::end(countryCodes) ? Unknown : found->country;
}

Language::LanguageContinent Language::GetContinentByCountry(LanguageCountry country) {
  // The parameter is generic because arrays of different lengths are different types. Passing them
  // by reference keeps their length, which std::end needs.
  const auto isIn = [&](const auto& countries) {
    return std::find(std::begin(countries), std::end(countries), country) != std::end(countries);
  };
  // Searches list by list until one contains the country. LanguageCountry::Unknown is in none of
  // them and reaches the last line, as does a country that was added to the enumeration but to no
  // list.
  return isIn(inNorthAmerica)          ? Continent::NorthAmerica
         : isIn(inSouthAmerica)        ? Continent::SouthAmerica
         : isIn(inEurope)              ? Continent::Europe
         : isIn(inAfrica)              ? Continent::Africa
         : isIn(inAsia)                ? Continent::Asia
         : isIn(inAustraliaAndOceania) ? Continent::AustraliaAndOceania
                                       : Continent::Unknown;
}

// Joins the names as they are declared, for example "SpainSpanish_Mexico". Renaming a value in
// either enumeration therefore changes this text, and the constructor from text no longer
// recognizes texts that were written with the old name. A name with an underscore wouldn't survive
// either, because the constructor splits there.
std::string Language::ToString() const {
  return std::string(LanguageNames::Name(name)) + '_' + std::string(CountryNames::Name(country));
}

}  // namespace Vexo
