// Conversions from and to text.
#pragma once
#include <charconv>
#include <functional>
#include <string>

#include "engine/base/log.h"
#include "engine/describe/names.h"
#include "game/util/date_time.h"

namespace Vexo::StringExtension {

/// 32 lower-case hexadecimal digits.
std::string Md5Sum(std::string_view text);
/// Changes only the letters A to Z.
std::string ToLower(std::string_view text);

/// These two set the functions that Localize calls. The localizator returns the text for a key. The resolver
/// returns the form of a text that fits a number, such as the plural.
void SetLocalizator(std::function<std::string(std::string_view key)> localizator);
void SetWordFormResolver(std::function<std::string(std::string_view text, int number)> resolver);
/// Returns the text for a key. Before SetLocalizator is called, returns the key itself.
std::string Localize(std::string_view key);
/// Throws if SetWordFormResolver hasn't been called.
std::string Localize(std::string_view key, int number);

/// Converts numbers to digits, enumerations to names, vectors to "(3, 4)", and scene objects to their path.
/// Keeps texts as they are, and uses ToString where a type has it. For other types, returns the type's name.
template <class T>
std::string ToText(const T& value) {
  if constexpr (Engine::Named<T>) {
    return std::string(Engine::NamesOf<T>::Name(value));
  } else if constexpr (std::is_same_v<T, bool>) {
    return value ? "true" : "false";
  } else if constexpr (std::is_arithmetic_v<T>) {
    char digits[32];
    return {digits, std::to_chars(digits, digits + sizeof digits, +value).ptr};
  } else if constexpr (requires { value.ToString(); }) {
    return std::string(value.ToString());
  } else if constexpr (requires { T::length(); }) {
    std::string text;
    for (int i = 0; i < T::length(); ++i) text += (i ? ", " : "(") + ToText(value[i]);
    return text + ')';
  } else if constexpr (requires { value->LogName(); }) {
    return value ? value->LogName() : "";
  } else if constexpr (requires { std::string(value); }) {
    return std::string(value);
  } else {
    return std::string(Engine::TypeName<T>());
  }
}

namespace Detail {
std::string_view Trimmed(std::string_view text);
}  // namespace Detail

/// Reads text, true or false, a number as in "-1.5", a date, or the name of an enumeration's value in upper
/// or lower case. Logs an error and returns T{} for anything else.
template <class T>
T Convert(std::string_view input) {
  std::string text(input);
  if constexpr (std::is_same_v<T, std::string>) {
    return text;
  } else if constexpr (Engine::Named<T>) {
    text = ToLower(input);
    for (const T value : Engine::NamesOf<T>::Values())
      if (ToLower(Engine::NamesOf<T>::Name(value)) == text) return value;
  } else if constexpr (std::is_same_v<T, bool>) {
    const std::string word = ToLower(Detail::Trimmed(input));
    if (word == "true" || word == "false") return word == "true";
  } else if constexpr (std::is_same_v<T, DateTime>) {
    if (const DateTime date = ParseDateTime(input); date != minDateTime) return date;
  } else {
    static_assert(std::is_arithmetic_v<T>, "Convert can't read this type");
    T value{};
    const std::string_view digits = Detail::Trimmed(input);
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
    if (error == std::errc() && end == digits.data() + digits.size()) return value;
  }
  Engine::Log::Error("value '" + text + "' can't be converted to type " + std::string(Engine::TypeName<T>()));
  return T{};
}

}  // namespace Vexo::StringExtension
