/*
 * Looks up texts through two replaceable functions, and has small helpers for strings. The setters
 * store the functions in the Localizers object of Engine::State, from which both versions of
 * Localize read them at each call.
 */
#include "game/util/string_extension.h"

#include <algorithm>

#include "engine/base/stack.h"
#include "engine/base/state.h"
#include "engine/system/crypto.h"

namespace Vexo::StringExtension {

namespace {
struct Localizers {
  std::function<std::string(std::string_view)> localizator;
  std::function<std::string(std::string_view, int)> wordFormResolver;
};
}  // namespace

void SetLocalizator(std::function<std::string(std::string_view)> localizator) {
  Engine::State::Get<Localizers>().localizator = std::move(localizator);
}

void SetWordFormResolver(std::function<std::string(std::string_view, int)> resolver) {
  Engine::State::Get<Localizers>().wordFormResolver = std::move(resolver);
}

std::string Localize(std::string_view key) {
  const auto& localizator = Engine::State::Get<Localizers>().localizator;
  // Without a localizator, the key itself serves as the text.
  return localizator ? localizator(key) : std::string(key);
}

std::string Localize(std::string_view key, int number) {
  const auto& resolver = Engine::State::Get<Localizers>().wordFormResolver;
  Engine::Require(bool(resolver), "a word form resolver must be set before Localize gets a number");
  // The resolver gets the localized text, not the key.
  return resolver(Localize(key), number);
}

std::string Md5Sum(std::string_view text) { return Engine::Crypto::Hex(Engine::Crypto::Md5(text)); }

std::string ToLower(std::string_view text) {
  std::string lower(text);
  // Changes ASCII letters only, whatever the locale.
  for (char& c : lower)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  return lower;
}

std::string_view Detail::Trimmed(std::string_view text) {
  const auto first = std::min(text.find_first_not_of(' '), text.size());
  // If there are only blanks, npos + 1 wraps to 0 and the count becomes huge, but `first` is the
  // end of the text, so the result is empty.
  return text.substr(first, text.find_last_not_of(' ') + 1 - first);
}

}  // namespace Vexo::StringExtension
