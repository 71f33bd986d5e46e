#include "engine/render/render_target.h"

#include <GLES3/gl3.h>

#include "engine/base/state.h"
#include "engine/render/screen.h"

namespace Engine {

RenderTarget::RenderTarget(int width, int height, int depthBits, int samples)
    : picture(new Texture(width, height)), deep(depthBits > 0), samples(samples) {}

RenderTarget::~RenderTarget() {
  const GLuint frameName = frame.Name(), depthName = depth.Name(), sampledName = sampled.Name();
  if (frameName) glDeleteFramebuffers(1, &frameName);
  if (depthName) glDeleteRenderbuffers(1, &depthName);
  if (sampledName) glDeleteRenderbuffers(1, &sampledName);
}

void RenderTarget::MakeReady() const {
  if (frame) return;
  GLuint name;
  glGenFramebuffers(1, &name);
  frame.Set(name);
  const GLuint colours = samples > 1 ? 0 : picture->Name();
  glBindFramebuffer(GL_FRAMEBUFFER, name);
  GLint most = 0;
  glGetIntegerv(GL_MAX_SAMPLES, &most);
  const auto attach = [&](GpuObject& buffer, GLenum format, GLenum attachment) {
    glGenRenderbuffers(1, &name);
    buffer.Set(name);
    glBindRenderbuffer(GL_RENDERBUFFER, name);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples > 1 ? std::min(samples, most) : 0, format,
                                     Width(), Height());
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, name);
  };
  if (samples > 1)
    attach(sampled, GL_RGBA8, GL_COLOR_ATTACHMENT0);
  else
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, colours, 0);
  if (deep) attach(depth, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL_ATTACHMENT);
  if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
    Log::Error("the GPU can't draw into a texture of " + std::to_string(Width()) + " x " +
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
                    other && other->samples > 1 ? GL_NEAREST : GL_LINEAR);
}

void RenderTarget::PutInto(const RenderTarget* other, int left, int bottom) const {
  if (!Graphics::Drawing()) return;
  MakeReady();
  if (other) other->MakeReady();
  glBindFramebuffer(GL_READ_FRAMEBUFFER, frame.Name());
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, other ? other->frame.Name() : 0);
  glBlitFramebuffer(0, 0, Width(), Height(), left, bottom, left + Width(), bottom + Height(),
                    GL_COLOR_BUFFER_BIT, GL_NEAREST);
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
constexpr int patience = 120;  // frames until an unused target is freed

/// Frees all spare targets when the window is resized. Otherwise, targets of old sizes would pile up while
/// the player drags the window's edge: 70 MB per frame with four samples per pixel.
struct SpareTargets : Tracked {
  SpareTargets() { Screen::OnResized().Add(Listen<&SpareTargets::Free>(this)); }
  void Free() { all.clear(); }
  std::vector<Spare> all;
};
std::vector<Spare>& Spares() { return State::Part<SpareTargets>().all; }
}  // namespace

void RenderTarget::GiveBack::operator()(RenderTarget* target) const {
  Spares().push_back({std::unique_ptr<RenderTarget>(target)});
}

RenderTarget::Lent RenderTarget::Lend(int width, int height, int depthBits, int samples) {
  auto& spares = Spares();
  for (auto& spare : spares) {
    if (spare.target->Width() != width || spare.target->Height() != height ||
        spare.target->deep != (depthBits > 0) || spare.target->samples != samples)
      continue;
    Lent lent(spare.target.release());
    std::swap(spare, spares.back());
    spares.pop_back();
    return lent;
  }
  return Lent(new RenderTarget(width, height, depthBits, samples));
}

void RenderTarget::Tidy() {
  std::erase_if(Spares(), [](Spare& spare) { return ++spare.idleFrames > patience; });
}

}  // namespace Engine
