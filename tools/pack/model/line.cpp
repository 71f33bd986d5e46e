#include "pack/model/line.h"

#include <charconv>
#include <cmath>

#include "engine/describe/tree.h"

namespace Pack::Model {

namespace {

Line Owned(const Engine::Tree::Line& from, const std::string& file) {
  Line line{std::string(from.head), {}, {}, file, from.number};
  for (const auto& [key, value] : from.pairs) line.pairs.push_back({std::string(key), std::string(value)});
  for (const auto& child : from.children) line.lines.push_back(Owned(child, file));
  return line;
}

template <class Point>
std::vector<Point> PointsOf(const Line& line, std::string_view key, std::size_t least) {
  const auto parts = std::size_t(Point::length());
  const std::vector<float> numbers = line.Numbers(key);
  std::size_t count = 0;
  Engine::ForEachWord(line.Text(key), [&](std::string_view) { ++count; });
  if (count < least || numbers.size() != count * parts)
    line.Fail(std::string(key) + ": expected at least " + std::to_string(least) + " points with " +
              std::to_string(parts) + " numbers each");
  std::vector<Point> points(count);
  for (std::size_t i = 0; i < numbers.size(); ++i) points[i / parts][int(i % parts)] = numbers[i];
  return points;
}

}  // namespace

bool Line::Has(std::string_view key) const {
  return std::ranges::any_of(pairs, [&](const Pair& p) { return (p.key.empty() ? p.value : p.key) == key; });
}

std::string Line::Text(std::string_view key, std::string_view otherwise) const {
  for (const Pair& pair : pairs)
    if (!pair.key.empty() && pair.key == key) return pair.value;
  return std::string(otherwise);
}

std::string Line::Word() const {
  for (const Pair& pair : pairs)
    if (pair.key.empty()) return pair.value;
  return {};
}

std::vector<float> Line::Numbers(std::string_view key) const {
  const std::string text = Text(key);
  std::vector<float> numbers;
  for (const char *at = text.data(), *end = at + text.size(); at < end;) {
    if (*at == ' ' || *at == ',') {
      ++at;
      continue;
    }
    const auto [next, fault] = std::from_chars(at, end, numbers.emplace_back());
    if (fault != std::errc() || !std::isfinite(numbers.back()) ||
        (next < end && *next != ' ' && *next != ','))
      Fail(std::string(key) + ": expected numbers, got \"" + text + '"');
    at = next;
  }
  return numbers;
}

float Line::Number(std::string_view key, float otherwise) const {
  const std::vector<float> numbers = Numbers(key);
  if (numbers.size() > 1)
    Fail(std::string(key) + ": expected 1 number, got " + std::to_string(numbers.size()));
  return numbers.empty() ? otherwise : numbers[0];
}

Vec3 Line::Vector(std::string_view key, Vec3 otherwise) const {
  const std::vector<float> numbers = Numbers(key);
  if (numbers.size() > 3)
    Fail(std::string(key) + ": expected at most 3 numbers, got " + std::to_string(numbers.size()));
  if (numbers.empty()) return otherwise;
  return {numbers[0], numbers[1 % numbers.size()], numbers[2 % numbers.size()]};
}

std::vector<Vec2> Line::Points2(std::string_view key, std::size_t least) const {
  return PointsOf<Vec2>(*this, key, least);
}
std::vector<Vec3> Line::Points3(std::string_view key, std::size_t least) const {
  return PointsOf<Vec3>(*this, key, least);
}

Vec3 Line::Colour(std::string_view text) const {
  unsigned value = 0;
  if (text.size() != 7 || text[0] != '#' ||
      std::from_chars(text.data() + 1, text.data() + 7, value, 16).ptr != text.data() + 7)
    Fail("expected a colour such as #ff8800, got \"" + std::string(text) + '"');
  return Vec3(value >> 16 & 255, value >> 8 & 255, value & 255) / 255.f;
}

const Line* Line::Find(std::string_view wanted) const {
  const auto found = std::ranges::find(lines, wanted, &Line::head);
  return found == lines.end() ? nullptr : &*found;
}

void Line::Allow(std::initializer_list<std::string_view> lists) const {
  for (const Pair& pair : pairs) {
    const std::string& name = pair.key.empty() ? pair.value : pair.key;
    bool known = false;
    for (const std::string_view list : lists)
      Engine::ForEachWord(list, [&](std::string_view word) { known = known || word == name; });
    if (!known) Fail("unknown keyword \"" + name + "\" for " + head);
  }
}

std::string Line::Written() const {
  std::string text = head;
  for (const Pair& pair : pairs) text += '\t' + pair.key + '=' + pair.value;
  text += "\n{";
  for (const Line& line : lines) text += line.Written();
  return text + '}';
}

void Line::Fail(std::string_view what) const {
  throw Engine::ContentError(Place() + ": " + std::string(what));
}

Line ReadLines(const Source& source) {
  const Engine::Tree tree(source.file, source.bytes);
  Line all{{}, {}, {}, source.file, 1};
  for (const auto& line : tree.Lines()) all.lines.push_back(Owned(line, source.file));
  return all;
}

}  // namespace Pack::Model
