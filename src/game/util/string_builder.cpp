/*
 * Writes text and numbers into one string that is used again and again. AppendFormat splits a
 * format at its braces, ReadOptions reads what a placeholder asks for, and AppendValue picks the
 * Append that fits the argument's type. Numbers are broken down into characters, so all output
 * goes through Append for strings or through AppendRepeated. Both raise `capacity` before the text
 * grows, which keeps it from falling below the length.
 */
#include "game/util/string_builder.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "engine/base/stack.h"
#include "engine/ui/text.h"

namespace Vexo::GCFree::Strings {

void StringBuilder::Resize(int newCapacity) {
  capacity = std::max(newCapacity, 0);
  text.reserve(static_cast<std::size_t>(capacity));
  // Calls Resize a second time if the text doesn't fit. With 10 characters, Resize(7) ends with a
  // capacity of max(10, 14) = 14.
  EnsureCapacity(Length());
}

void StringBuilder::EnsureCapacity(int neededSize) {
  // Doubling keeps reallocations rare when a text grows by single characters.
  if (neededSize > capacity) Resize(std::max(neededSize, 2 * capacity));
}

void StringBuilder::Draw(Engine::Text& label) const { label.Set(text); }

StringBuilder& StringBuilder::Clear() {
  text.clear();
  return *this;
}

void StringBuilder::SetText(std::string_view newText, bool fillOverflow) {
  Clear().Append(newText);
  // Append may have raised the capacity, and the blanks fill the new one: 11 characters in a
  // capacity of 10 end up as 20.
  if (fillOverflow) FillOverflow(' ');
}

void StringBuilder::FillOverflow(char character) {
  AppendRepeated(character, static_cast<unsigned>(SpaceLeft()));
}

StringBuilder& StringBuilder::Append(std::string_view more) {
  EnsureCapacity(Length() + static_cast<int>(more.size()));
  text += more;
  return *this;
}

StringBuilder& StringBuilder::Append(char character) {
  AppendRepeated(character, 1);
  return *this;
}

StringBuilder& StringBuilder::Append(int value, unsigned padding, char paddingCharacter, unsigned base) {
  if (value < 0) Append('-');
  // Negating an unsigned is safe even for the smallest int.
  const auto bits = static_cast<unsigned>(value);
  // The subtraction wraps around to the magnitude: -5 becomes 2^32 - 5, and 0 minus that is 5. As
  // the sign is already written, a padding of 3 gives "-005".
  return Append(value < 0 ? 0 - bits : bits, padding, paddingCharacter, base);
}

StringBuilder& StringBuilder::Append(unsigned value, unsigned padding, char paddingCharacter, unsigned base) {
  Engine::Require(base >= 2 && base <= 16, "expected a base from 2 to 16");
  // Enough for the longest case, 32 binary digits.
  char digits[32];
  unsigned count = 0;
  // The body runs before the test, so that 0 is written as "0".
  do digits[count++] = "0123456789ABCDEF"[value % base];
  while (value /= base);
  if (padding > count) AppendRepeated(paddingCharacter, padding - count);
  while (count > 0) Append(digits[--count]);  // the lowest digit came first
  return *this;
}

StringBuilder& StringBuilder::Append(float value, unsigned decimalPlaces, unsigned padding,
                                     char paddingCharacter) {
  constexpr float greatest = 4294967040;  // the greatest float that fits an unsigned
  // Converting a float outside the range of unsigned is undefined, so larger values are cut to
  // `greatest`, and NaN is written as 0.
  const float magnitude = std::isnan(value) ? 0 : std::min(std::fabs(value), greatest);
  float whole = std::floor(magnitude);
  const unsigned exactPlaces =
      std::min(decimalPlaces, 9u);  // more digits don't fit an unsigned, and become zeros
  const float scale = std::pow(10.f, static_cast<float>(exactPlaces));
  float decimals = std::round((magnitude - whole) * scale);
  // For 2.996 with two places, 99.6 rounds to 100, which would need a third digit, so the result
  // is "3.00". Without decimal places the scale is 1, and this step alone rounds 2.5 up to 3.
  if (decimals >= scale) {  // rounded up to the next whole number
    decimals = 0;
    ++whole;
  }
  // Tested after rounding, so that -0.001 with two places gives "0.00" without a minus sign.
  if (value < 0 && (whole > 0 || decimals > 0)) Append('-');
  Append(static_cast<unsigned>(whole), padding, paddingCharacter);
  if (decimalPlaces == 0) return *this;
  Append('.');
  // The padding restores leading zeros: the decimals of 1.05 are the number 5, written as "05".
  Append(static_cast<unsigned>(decimals), exactPlaces);
  AppendRepeated('0', decimalPlaces - exactPlaces);
  return *this;
}

StringBuilder& StringBuilder::AppendFormat(std::string_view format, const Argument& first,
                                           const Argument& second, const Argument& third,
                                           const Argument& fourth) {
  const Argument* const arguments[] = {&first, &second, &third, &fourth};
  while (true) {
    const auto openingBrace = format.find('{');
    // Without another brace, the count is npos and the whole rest is appended.
    Append(format.substr(0, openingBrace));
    if (openingBrace == format.npos) return *this;
    format.remove_prefix(openingBrace + 1);
    if (format.starts_with('{')) {  // "{{" stands for a brace
      Append('{');
      format.remove_prefix(1);
      continue;
    }
    const auto closingBrace = format.find('}');
    if (closingBrace == format.npos) throw std::out_of_range("missing } after {" + std::string(format));
    const std::string_view placeholder = format.substr(0, closingBrace);
    format.remove_prefix(closingBrace + 1);
    // A placeholder that doesn't begin with 0 to 3 writes nothing.
    if (!placeholder.empty() && placeholder[0] >= '0' && placeholder[0] <= '3')
      AppendValue(*arguments[placeholder[0] - '0'], ReadOptions(placeholder.substr(1)));
  }
}

StringBuilder& StringBuilder::OverwriteWithFormat(std::string_view format, const Argument& first,
                                                  const Argument& second, const Argument& third,
                                                  const Argument& fourth) {
  // No argument may be a view of this builder's own text, because Clear runs before the arguments
  // are read.
  return Clear().AppendFormat(format, first, second, third, fourth);
}

StringBuilder& StringBuilder::Overwrite(const Argument& value) {
  Clear().AppendValue(value, {});
  return *this;
}

/// Reads what follows the argument's number in a placeholder: ":000", ":X", ":X4" or ":.00".
StringBuilder::Options StringBuilder::ReadOptions(std::string_view text) {
  Options options;
  if (!text.starts_with(':')) return options;
  text.remove_prefix(1);
  const auto readZeros = [&text] {  // returns their number
    const auto count = std::min(text.find_first_not_of('0'), text.size());
    text.remove_prefix(count);
    return static_cast<unsigned>(count);
  };
  // Zeros may come before a point too: ":000.00" writes 1.5 as "001.50".
  options.padding = readZeros();
  if (text.starts_with('X')) {
    options.base = 16;
    // The digit replaces the padding, so ":X4" writes 255 as "00FF".
    if (text.size() > 1 && text[1] >= '0' && text[1] <= '9') options.padding = text[1] - '0';
  } else if (text.starts_with('.')) {
    text.remove_prefix(1);
    options.decimalPlaces = readZeros();
  }
  return options;
}

// Characters and strings ignore the options, and floats ignore the base.
void StringBuilder::AppendValue(const Argument& value, const Options& options) {
  if (auto* number = std::get_if<int>(&value))
    Append(*number, options.padding, '0', options.base);
  else if (auto* number = std::get_if<unsigned>(&value))
    Append(*number, options.padding, '0', options.base);
  else if (auto* number = std::get_if<float>(&value))
    Append(*number, options.decimalPlaces, options.padding);
  else if (auto* character = std::get_if<char>(&value))
    Append(*character);
  else
    Append(std::get<std::string_view>(value));
}

void StringBuilder::AppendRepeated(char character, unsigned count) {
  EnsureCapacity(Length() + static_cast<int>(count));
  text.append(count, character);
}

}  // namespace Vexo::GCFree::Strings
