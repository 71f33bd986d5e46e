// Texts that change often: counters, timers, progress.
#pragma once
#include <string>
#include <string_view>
#include <variant>

namespace Engine {
class Text;
}

namespace Vexo::GCFree::Strings {

/// Allocates only when a text gets longer than any before. Numbers look the same in every locale.
class StringBuilder {
 public:
  /// The types that a format accepts. Callers must convert everything else.
  using Argument = std::variant<int, unsigned, float, char, std::string_view>;

  explicit StringBuilder(int capacity) { Resize(capacity); }

  /// If the text becomes too long, the capacity at least doubles.
  int Capacity() const { return capacity; }
  int SpaceLeft() const { return capacity - Length(); }
  /// Never cuts off text, so the capacity may end up larger than `newCapacity`.
  void Resize(int newCapacity);
  void EnsureCapacity(int neededSize);

  int Length() const { return static_cast<int>(text.size()); }
  /// Valid until the next change.
  std::string_view ToString() const { return text; }
  void Draw(Engine::Text& label) const;
  /// Also true if the text is longer than `other`, but begins with it.
  bool StringEquals(std::string_view other) const { return text.starts_with(other); }
  bool StringEquals(const StringBuilder& other) const { return StringEquals(other.text); }

  StringBuilder& Clear();
  /// `fillOverflow` fills the rest of the capacity with blanks.
  void SetText(std::string_view newText, bool fillOverflow);
  void FillOverflow(char character);
  StringBuilder& Append(std::string_view more);
  StringBuilder& Append(char character);
  /// `padding` is the minimum number of digits, without the minus sign. Bases go up to 16.
  StringBuilder& Append(int value, unsigned padding = 0, char paddingCharacter = '0', unsigned base = 10);
  StringBuilder& Append(unsigned value, unsigned padding = 0, char paddingCharacter = '0',
                        unsigned base = 10);
  /// Rounds halves away from zero. `padding` is the minimum number of digits before the point.
  StringBuilder& Append(float value, unsigned decimalPlaces = 5, unsigned padding = 0,
                        char paddingCharacter = '0');

  /// {0} to {3} stand for the arguments, {{ for a brace. {0:000} pads with zeros, {0:X} and {0:X4} write in
  /// base 16, {0:.00} gives two decimal places. Throws std::out_of_range at a brace that is never closed.
  StringBuilder& AppendFormat(std::string_view format, const Argument& first, const Argument& second = 0,
                              const Argument& third = 0, const Argument& fourth = 0);
  StringBuilder& OverwriteWithFormat(std::string_view format, const Argument& first,
                                     const Argument& second = 0, const Argument& third = 0,
                                     const Argument& fourth = 0);
  StringBuilder& Overwrite(const Argument& value);

 private:
  struct Options {
    unsigned padding = 0, base = 10, decimalPlaces = 5;
  };
  static Options ReadOptions(std::string_view text);
  void AppendValue(const Argument& value, const Options& options);
  void AppendRepeated(char character, unsigned count);

  std::string text;
  int capacity = 0;
};

}  // namespace Vexo::GCFree::Strings
