#include "engine/render/graphics.h"

#include <GLES3/gl3.h>
#include <SDL2/SDL.h>

#include "engine/base/state.h"
#include "engine/render/bitmap.h"
#include "engine/render/screen.h"

namespace Engine {

void Graphics::SetContextAttributes() {
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
  SDL_GL_SetAttribute(SDL_GL_RED_SIZE, 8);
  SDL_GL_SetAttribute(SDL_GL_GREEN_SIZE, 8);
  SDL_GL_SetAttribute(SDL_GL_BLUE_SIZE, 8);
  SDL_GL_SetAttribute(SDL_GL_ALPHA_SIZE, 0);  // makes the window opaque on all desktops
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 24);
  SDL_GL_SetAttribute(SDL_GL_STENCIL_SIZE, 8);
}

/// Whether the current context draws with the processor, as there is no graphics card.
static bool IsSoftwareRenderer() {
  const auto* renderer = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
  const std::string_view name = renderer ? renderer : "";
  return name.starts_with("llvmpipe") || name.starts_with("softpipe") ||
         name.find("SwiftShader") != name.npos;
}

Graphics::Graphics(Quality quality) {
  static std::uint32_t lastContext = 0;
  context = ++lastContext;  // tells GpuObject that the objects of earlier contexts are gone
  // Stage then draws the window faster, with only one sample per pixel. Programs that draw offscreen can take
  // their time, and keep the full quality.
  drawsWindowInSoftware = quality == Quality::AsInWindow && IsSoftwareRenderer();
}
Graphics::~Graphics() { context = 0, drawsWindowInSoftware = false; }

Graphics::Stats& Graphics::FrameStats() { return State::Get<Stats>(); }

void Graphics::Wait() { glFinish(); }

Bitmap Graphics::ReadScreen() {
  Bitmap picture(Screen::Width(), Screen::Height());
  glBindFramebuffer(GL_FRAMEBUFFER, 0);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  glReadPixels(0, 0, picture.width, picture.height, GL_RGBA, GL_UNSIGNED_BYTE, picture.pixels.data());
  for (Rgba& pixel : picture.pixels) pixel.a = 255;
  return picture;
}

struct OffscreenGraphics::Window {
  SDL_Window* window = nullptr;
  SDL_GLContext context = nullptr;

  /// Called once per process, as drivers start slowly and leak memory when they are unloaded.
  static bool LoadDriver() {
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
    if (SDL_InitSubSystem(SDL_INIT_VIDEO)) return false;
    Graphics::SetContextAttributes();
    return SDL_GL_LoadLibrary(nullptr) == 0;
  }

  Window(int width, int height) {
    static const bool loaded = LoadDriver();
    if (!loaded) CloseAndThrow();
    window = SDL_CreateWindow("", 0, 0, width, height, SDL_WINDOW_OPENGL);
    if (window) context = SDL_GL_CreateContext(window);
    if (!context) CloseAndThrow();
  }
  ~Window() { Close(); }
  void Close() {
    if (context) SDL_GL_DeleteContext(context);
    if (window) SDL_DestroyWindow(window);
  }
  [[noreturn]] void CloseAndThrow() {
    const std::string why = SDL_GetError();  // read first, as closing may change it
    Close();
    throw std::runtime_error("can't start OpenGL ES 3.0 without a display: " + why);
  }
};

OffscreenGraphics::OffscreenGraphics(int width, int height, Graphics::Quality quality)
    : window(std::make_unique<Window>(width, height)), graphics(std::make_unique<Graphics>(quality)) {
  Screen::SetSize(width, height);
}
OffscreenGraphics::~OffscreenGraphics() = default;

}  // namespace Engine
