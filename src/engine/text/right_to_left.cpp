#include "engine/text/right_to_left.h"

#include <fribidi.h>

#include <algorithm>
#include <span>
#include <vector>

namespace Engine {

namespace {

constexpr FriBidiChar arabicZero = 0x660;

/// Converts the digits of a text with Arabic letters, except those in placeholders such as {0}.
void UseArabicDigits(std::span<FriBidiChar> letters) {
  const auto isArabicLetter = [](FriBidiChar c) { return c >= 0x621 && c <= 0x64a; };
  if (std::none_of(letters.begin(), letters.end(), isArabicLetter)) return;
  bool inPlaceholder = false;
  for (FriBidiChar& c : letters) {
    if (c == '{' || c == '}') inPlaceholder = c == '{';
    if (!inPlaceholder && c >= '0' && c <= '9') c += arabicZero - '0';
  }
}

/// Turns the last blank within each line's limit into a line break.
void BreakLines(std::span<FriBidiChar> letters, int maxLineLength) {
  int lineStart = 0, lastBlank = -1;
  for (int i = 0; i < int(letters.size()); ++i) {
    if (letters[i] == ' ') lastBlank = i;
    if (letters[i] == '\n') {
      lineStart = i + 1;
    } else if (i - lineStart >= maxLineLength && lastBlank >= lineStart) {
      letters[lastBlank] = '\n';
      lineStart = lastBlank + 1;
    }
  }
}

/// Returns the line's letters as UTF-8, in their order on the screen from left to right.
std::string InVisualOrder(std::span<const FriBidiChar> line) {
  std::vector<FriBidiChar> reordered(line.size() + 1);
  FriBidiParType direction = FRIBIDI_PAR_RTL;
  if (!fribidi_log2vis(line.data(), int(line.size()), &direction, reordered.data(), nullptr, nullptr,
                       nullptr))
    std::copy(line.begin(), line.end(), reordered.begin());  // the library failed: keep the order
  // Remove the invisible characters that only control the order.
  const int count = fribidi_remove_bidi_marks(reordered.data(), int(line.size()), nullptr, nullptr, nullptr);
  std::string utf8(line.size() * 4 + 1, '\0');
  utf8.resize(
      fribidi_unicode_to_charset(FRIBIDI_CHAR_SET_UTF8, reordered.data(), std::max(count, 0), utf8.data()));
  return utf8;
}

}  // namespace

bool IsRightToLeft(std::string_view language) {
  constexpr std::string_view languages[] = {"Arabic", "Hebrew", "Persian", "Urdu", "Yiddish"};
  return std::find(std::begin(languages), std::end(languages), language) != std::end(languages);
}

std::string FixRightToLeft(std::string_view text, RightToLeftFix fix) {
  std::vector<FriBidiChar> letters(text.size() + 1);
  letters.resize(
      fribidi_charset_to_unicode(FRIBIDI_CHAR_SET_UTF8, text.data(), int(text.size()), letters.data()));
  if (!fix.ignoreNumbers) UseArabicDigits(letters);
  if (fix.maxLineLength > 0) BreakLines(letters, fix.maxLineLength);
  std::string fixed;
  for (auto start = letters.begin();;) {
    const auto end = std::find(start, letters.end(), '\n');
    fixed += InVisualOrder({letters.data() + (start - letters.begin()), std::size_t(end - start)});
    if (end == letters.end()) return fixed;
    fixed += '\n';
    start = end + 1;
  }
}

}  // namespace Engine
