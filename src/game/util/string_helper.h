// Joins paths and addresses, prints lists and dictionaries as text, and creates random ids.
#pragma once
#include <initializer_list>
#include <string>
#include <string_view>

#include "game/util/string_extension.h"

namespace com::kvib::lib::util::StringHelper {

/// An absolute part replaces all before it, an empty one adds nothing.
std::string MultiPathCombine(std::initializer_list<std::string_view> pathParts);
/// Joins the parts with "/". If a part already ends in "/", the result contains "//".
std::string MultiUrlCombine(std::initializer_list<std::string_view> urlParts);

/// A line "key: value" for each entry.
template <class Map>
std::string PrintDictionary(const Map& dict) {
  std::string text;
  for (const auto& [key, value] : dict) text += std::string(key) + ": " + std::string(value) + '\n';
  return text;
}
/// A line for each element.
template <class Elements>
std::string EnumerableToString(const Elements& list) {
  std::string text;
  for (const auto& element : list) text += Vexo::StringExtension::ToText(element) + '\n';
  return text;
}

/// Returns a random id of letters and digits. It must be hard to guess, because some ids give access to an
/// account. Empty if `length` is 0 or less.
std::string GenerateRandomAlphaNumericStringOfLength(int length);

/// Removes the application's identifier and the dot after it, wherever they stand.
std::string TruncateApplicationBundleIdentifier(std::string_view text,
                                                std::string_view applicationIdentifier);

}  // namespace com::kvib::lib::util::StringHelper

namespace QIV {
namespace StringHelper = com::kvib::lib::util::StringHelper;
}
