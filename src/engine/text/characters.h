// Reads a UTF-8 text character by character.
#pragma once
#include <string_view>

namespace Engine {

/// Removes the first character from a text, which must not be empty, and returns it. Each byte that is not
/// valid UTF-8 counts as U+FFFD.
inline char32_t TakeCharacter(std::string_view& text) {
  constexpr char32_t replacementCharacter = 0xfffd;
  constexpr int invalid = 4;  // no character has so many
  const auto first = static_cast<unsigned char>(text[0]);
  const std::size_t continuationBytes = first < 0x80   ? 0
                                        : first < 0xc2 ? invalid
                                        : first < 0xe0 ? 1
                                        : first < 0xf0 ? 2
                                        : first < 0xf5 ? 3
                                                       : invalid;
  char32_t character = continuationBytes == 0 ? first : first & (0x3f >> continuationBytes);
  bool isValid = continuationBytes < invalid && continuationBytes < text.size();
  for (std::size_t i = 1; isValid && i <= continuationBytes; ++i) {
    const auto next = static_cast<unsigned char>(text[i]);
    isValid = (next & 0xc0) == 0x80;
    character = character << 6 | (next & 0x3f);
  }
  text.remove_prefix(isValid ? continuationBytes + 1 : 1);
  return isValid ? character : replacementCharacter;
}

}  // namespace Engine
