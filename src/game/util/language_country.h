// The countries of the world. The class Language reads and writes these names as text.
#pragma once

namespace Vexo {

// clang-format off
enum class LanguageCountry {
  // Unknown comes first and so has the value 0; the others are numbered by position, Afghanistan
  // 1, Albania 2 and so on. A country inserted in the middle raises the number of each one after
  // it. Because the names also serve as text, a renamed country no longer matches text written
  // under its old name. No name contains an underscore, the character that joins the two halves in
  // "English_UnitedKingdom".
  Unknown, Afghanistan, Albania, Algeria, Andorra, Angola, AntiguaAndBarbuda, Argentina, Armenia,
  Australia, Austria, Azerbaijan, Bahamas, Bahrain, Bangladesh, Barbados, Belarus, Belgium, Belize, Benin,
  Bhutan, Bolivia, BosniaAndHerzegovina, Botswana, Brazil, Brunei, Bulgaria, BurkinaFaso, Burundi,
  CaboVerde, Cambodia, Cameroon, Canada, CentralAfricanRepublic, Chad, Chile, China, Colombia, Comoros,
  // Both Congos are sorted under C, not under R and D.
  RepublicOfTheCongo, DemocraticRepublicOfTheCongo, CostaRica, CoteDIvoire, Croatia, Cuba, Cyprus,
  CzechRepublic, Denmark, Djibouti, Dominica, DominicanRepublic, Ecuador, Egypt, ElSalvador,
  EquatorialGuinea, Eritrea, Estonia, Ethiopia, Fiji, Finland, France, Gabon, Gambia, Georgia, Germany,
  Ghana, Greece, Grenada, Guatemala, Guinea, GuineaBissau, Guyana, Haiti, Honduras, Hungary, Iceland,
  India, Indonesia, Iran, Iraq, Ireland, Israel, Italy, Jamaica, Japan, Jordan, Kazakhstan, Kenya,
  Kiribati, Kosovo, Kuwait, Kyrgyzstan, Laos, Latvia, Lebanon, Lesotho, Liberia, Libya, Liechtenstein,
  Lithuania, Luxembourg, Macedonia, Madagascar, Malawi, Malaysia, Maldives, Mali, Malta, MarshallIslands,
  Mauritania, Mauritius, Mexico, Micronesia, Moldova, Monaco, Mongolia, Montenegro, Morocco, Mozambique,
  Myanmar, Namibia, Nauru, Nepal, Netherlands, NewZealand, Nicaragua, Niger, Nigeria, NorthKorea, Norway,
  Oman, Pakistan, Palau, Palestine, Panama, PapuaNewGuinea, Paraguay, Peru, Philippines, Poland, Portugal,
  // The three names with St stand where "Saint" would sort, between Rwanda and Samoa.
  PuertoRico, Qatar, Romania, Russia, Rwanda, StKittsAndNevis, StLucia, StVincentAndTheGrenadines, Samoa,
  SanMarino, SaoTomeAndPrincipe, SaudiArabia, Senegal, Serbia, Seychelles, SierraLeone, Singapore,
  Slovakia, Slovenia, SolomonIslands, Somalia, SouthAfrica, SouthKorea, SouthSudan, Spain, SriLanka,
  Sudan, Suriname, Swaziland, Sweden, Switzerland, Syria, Taiwan, Tajikistan, Tanzania, Thailand,
  TimorLeste, Togo, Tonga, TrinidadAndTobago, Tunisia, Turkey, Turkmenistan, Tuvalu, Uganda, Ukraine,
  // Language::Fallback refers to UnitedKingdom, so renaming it means changing that function too.
  UnitedArabianEmirates, UnitedKingdom, UnitedStatesOfAmerica, Uruguay, Uzbekistan, Vanuatu, VaticanCity,
  Venezuela, Vietnam, Yemen, Zambia, Zimbabwe
};
// clang-format on

}  // namespace Vexo
