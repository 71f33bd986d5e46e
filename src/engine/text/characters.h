// Reads a UTF-8 text character by character.
#pragma once
#include <string_view>

namespace Engine {

/// Removes the first character from a text, which must not be empty, and returns it. Each byte that is not
/// valid UTF-8 counts as U+FFFD.
inline char32_t TakeCharacter(std::string_view& text) {
  constexpr char32_t wrong = 0xfffd;
  const auto first = static_cast<unsigned char>(text[0]);
  const std::size_t more = first < 0x80   ? 0
                           : first < 0xc2 ? 4
                           : first < 0xe0 ? 1
                           : first < 0xf0 ? 2
                           : first < 0xf5 ? 3
                                          : 4;
  char32_t character = more == 0 ? first : first & (0x3f >> more);
  bool sound = more < 4 && more < text.size();
  for (std::size_t i = 1; sound && i <= more; ++i) {
    const auto next = static_cast<unsigned char>(text[i]);
    sound = (next & 0xc0) == 0x80;
    character = character << 6 | (next & 0x3f);
  }
  text.remove_prefix(sound ? more + 1 : 1);
  return sound ? character : wrong;
}

}  // namespace Engine
