#include "engine/render/screen.h"

#include <SDL.h>

#include <optional>

#include "engine/base/state.h"

namespace Engine {

namespace {
struct Size {
  int width = 1080, height = 1920;
  std::optional<Box> safe;
  Signal<> onResized;
};
Size& Current() { return State::Part<Size>(); }
}  // namespace

int Screen::Width() { return Current().width; }
int Screen::Height() { return Current().height; }
Signal<>& Screen::OnResized() { return Current().onResized; }

void Screen::SetSize(int width, int height) {
  Size& size = Current();
  if (width < 1 || height < 1 || (width == size.width && height == size.height)) return;
  size.width = width;
  size.height = height;
  size.safe.reset();
  size.onResized();
}

float Screen::Density() {
  constexpr float phone = 400;  // dots per inch: 1080 pixels on a screen 7 cm wide
  float density = 0;
  return SDL_GetDisplayDPI(0, &density, nullptr, nullptr) == 0 && density > 0 ? density : phone;
}

Box Screen::SafeArea() {
  return Current().safe.value_or(Box{0, 0, static_cast<float>(Width()), static_cast<float>(Height())});
}
void Screen::SetSafeArea(const Box& pixels) {
  Current().safe = pixels;
  Current().onResized();
}

void Screen::Turn(Orientation orientation) {
  static constexpr const char* names[] = {"Portrait", "PortraitUpsideDown", "LandscapeLeft",
                                          "LandscapeRight"};
  SDL_SetHint(SDL_HINT_ORIENTATIONS, names[static_cast<int>(orientation)]);
}

}  // namespace Engine
