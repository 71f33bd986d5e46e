#include "game/ui/rendering/color_extensions.h"

#include <charconv>
#include <cmath>
#include <cstdio>
#include <stdexcept>

using Engine::Colour;

namespace ColorExtensions {

namespace {
/// Reads the two hex digits at `at` as a value from 0 to 1. A single digit may be padded with a space, as in
/// " F".
float ReadChannel(std::string_view text, std::size_t at) {
  std::string_view digits = at + 2 <= text.size() ? text.substr(at, 2) : "";
  while (digits.starts_with(' ')) digits.remove_prefix(1);
  while (digits.ends_with(' ')) digits.remove_suffix(1);
  unsigned value = 0;
  const char* end = digits.data() + digits.size();
  if (digits.empty() || std::from_chars(digits.data(), end, value, 16).ptr != end)
    throw std::invalid_argument("expected a hexadecimal colour, got \"" + std::string(text) + '"');
  return static_cast<float>(value) / 255;
}
void RemoveAll(std::string& text, std::string_view part) {
  for (auto at = text.find(part); at != text.npos; at = text.find(part, at)) text.erase(at, part.size());
}
}  // namespace

std::string ToWebString(Colour colour) {
  auto byte = [](float channel) { return static_cast<unsigned>(static_cast<int>(channel * 255)) & 255; };
  char text[8];
  std::snprintf(text, sizeof text, "#%02X%02X%02X", byte(colour.r), byte(colour.g), byte(colour.b));
  return text;
}

Colour FromWebString(std::string_view text) {
  return {ReadChannel(text, 1), ReadChannel(text, 3), ReadChannel(text, 5), 1};
}

Colour HexToColor(std::string_view text) {
  std::string digits(text);
  RemoveAll(digits, "0x");
  RemoveAll(digits, "#");
  return {ReadChannel(digits, 0), ReadChannel(digits, 2), ReadChannel(digits, 4),
          digits.size() == 8 ? ReadChannel(digits, 6) : 1};
}

Engine::Vec3 ToHSV(Colour colour) {
  constexpr float nearlyZero = 1 / 512.f;  // half a step of an 8-bit channel
  const float value = std::max({colour.r, colour.g, colour.b});
  if (value <= nearlyZero) return {0, 0, 0};
  float r = colour.r / value, g = colour.g / value, b = colour.b / value;
  const float saturation = 1 - std::min({r, g, b});
  if (saturation <= nearlyZero) return {0, 0, value};
  // Stretches the channels so that the smallest one becomes 0.
  for (float* channel : {&r, &g, &b}) *channel = 1 - (1 - *channel) / saturation;
  // One channel is 0 now, so the hue is near the mix of the others: cyan (180), magenta (300) or yellow (60).
  const float hue = r < nearlyZero   ? 180 + (b - g) * 60
                    : g < nearlyZero ? 300 + (r - b) * 60
                                     : 60 + (g - r) * 60;
  return {hue, saturation, value};
}

Colour ColorFromHue(float degrees) {
  const float hue = degrees - std::floor(degrees / 360) * 360;  // from 0 to 360
  // Each channel is 1 if the hue is at most 60 degrees away from `middle`. It falls to 0 at 120 degrees.
  auto channel = [hue](float middle) {
    const float difference = std::abs(hue - middle);
    const float angleBetween = std::min(difference, 360 - difference);
    return std::clamp(2 - angleBetween / 60, 0.f, 1.f);
  };
  return {channel(0), channel(120), channel(240), 1};
}

Colour FromHSV(float hue, float saturation, float value) {
  const Colour tinted = Lerp(Colour(), ColorFromHue(hue), std::clamp(saturation, 0.f, 1.f));
  return Lerp(Colour{0, 0, 0, 1}, tinted, std::clamp(value, 0.f, 1.f));
}

}  // namespace ColorExtensions

namespace Vexo::Colors {

/// Returns 255 for round 0, then 128, then 64 and 192, then 32, 96, 160 and 224, and so on. Each group has
/// twice as many values as the one before, and they lie halfway between all earlier values.
static unsigned BrightnessOfRound(unsigned round) {
  if (round == 0) return 255;
  unsigned lowestInGroup = 128, groupSize = 1, indexInGroup = round - 1;
  while (indexInGroup >= groupSize) {  // moves on to the next group
    indexInGroup -= groupSize;
    groupSize *= 2;
    lowestInGroup /= 2;
  }
  return lowestInGroup + indexInGroup * 2 * lowestInGroup;
}

// Goes through seven mixes of red, green and blue at full brightness, then again at other brightnesses.
Colour ColourGenerator::NextColour() {
  struct Mix {
    bool red, green, blue;
  };
  static constexpr Mix mixes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 1, 0},
                                  {1, 0, 1}, {0, 1, 1}, {1, 1, 1}};
  constexpr unsigned mixCount = std::size(mixes), rounds = 128;
  const unsigned round = index / mixCount;
  if (round >= rounds) throw std::out_of_range("There are no more colours left");
  const Mix mix = mixes[index % mixCount];
  ++index;
  const float brightness = static_cast<float>(BrightnessOfRound(round)) / 255;
  return {mix.red ? brightness : 0, mix.green ? brightness : 0, mix.blue ? brightness : 0, 1};
}

}  // namespace Vexo::Colors
