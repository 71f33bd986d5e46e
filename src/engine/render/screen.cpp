/*
 * Keeps the screen's size and safe area in one shared state, and signals listeners when they
 * change. New values are stored before the signal, so listeners can read them at once.
 */
#include "engine/render/screen.h"

#include <SDL.h>

#include <optional>

#include "engine/base/state.h"

namespace Engine {

namespace {
struct ScreenState {
  int width = 1080, height = 1920;
  std::optional<Box> safeArea;
  Signal<> onResized;
};
ScreenState& Current() { return State::Get<ScreenState>(); }
}  // namespace

int Screen::Width() { return Current().width; }
int Screen::Height() { return Current().height; }
Signal<>& Screen::OnResized() { return Current().onResized; }

void Screen::SetSize(int width, int height) {
  ScreenState& screen = Current();
  // Sizes below 1 are ignored, so Aspect never divides by zero, and an unchanged size sends no
  // signal.
  if (width < 1 || height < 1 || (width == screen.width && height == screen.height)) return;
  screen.width = width;
  screen.height = height;
  screen.safeArea.reset();  // the whole screen, until SetSafeArea is called again
  screen.onResized();
}

float Screen::Density() {
  // 7 cm are about 2.76 inches, and 1080 / 2.76 is about 391, rounded up here.
  constexpr float phoneDensity = 400;  // 1080 pixels on a screen 7 cm wide
  float density = 0;
  const bool known = SDL_GetDisplayDPI(/*displayIndex=*/0, &density, nullptr, nullptr) == 0 && density > 0;
  return known ? density : phoneDensity;
}

Box Screen::SafeArea() {
  return Current().safeArea.value_or(Box{0, 0, static_cast<float>(Width()), static_cast<float>(Height())});
}
void Screen::SetSafeArea(const Box& pixels) {
  // Unlike SetSize, this signals even if the value is the same as before.
  Current().safeArea = pixels;
  Current().onResized();
}

void Screen::SetOrientation(Orientation orientation) {
  // The enum's value is the index, so both must keep the same order. SDL expects exactly these
  // names.
  static constexpr const char* names[] = {"Portrait", "PortraitUpsideDown", "LandscapeLeft",
                                          "LandscapeRight"};
  SDL_SetHint(SDL_HINT_ORIENTATIONS, names[static_cast<int>(orientation)]);
}

}  // namespace Engine
