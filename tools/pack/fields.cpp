#include "pack/fields.h"

#include <charconv>

namespace Pack {

namespace {
template <class Number>
bool Read(std::string_view text, Number& number) {
  const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), number);
  return fault == std::errc() && end == text.data() + text.size();
}

std::string Expected(std::string_view name, const std::string& what, std::string_view text) {
  return std::string(name) + ": expected " + what + ", got \"" + std::string(text) + '"';
}
}  // namespace

Fields::Fields(const Engine::Tree& tree, const Engine::Tree::Line& line)
    : tree(tree), line(line), taken(line.pairs.size()) {}

bool Fields::Take(std::string_view name, std::string_view& text) {
  bool found = false;
  for (std::size_t i = 0; i < taken.size(); ++i) {
    if (line.pairs[i].key != name) continue;
    if (found) Fail("duplicate keyword \"" + std::string(name) + '"');
    text = line.pairs[i].value;
    found = taken[i] = true;
  }
  return found;
}

bool Fields::Take(std::string_view name, int& number) {
  std::string_view text;
  if (!Take(name, text)) return false;
  if (!Read(text, number)) Fail(Expected(name, "a whole number", text));
  return true;
}

bool Fields::Take(std::string_view name, bool& yes) {
  std::string_view text;
  if (!Take(name, text)) return false;
  if (text != "yes" && text != "no") Fail(Expected(name, "yes or no", text));
  yes = text == "yes";
  return true;
}

bool Fields::Take(std::string_view name, float& number) {
  std::vector<float> one;
  if (!Take(name, one, 1, 1)) return false;
  number = one[0];
  return true;
}

bool Fields::Take(std::string_view name, std::vector<float>& numbers, std::size_t least, std::size_t most) {
  std::string_view text;
  if (!Take(name, text)) return false;
  numbers.clear();
  for (bool more = true; more;) {
    const std::size_t comma = std::min(text.find(','), text.size());
    float number = 0;
    if (const auto word = text.substr(0, comma); !Read(word, number))
      Fail(Expected(name, most == 1 ? "a number" : "numbers separated by commas", word));
    numbers.push_back(number);
    more = comma < text.size();
    if (more) text.remove_prefix(comma + 1);
  }
  if (numbers.size() < least || numbers.size() > most)
    Fail(std::string(name) + ": expected " + std::to_string(least) +
         (most > least ? " to " + std::to_string(most) : std::string()) +
         (most > 1 ? " numbers" : " number") + ", got " + std::to_string(numbers.size()));
  return true;
}

void Fields::Done() const {
  for (std::size_t i = 0; i < taken.size(); ++i) {
    const auto& pair = line.pairs[i];
    if (!taken[i]) Fail("unknown keyword \"" + std::string(pair.key.empty() ? pair.value : pair.key) + '"');
  }
}

}  // namespace Pack
