/*
 * Generates the code for the basic field types in this one place, and holds the parts of reading
 * that need no template: the error messages, colours and curves. Text is parsed into a local value
 * first and assigned to the target only once it has proved right. Failures in content go through
 * the ReadContext, which adds file and line.
 */
#include "engine/describe/values.h"

#include "engine/describe/json.h"

namespace Engine {

template const ValueType& TypeOf<bool>();
template const ValueType& TypeOf<int>();
template const ValueType& TypeOf<float>();
template const ValueType& TypeOf<std::string>();
template const ValueType& TypeOf<Vec2>();
template const ValueType& TypeOf<Vec3>();
template const ValueType& TypeOf<Colour>();
template const ValueType& TypeOf<Curve>();

// With g++ 12, the instantiations above leave out functions that only their lambdas call. These add them.
template void ReadJson(bool&, const Json&);
template void WriteJson(const bool&, Json&);
template void ReadJson(int&, const Json&);
template void WriteJson(const int&, Json&);
template void ReadJson(float&, const Json&);
template void WriteJson(const float&, Json&);
template void ReadJson(std::string&, const Json&);
template void WriteJson(const std::string&, Json&);
template void ReadJson(Colour&, const Json&);
template void WriteJson(const Colour&, Json&);
template void ReadJson(Vec2&, const Json&);
template void WriteJson(const Vec2&, Json&);
template void ReadJson(Vec3&, const Json&);
template void WriteJson(const Vec3&, Json&);
template void ReadJson(Curve&, const Json&);
template void WriteJson(const Curve&, Json&);

// The pointer has lost its type, so `remove` must know how to destroy the value.
std::shared_ptr<void> Detail::MakeShared(void* value, void (*remove)(void*)) { return {value, remove}; }

void Detail::FailExpecting(std::string_view what, std::string_view text, const ReadContext& c) {
  c.Fail("expected " + std::string(what) + ", got \"" + std::string(text) + '"');
}

// WriteJson and ReadJson compile for such a type as well. Only an attempt to use them at run time
// ends here.
void Detail::ThrowNotStorable(std::string_view type) {
  throw std::logic_error(std::string(type) + " can't be stored as JSON");
}

std::optional<Colour> ColourFromHex(std::string_view text) {
  const bool hasAlpha = text.size() == 9;
  if (!text.starts_with('#') || (text.size() != 7 && !hasAlpha)) return {};
  std::uint32_t bits = 0;
  const char* const end = text.data() + text.size();
  // Parsing stops at the first sign that isn't a hex digit, so "#12g456" ends early and is
  // refused. Eight digits just fill the 32 bits, so the number can't overflow.
  if (std::from_chars(text.data() + 1, end, bits, 16).ptr != end) return {};
  // With alpha, the lowest byte is split off: "#ff880080" gives the colour ff8800 and the alpha
  // 128 / 255, about 0.5.
  return hasAlpha ? Colour::Hex(bits >> 8, float(bits & 0xff) / 255) : Colour::Hex(bits);
}

void ReadColour(Colour& to, std::string_view text, const ReadContext& c) {
  const std::optional<Colour> colour = ColourFromHex(text);
  if (!colour) c.Fail("expected a colour such as #RRGGBB or #RRGGBBAA, got \"" + std::string(text) + '"');
  to = *colour;
}

/// Reads time:value or time:value:tangentIn:tangentOut, such as "0.2:1".
static Curve::Key ReadCurveKey(std::string_view text, const ReadContext& c) {
  Curve::Key key;
  float* const numbers[] = {&key.time, &key.value, &key.tangentIn, &key.tangentOut};
  const auto numberCount = static_cast<std::size_t>(std::ranges::count(text, ':')) + 1;
  std::string_view rest = text;
  // Reads at most four numbers, since there is no place for more. A wrong count is reported only
  // after the loop, so a bad number in the text is met first. For "0.2:1", the first pass takes
  // "0.2" and leaves "1", and the second leaves nothing.
  for (std::size_t i = 0; i < std::min(numberCount, std::size(numbers)); ++i) {
    const auto end = std::min(rest.find(':'), rest.size());
    ReadValue(*numbers[i], rest.substr(0, end), c);
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  if (numberCount != 2 && numberCount != 4)
    c.Fail("expected time:value or time:value:in:out, got \"" + std::string(text) + '"');
  return key;
}

/// Reads the keys of a curve, such as "0:0 0.2:1".
void ReadCurve(Curve& to, std::string_view text, const ReadContext& c) {
  std::vector<Curve::Key> keys;
  ForEachWord(text, [&](std::string_view word) {
    const Curve::Key key = ReadCurveKey(word, c);
    // Times must strictly increase: "0:0 0:1" is refused because both keys have the time 0.
    if (!keys.empty() && key.time <= keys.back().time) c.Fail("keys must be in order of time");
    keys.push_back(key);
  });
  // Reached only if no key has thrown, so a failure leaves the old curve in place. An empty text
  // gives a curve made from no keys.
  to = Curve(std::move(keys));
}

}  // namespace Engine
