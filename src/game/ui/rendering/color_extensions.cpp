#include "game/ui/rendering/color_extensions.h"

#include <bit>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <stdexcept>

using Engine::Colour;

namespace ColorExtensions {

namespace {
/// Reads two hex digits as a value from 0 to 1.
float Channel(std::string_view text, std::size_t at) {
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
  return {Channel(text, 1), Channel(text, 3), Channel(text, 5), 1};
}

Colour HexToColor(std::string_view text) {
  std::string digits(text);
  RemoveAll(digits, "0x");
  RemoveAll(digits, "#");
  return {Channel(digits, 0), Channel(digits, 2), Channel(digits, 4),
          digits.size() == 8 ? Channel(digits, 6) : 1};
}

Engine::Vec3 ToHSV(Colour colour) {
  constexpr float none = 1 / 512.f;
  const float value = std::max({colour.r, colour.g, colour.b});
  if (value <= none) return {0, 0, 0};
  float r = colour.r / value, g = colour.g / value, b = colour.b / value;
  const float saturation = 1 - std::min({r, g, b});
  if (saturation <= none) return {0, 0, value};
  // Stretches the channels so that the smallest one becomes 0.
  for (float* channel : {&r, &g, &b}) *channel = 1 - (1 - *channel) / saturation;
  const float hue = r < none ? 180 + (b - g) * 60 : g < none ? 300 + (r - b) * 60 : 60 + (g - r) * 60;
  return {hue, saturation, value};
}

Colour ColorFromHue(float degrees) {
  const float turned = degrees - std::floor(degrees / 360) * 360;
  // Each channel is 1 if the hue is at most 60 degrees away from `middle`. It falls to 0 at 120 degrees.
  auto channel = [turned](float middle) {
    const float away = std::abs(turned - middle);
    return std::clamp(2 - std::min(away, 360 - away) / 60, 0.f, 1.f);
  };
  return {channel(0), channel(120), channel(240), 1};
}

Colour FromHSV(float hue, float saturation, float value) {
  const Colour tinted = Lerp(Colour(), ColorFromHue(hue), std::clamp(saturation, 0.f, 1.f));
  return Lerp(Colour{0, 0, 0, 1}, tinted, std::clamp(value, 0.f, 1.f));
}

}  // namespace ColorExtensions

namespace Vexo::Colors {

// Goes through seven mixes of red, green and blue at brightness 255, then again at 128, 64, 192, 32, 96, 160,
// 224 …
Colour ColourGenerator::NextColour() {
  static constexpr bool mixes[][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 1, 0},
                                      {1, 0, 1}, {0, 1, 1}, {1, 1, 1}};
  constexpr unsigned rounds = 128;
  const unsigned round = index / 7;
  if (round >= rounds) throw std::out_of_range("There are no more colours left");
  unsigned brightness = 255;
  if (round > 0) {
    const int level = std::bit_width(round);
    brightness = (2 * (round - std::bit_floor(round)) + 1) << (8 - level);
  }
  const auto& mix = mixes[index++ % 7];
  const float light = static_cast<float>(brightness) / 255;
  return {mix[0] ? light : 0, mix[1] ? light : 0, mix[2] ? light : 0, 1};
}

}  // namespace Vexo::Colors
