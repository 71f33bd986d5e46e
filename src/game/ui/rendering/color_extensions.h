// Converts colours from and to text and HSV.
#pragma once
#include <string>

#include "engine/base/math.h"
#include "engine/describe/event.h"

namespace ColorExtensions {

/// Returns text such as "#FF7F00", without the opacity.
std::string ToWebString(Engine::Colour colour);
/// Reads "#FF7F00". Throws std::invalid_argument for malformed text, as HexToColor does.
Engine::Colour FromWebString(std::string_view text);
/// Reads "FF7F00", "#FF7F00" or "0xFF7F00", or with opacity "FF7F00C0".
Engine::Colour HexToColor(std::string_view text);

/// Hue from 0 to 360 (red is 360), saturation, brightness.
Engine::Vec3 ToHSV(Engine::Colour colour);
Engine::Colour FromHSV(float hue, float saturation, float value);
/// Returns the pure, bright colour of a hue. `degrees` may be any angle.
Engine::Colour ColorFromHue(float degrees);

}  // namespace ColorExtensions

namespace SerializableEvents {
using ColorEvent = Engine::Event<Engine::Colour>;
}

namespace Vexo::Colors {

/// Colours that are easy to tell apart, the most different ones first. There are 896; asking for more throws
/// std::out_of_range.
class ColourGenerator {
 public:
  Engine::Colour NextColour();

 private:
  unsigned index = 0;
};

}  // namespace Vexo::Colors
