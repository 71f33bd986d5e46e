/*
 * Turns parsed text into trees of TextLine and reads typed values out of them. ReadLines() runs
 * the engine's parser over a whole file and copies the result. Values stay strings until a getter
 * is called. Numbers() does the parsing for Number(), Vector() and the lists of points, which then
 * check how many numbers came back. Bad input ends in Fail(), which throws, so code after a check
 * can rely on the value.
 */
#include "pack/model/line.h"

#include <charconv>
#include <cmath>

#include "engine/describe/tree.h"

namespace Pack::Model {

namespace {

// Copies the line with everything below it. Each copy gets the file name too, so that Fail() can
// name the place at any depth.
TextLine CopyLine(const Engine::Tree::Line& source, const std::string& file) {
  TextLine line{std::string(source.head), {}, {}, file, source.number};
  for (const auto& [key, value] : source.pairs) line.pairs.push_back({std::string(key), std::string(value)});
  for (const auto& child : source.children) line.children.push_back(CopyLine(child, file));
  return line;
}

/// Reads a list of points such as "[1,2 3,4]".
template <class Point>
std::vector<Point> ReadPoints(const TextLine& line, std::string_view key, std::size_t least) {
  const auto coordinates = std::size_t(Point::length());
  const std::vector<float> numbers = line.Numbers(key);
  std::size_t count = 0;  // of the points: each is a word, as it has no blanks
  Engine::ForEachWord(line.Text(key), [&](std::string_view) { ++count; });
  // "1,2 3,4" has two words and four numbers. That fits two Vec2, but two Vec3 would need six
  // numbers.
  if (count < least || numbers.size() != count * coordinates)
    line.Fail(std::string(key) + ": expected at least " + std::to_string(least) + " points with " +
              std::to_string(coordinates) + " numbers each");
  std::vector<Point> points(count);
  for (std::size_t i = 0; i < numbers.size(); ++i) points[i / coordinates][int(i % coordinates)] = numbers[i];
  return points;
}

/// Returns the key, or the plain word.
const std::string& KeywordOf(const TextLine::Pair& pair) { return pair.key.empty() ? pair.value : pair.key; }

}  // namespace

// Plain words count here, but Text() skips them. With the plain word `tinted`, Has("tinted") is
// true while Text("tinted") is empty, which ReadTinted() takes as Surface.
bool TextLine::Has(std::string_view key) const {
  return std::ranges::any_of(pairs, [&](const Pair& pair) { return KeywordOf(pair) == key; });
}

std::string TextLine::Text(std::string_view key, std::string_view otherwise) const {
  for (const Pair& pair : pairs)
    if (!pair.key.empty() && pair.key == key) return pair.value;
  return std::string(otherwise);
}

std::string TextLine::FirstWord() const {
  for (const Pair& pair : pairs)
    if (pair.key.empty()) return pair.value;
  return {};
}

std::vector<float> TextLine::Numbers(std::string_view key) const {
  const std::string text = Text(key);
  std::vector<float> numbers;
  for (const char *at = text.data(), *end = at + text.size(); at < end;) {
    if (*at == ' ' || *at == ',') {
      ++at;
      continue;
    }
    const auto [next, error] = std::from_chars(at, end, numbers.emplace_back());
    // from_chars() accepts "inf" and "nan", so isfinite() has to reject them. It also stops at the
    // first character that doesn't fit, so "2m" only fails because of the check on what follows
    // the 2.
    if (error != std::errc() || !std::isfinite(numbers.back()) ||
        (next < end && *next != ' ' && *next != ','))
      Fail(std::string(key) + ": expected numbers, got \"" + text + '"');
    at = next;
  }
  return numbers;
}

float TextLine::Number(std::string_view key, float otherwise) const {
  const std::vector<float> numbers = Numbers(key);
  if (numbers.size() > 1)
    Fail(std::string(key) + ": expected 1 number, got " + std::to_string(numbers.size()));
  return numbers.empty() ? otherwise : numbers[0];
}

Vec3 TextLine::Vector(std::string_view key, Vec3 otherwise) const {
  const std::vector<float> numbers = Numbers(key);
  if (numbers.size() > 3)
    Fail(std::string(key) + ": expected at most 3 numbers, got " + std::to_string(numbers.size()));
  // Must come before the remainders below, which would otherwise divide by zero.
  if (numbers.empty()) return otherwise;
  // Of fewer than three numbers, use the first ones again.
  return {numbers[0], numbers[1 % numbers.size()], numbers[2 % numbers.size()]};
}

std::vector<Vec2> TextLine::Points2(std::string_view key, std::size_t least) const {
  return ReadPoints<Vec2>(*this, key, least);
}
std::vector<Vec3> TextLine::Points3(std::string_view key, std::size_t least) const {
  return ReadPoints<Vec3>(*this, key, least);
}

Vec3 TextLine::Colour(std::string_view text) const {
  unsigned value = 0;
  if (text.size() != 7 || text[0] != '#' ||
      std::from_chars(text.data() + 1, text.data() + 7, value, 16).ptr != text.data() + 7)
    Fail("expected a colour such as #ff8800, got \"" + std::string(text) + '"');
  // Shifts bind tighter than &. For #ff8800 the parts are 255, 136 and 0, which become 1, about
  // 0.53, and 0.
  return Vec3(value >> 16 & 255, value >> 8 & 255, value & 255) / 255.f;
}

// The result points into `children`, so adding or removing child lines can invalidate it.
const TextLine* TextLine::FindChild(std::string_view wanted) const {
  const auto found = std::ranges::find(children, wanted, &TextLine::head);
  return found == children.end() ? nullptr : &*found;
}

void TextLine::AllowOnly(std::initializer_list<std::string_view> lists) const {
  for (const Pair& pair : pairs) {
    // Of `key=value`, only the key is checked.
    const std::string& name = KeywordOf(pair);
    bool known = false;
    for (const std::string_view list : lists)
      Engine::ForEachWord(list, [&](std::string_view word) { known = known || word == name; });
    if (!known) Fail("unknown keyword \"" + name + "\" for " + head);
  }
}

// Kit::JobKey() digests this text, so changing the format changes the keys. The braces show the
// nesting: `a` with the child `b` gives "a\n{b\n{}}", while the same two lines side by side give
// "a\n{}b\n{}".
std::string TextLine::ToText() const {
  std::string text = head;
  for (const Pair& pair : pairs) text += '\t' + pair.key + '=' + pair.value;
  text += "\n{";
  for (const TextLine& child : children) text += child.ToText();
  return text + '}';
}

void TextLine::Fail(std::string_view what) const {
  throw Engine::ContentError(Location() + ": " + std::string(what));
}

TextLine ReadLines(const Source& source) {
  const Engine::Tree tree(source.file, source.bytes);
  TextLine file{{}, {}, {}, source.file, 1};
  for (const auto& line : tree.Lines()) file.children.push_back(CopyLine(line, source.file));
  return file;
}

}  // namespace Pack::Model
