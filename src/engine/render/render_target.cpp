#include "engine/render/render_target.h"

#include <GLES3/gl3.h>

#include "engine/base/state.h"
#include "engine/render/screen.h"

namespace Engine {

RenderTarget::RenderTarget(int width, int height, int depthBits)
    : picture(new Texture(width, height)), deep(depthBits > 0) {}

RenderTarget::~RenderTarget() {
  const GLuint frameName = frame.Name(), depthName = depth.Name();
  if (frameName) glDeleteFramebuffers(1, &frameName);
  if (depthName) glDeleteRenderbuffers(1, &depthName);
}

void RenderTarget::MakeReady() const {
  if (frame) return;
  GLuint name;
  glGenFramebuffers(1, &name);
  frame.Set(name);
  const GLuint colours = picture->Name();
  glBindFramebuffer(GL_FRAMEBUFFER, name);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, colours, 0);
  if (deep) {
    glGenRenderbuffers(1, &name);
    depth.Set(name);
    glBindRenderbuffer(GL_RENDERBUFFER, name);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH24_STENCIL8, Width(), Height());
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, name);
  }
  if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
    Log::Error("the graphics card refuses a picture of " + std::to_string(Width()) + " x " +
               std::to_string(Height()));
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT);
}

void RenderTarget::Bind(const RenderTarget* target) {
  if (target) target->MakeReady();
  glBindFramebuffer(GL_FRAMEBUFFER, target ? target->frame.Name() : 0);
  glViewport(0, 0, target ? target->Width() : Screen::Width(), target ? target->Height() : Screen::Height());
}

void RenderTarget::Clear(Colour c) {
  glClearColor(c.r * c.a, c.g * c.a, c.b * c.a, c.a);
  glDepthMask(GL_TRUE);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
}

void RenderTarget::CopyFrom(const RenderTarget* other) {
  if (!Graphics::Drawing()) return;
  MakeReady();
  if (other) other->MakeReady();
  glBindFramebuffer(GL_READ_FRAMEBUFFER, other ? other->frame.Name() : 0);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, frame.Name());
  glBlitFramebuffer(0, 0, other ? other->Width() : Screen::Width(),
                    other ? other->Height() : Screen::Height(), 0, 0, Width(), Height(), GL_COLOR_BUFFER_BIT,
                    GL_LINEAR);
}

Bitmap RenderTarget::Read(int left, int bottom, int width, int height) const {
  Bitmap read(width, height, {0, 0, 0, 255});
  const int fromX = std::max(left, 0), toX = std::min(left + width, Width());
  const int fromY = std::max(bottom, 0), toY = std::min(bottom + height, Height());
  if (!Graphics::Drawing() || fromX >= toX || fromY >= toY) return read;
  MakeReady();
  glBindFramebuffer(GL_FRAMEBUFFER, frame.Name());
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  glPixelStorei(GL_PACK_ROW_LENGTH, width);
  glReadPixels(fromX, fromY, toX - fromX, toY - fromY, GL_RGBA, GL_UNSIGNED_BYTE,
               &read.At(fromX - left, fromY - bottom));
  glPixelStorei(GL_PACK_ROW_LENGTH, 0);
  for (Rgba& pixel : read.pixels) pixel.a = 255;
  return read;
}

namespace {
struct Spare {
  std::unique_ptr<RenderTarget> target;
  int idleFrames = 0;
};
std::vector<Spare>& Spares() { return State::Part<std::vector<Spare>>(); }
constexpr int patience = 120;  // frames
}  // namespace

void RenderTarget::GiveBack::operator()(RenderTarget* target) const {
  Spares().push_back({std::unique_ptr<RenderTarget>(target)});
}

RenderTarget::Lent RenderTarget::Lend(int width, int height, int depthBits) {
  auto& spares = Spares();
  for (auto& spare : spares) {
    if (spare.target->Width() != width || spare.target->Height() != height ||
        spare.target->deep != (depthBits > 0))
      continue;
    Lent lent(spare.target.release());
    std::swap(spare, spares.back());
    spares.pop_back();
    return lent;
  }
  return Lent(new RenderTarget(width, height, depthBits));
}

void RenderTarget::Tidy() {
  std::erase_if(Spares(), [](Spare& spare) { return ++spare.idleFrames > patience; });
}

}  // namespace Engine
