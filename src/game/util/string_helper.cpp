/*
 * Joins path and URL parts, draws random ids from the engine's crypto bytes, and cuts an
 * application's identifier out of texts. The functions share no state, and each builds a new
 * string and returns it.
 */
#include "game/util/string_helper.h"

#include <filesystem>

#include "engine/system/crypto.h"

namespace com::kvib::lib::util {

std::string StringHelper::MultiPathCombine(std::initializer_list<std::string_view> pathParts) {
  std::filesystem::path path;
  for (auto part : pathParts)
    if (!part.empty()) path /= part;
  return path.string();
}

std::string StringHelper::MultiUrlCombine(std::initializer_list<std::string_view> urlParts) {
  std::string url;
  for (auto& part : urlParts) {
    // Compares the part's place in the list, not its content, so an empty first part still gets a
    // slash after it: {"", "a"} gives "/a".
    if (&part != urlParts.begin()) url += '/';
    url += part;
  }
  return url;
}

std::string StringHelper::GenerateRandomAlphaNumericStringOfLength(int length) {
  constexpr std::string_view alphabet = "abcdefghijklmnopqrstuvwxyz0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
  // The largest multiple of the alphabet's size that fits a byte. Skipping the bytes from there on makes all
  // letters equally likely.
  constexpr unsigned byteLimit = 256 / alphabet.size() * alphabet.size();
  const std::size_t wantedSize = length > 0 ? static_cast<std::size_t>(length) : 0;
  std::string text;
  // Each round requests as many bytes as letters are still missing. The limit is 256 / 62 * 62 =
  // 248, so bytes from 248 to 255 add nothing, and another round fills the gap.
  while (text.size() < wantedSize)
    for (const char byte : Engine::Crypto::RandomBytes(wantedSize - text.size()))
      if (const auto number = static_cast<unsigned char>(byte); number < byteLimit)
        text += alphabet[number % alphabet.size()];
  return text;
}

std::string StringHelper::TruncateApplicationBundleIdentifier(std::string_view text,
                                                              std::string_view applicationIdentifier) {
  const std::string prefix = std::string(applicationIdentifier) + '.';
  std::string shorter(text);
  // The search goes on at the place of the cut, so repeated prefixes go too: without "a.b",
  // "a.b.a.b.c" becomes "c".
  for (std::size_t at = 0; (at = shorter.find(prefix, at)) != shorter.npos;) shorter.erase(at, prefix.size());
  return shorter;
}

}  // namespace com::kvib::lib::util
