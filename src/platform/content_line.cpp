/*
 * Turns the parsed lines of a content file into checked values, and reports a mistake by throwing
 * with the number of its line. AllOf and Children wrap lines of an Engine::Tree without copying
 * them, so the tree must outlive every ContentLine. The getters treat a missing key as a default,
 * so a misspelled key goes unnoticed unless the caller also runs AllowOnlyKeys.
 */
#include "platform/content_line.h"

#include <algorithm>
#include <charconv>

namespace Platform {

std::optional<int> WholeNumber(std::string_view text) {
  int number = 0;
  // from_chars accepts neither blanks nor a plus sign, and reports overflow as an error. It stops
  // at the first character that doesn't fit, so the end is compared too: "12a" gives nothing,
  // while "-5" gives -5.
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

std::vector<ContentLine> ContentLine::AllOf(const Engine::Tree& tree) {
  std::vector<ContentLine> all;
  for (const auto& line : tree.Lines()) all.emplace_back(tree, line);
  return all;
}

std::string ContentLine::Name() const {
  if (line->pairs.empty() || !line->pairs[0].key.empty())
    Fail("expected a name after \"" + std::string(Head()) + '"');
  return std::string(line->pairs[0].value);
}

std::vector<ContentLine> ContentLine::Children() const {
  std::vector<ContentLine> all;
  for (const auto& child : line->children) all.emplace_back(*tree, child);
  return all;
}

void ContentLine::AllowOnlyKeys(std::initializer_list<std::string_view> keys) const {
  // Fails on the child, so that the message names the child's line and not this one.
  if (!line->children.empty()) Children()[0].Fail("wrong indent");
  for (const auto& pair : line->pairs) {
    // Comparing addresses lets a word without a key pass in first place alone; a second one fails.
    // A missing name is noticed by Name, not here.
    const bool isName = pair.key.empty() && &pair == &line->pairs[0];
    if (isName) continue;
    if (pair.key.empty()) Fail("unexpected \"" + std::string(pair.value) + '"');
    if (std::find(keys.begin(), keys.end(), pair.key) == keys.end())
      Fail("unknown key \"" + std::string(pair.key) + '"');
    if (std::ranges::count(line->pairs, pair.key, &Engine::Tree::Pair::key) > 1)
      Fail("duplicate key \"" + std::string(pair.key) + '"');
  }
}

std::optional<std::string_view> ContentLine::Find(std::string_view key) const {
  // Takes the first match; AllowOnlyKeys is what rejects duplicates.
  for (const auto& pair : line->pairs)
    if (pair.key == key) return pair.value;
  return {};
}

bool ContentLine::Flag(std::string_view key) const {
  const std::string_view value = Find(key).value_or("no");
  if (value != "yes" && value != "no")
    Fail("expected yes or no for " + std::string(key) + ", got \"" + std::string(value) + '"');
  return value == "yes";
}

std::vector<std::string> ContentLine::Words(std::string_view key) const {
  std::vector<std::string> words;
  Engine::ForEachWord(Find(key).value_or(""), [&](std::string_view word) { words.emplace_back(word); });
  return words;
}

int ContentLine::Number(std::string_view key, int otherwise) const {
  const auto text = Find(key);
  // `otherwise` isn't checked, so a caller can pass -1 to recognize a missing key. A key with an
  // empty value fails instead.
  if (!text) return otherwise;
  const auto number = WholeNumber(*text);
  if (!number || *number < 0)
    Fail("expected a whole number of at least 0 for " + std::string(key) + ", got \"" + std::string(*text) +
         '"');
  return *number;
}

}  // namespace Platform
