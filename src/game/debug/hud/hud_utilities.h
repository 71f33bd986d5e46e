#pragma once
#include <algorithm>
#include <cstdio>

#include "engine/base/log.h"
#include "game/core/scene_behaviour.h"

namespace Quillmoor::Extension {

namespace ColorQM {
/// Returns a text such as "#FFFF00". Leaves out the opacity.
inline std::string ToHex(Engine::Colour colour) {
  const auto byte = [](float channel) { return unsigned(std::lround(std::clamp(channel, 0.f, 1.f) * 255)); };
  char text[8];
  // `& 255` shows the compiler that each number has two digits.
  std::snprintf(text, sizeof text, "#%02X%02X%02X", byte(colour.r) & 255, byte(colour.g) & 255,
                byte(colour.b) & 255);
  return text;
}
}  // namespace ColorQM

namespace ListExtQM {
/// The first element is dropped, and the last place is left empty.
template <class T>
void ShiftLeft(std::vector<T>& list) {
  if (!list.empty()) *std::shift_left(list.begin(), list.end(), 1) = T{};
}
/// The last element is dropped, and the first place is left empty.
template <class T>
void ShiftRight(std::vector<T>& list) {
  std::shift_right(list.begin(), list.end(), 1);
  if (!list.empty()) list.front() = T{};
}
}  // namespace ListExtQM

/// Writes a line of each kind to the log, to try the console.
class MainMock : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<MainMock>& d) { d.Base<Vexo::SceneBehaviour>(); }
  void Started() override {
    Engine::Log::Info("LOG TEST");
    Engine::Log::Warning("WARNING TEST");
    Engine::Log::Error("ERROR TEST");
  }
};

}  // namespace Quillmoor::Extension
