#include "pack/fields.h"

#include <charconv>

namespace Pack {

namespace {
template <class Number>
bool Read(std::string_view text, Number& number) {
  const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), number);
  return fault == std::errc() && end == text.data() + text.size();
}
}  // namespace

Fields::Fields(const Engine::Tree& tree, const Engine::Tree::Line& line)
    : tree(tree), line(line), taken(line.pairs.size()) {}

bool Fields::Take(std::string_view name, std::string_view& text) {
  bool found = false;
  for (std::size_t i = 0; i < taken.size(); ++i) {
    if (line.pairs[i].key != name) continue;
    if (found) Fail(std::string(name) + " stands here twice");
    text = line.pairs[i].value;
    found = taken[i] = true;
  }
  return found;
}

bool Fields::Take(std::string_view name, int& number) {
  std::string_view text;
  if (!Take(name, text)) return false;
  if (!Read(text, number)) Fail(std::string(name) + " must be a whole number");
  return true;
}

bool Fields::Take(std::string_view name, bool& yes) {
  std::string_view text;
  if (!Take(name, text)) return false;
  if (text != "yes" && text != "no") Fail(std::string(name) + " must be yes or no");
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
    if (!Read(text.substr(0, comma), number)) Fail(std::string(name) + " must be numbers parted by commas");
    numbers.push_back(number);
    more = comma < text.size();
    if (more) text.remove_prefix(comma + 1);
  }
  if (numbers.size() < least || numbers.size() > most)
    Fail(std::string(name) + " needs " + std::to_string(least) +
         (most > least ? " to " + std::to_string(most) : std::string()) + " numbers");
  return true;
}

void Fields::Done() const {
  for (std::size_t i = 0; i < taken.size(); ++i) {
    const auto& pair = line.pairs[i];
    if (!taken[i])
      Fail("nothing here is called \"" + std::string(pair.key.empty() ? pair.value : pair.key) + '"');
  }
}

}  // namespace Pack
