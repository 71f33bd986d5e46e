/*
 * Looks up pairs by key and turns their text into numbers, flags or lists. The typed overloads all
 * end in the text overload, which finds the pair and ticks it off in wasRead; they then convert
 * the text and fail if it has the wrong form. RejectUnknown() reports the first pair without a
 * tick, so it must come after all reads.
 */
#include "pack/fields.h"

#include <charconv>

namespace Pack {

namespace {
// Succeeds only if the number fits its type and takes up the whole text: "12" passes, while
// "12px", " 12" and an empty text fail.
template <class Number>
bool ParseNumber(std::string_view text, Number& number) {
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size();
}

std::string ExpectedText(std::string_view name, const std::string& what, std::string_view text) {
  return std::string(name) + ": expected " + what + ", got \"" + std::string(text) + '"';
}
}  // namespace

Fields::Fields(const Engine::Tree& tree, const Engine::Tree::Line& line)
    : tree(tree), line(line), wasRead(line.pairs.size()) {}

bool Fields::Read(std::string_view name, std::string_view& text) {
  bool found = false;
  // Goes on after a match, so that a second pair with the same key is an error instead of being
  // ignored.
  for (std::size_t i = 0; i < wasRead.size(); ++i) {
    if (line.pairs[i].key != name) continue;
    if (found) Fail("duplicate keyword \"" + std::string(name) + '"');
    text = line.pairs[i].value;
    found = wasRead[i] = true;
  }
  return found;
}

bool Fields::Read(std::string_view name, int& number) {
  std::string_view text;
  if (!Read(name, text)) return false;
  if (!ParseNumber(text, number)) Fail(ExpectedText(name, "a whole number", text));
  return true;
}

bool Fields::Read(std::string_view name, bool& flag) {
  std::string_view text;
  if (!Read(name, text)) return false;
  if (text != "yes" && text != "no") Fail(ExpectedText(name, "yes or no", text));
  flag = text == "yes";
  return true;
}

bool Fields::Read(std::string_view name, float& number) {
  std::vector<float> numbers;
  // Reads a list of exactly one, so "1,2" fails because of its count.
  if (!Read(name, numbers, 1, 1)) return false;
  number = numbers[0];
  return true;
}

bool Fields::Read(std::string_view name, std::vector<float>& numbers, std::size_t minCount,
                  std::size_t maxCount) {
  std::string_view text;
  if (!Read(name, text)) return false;
  numbers.clear();
  for (bool more = true; more;) {
    // Without a comma, the word reaches to the end and the loop stops. From "1,2" it takes "1",
    // drops two characters and goes on with "2". After "1," an empty word remains, which fails as
    // a number.
    const std::size_t comma = std::min(text.find(','), text.size());
    float number = 0;
    if (const auto word = text.substr(0, comma); !ParseNumber(word, number))
      Fail(ExpectedText(name, maxCount == 1 ? "a number" : "numbers separated by commas", word));
    numbers.push_back(number);
    more = comma < text.size();
    if (more) text.remove_prefix(comma + 1);
  }
  if (numbers.size() < minCount || numbers.size() > maxCount)
    Fail(std::string(name) + ": expected " + std::to_string(minCount) +
         (maxCount > minCount ? " to " + std::to_string(maxCount) : std::string()) +
         (maxCount > 1 ? " numbers" : " number") + ", got " + std::to_string(numbers.size()));
  return true;
}

void Fields::RejectUnknown() const {
  for (std::size_t i = 0; i < wasRead.size(); ++i) {
    const auto& pair = line.pairs[i];
    // A pair with an empty key is named by its value, so that the error still shows some text from
    // the line.
    if (!wasRead[i]) Fail("unknown keyword \"" + std::string(pair.key.empty() ? pair.value : pair.key) + '"');
  }
}

}  // namespace Pack
