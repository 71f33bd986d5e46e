#include "engine/render/screen.h"

#include "engine/base/state.h"

namespace Engine {

namespace {
struct Size {
  int width = 1080, height = 1920;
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
  size.onResized();
}

}  // namespace Engine
