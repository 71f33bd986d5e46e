/*
 * Wraps an OpenGL framebuffer whose colours go into a texture or, with several samples per pixel,
 * into a renderbuffer. The constructor makes only the texture object; the first Bind, copy or Read
 * creates the rest through EnsureFramebuffer. Borrowed targets return through GiveBack to a shared
 * list of spares, where Borrow looks first and which FreeIdle and screen changes empty. Copies and
 * Read leave other framebuffers bound, so call Bind again before drawing.
 */
#include "engine/render/render_target.h"

#include <GLES3/gl3.h>

#include "engine/base/state.h"
#include "engine/render/screen.h"

namespace Engine {

RenderTarget::RenderTarget(int width, int height, int depthBits, int samples)
    : picture(new Texture(width, height)), hasDepth(depthBits > 0), samples(samples) {}

RenderTarget::~RenderTarget() {
  const GLuint framebufferName = framebuffer.Name(), depthName = depthBuffer.Name();
  const GLuint coloursName = multisampledColours.Name();
  if (framebufferName) glDeleteFramebuffers(1, &framebufferName);
  if (depthName) glDeleteRenderbuffers(1, &depthName);
  if (coloursName) glDeleteRenderbuffers(1, &coloursName);
}

/// Creates the target's OpenGL objects, unless they exist already.
void RenderTarget::EnsureFramebuffer() const {
  // An existing framebuffer isn't bound here, while a new one stays bound, so callers must create
  // all they need first and bind afterwards.
  if (framebuffer) return;
  GLuint framebufferName;
  glGenFramebuffers(1, &framebufferName);
  framebuffer.Set(framebufferName);
  glBindFramebuffer(GL_FRAMEBUFFER, framebufferName);
  GLint maxSamples = 0;
  glGetIntegerv(GL_MAX_SAMPLES, &maxSamples);
  const auto attachRenderbuffer = [&](GpuObject& renderbuffer, GLenum format, GLenum attachment) {
    GLuint name;
    glGenRenderbuffers(1, &name);
    renderbuffer.Set(name);
    glBindRenderbuffer(GL_RENDERBUFFER, name);
    // All attachments need the same number of samples, or the framebuffer is incomplete. Depth
    // beside a texture therefore gets 0, and otherwise both buffers get the same limited number: 8
    // becomes 4 if the GPU allows 4.
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples > 1 ? std::min(samples, maxSamples) : 0, format,
                                     Width(), Height());
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, name);
  };
  // A texture can't have several samples per pixel.
  if (samples > 1)
    attachRenderbuffer(multisampledColours, GL_RGBA8, GL_COLOR_ATTACHMENT0);
  else
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, picture->UploadedName(), 0);
  // Any `depthBits` above 0 gives the same buffer: 24 bits of depth and 8 of stencil.
  if (hasDepth) attachRenderbuffer(depthBuffer, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL_ATTACHMENT);
  if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE)
    Log::Error("the GPU can't draw into a texture of " + std::to_string(Width()) + " x " +
               std::to_string(Height()));
  // New storage may hold anything, so it starts out transparent.
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT);
}

void RenderTarget::Bind(const RenderTarget* target) {
  if (target) target->EnsureFramebuffer();
  glBindFramebuffer(GL_FRAMEBUFFER, target ? target->framebuffer.Name() : 0);
  glViewport(0, 0, target ? target->Width() : Screen::Width(), target ? target->Height() : Screen::Height());
}

void RenderTarget::Clear(Colour c) {
  // The colour is stored multiplied by its opacity: red 1 and green 0.5 at opacity 0.5 become 0.5
  // and 0.25.
  glClearColor(c.r * c.a, c.g * c.a, c.b * c.a, c.a);
  // glClear obeys the depth mask. If the last draw call had switched depth writing off, the old
  // depth would survive.
  glDepthMask(GL_TRUE);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
}

void RenderTarget::CopyFrom(const RenderTarget* other) {
  if (!Graphics::Drawing()) return;
  EnsureFramebuffer();
  if (other) other->EnsureFramebuffer();
  glBindFramebuffer(GL_READ_FRAMEBUFFER, other ? other->framebuffer.Name() : 0);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, framebuffer.Name());
  const int otherWidth = other ? other->Width() : Screen::Width();
  const int otherHeight = other ? other->Height() : Screen::Height();
  // OpenGL can't scale a picture with several samples per pixel, and refuses GL_LINEAR for it.
  const bool hasSeveralSamples = other && other->samples > 1;
  const GLenum filter = hasSeveralSamples ? GL_NEAREST : GL_LINEAR;
  glBlitFramebuffer(0, 0, otherWidth, otherHeight, 0, 0, Width(), Height(), GL_COLOR_BUFFER_BIT, filter);
}

void RenderTarget::CopyInto(const RenderTarget* other, int left, int bottom) const {
  if (!Graphics::Drawing()) return;
  EnsureFramebuffer();
  if (other) other->EnsureFramebuffer();
  glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer.Name());
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, other ? other->framebuffer.Name() : 0);
  // Both rectangles have the same size, so nothing is scaled and GL_NEAREST copies the pixels
  // exactly.
  glBlitFramebuffer(0, 0, Width(), Height(), left, bottom, left + Width(), bottom + Height(),
                    GL_COLOR_BUFFER_BIT, GL_NEAREST);
}

Bitmap RenderTarget::Read(int left, int bottom, int width, int height) const {
  Bitmap pixels(width, height, {0, 0, 0, 255});
  // Cuts the rectangle to the picture, as pixels outside keep the black from above. With left -2,
  // width 5 and a picture 10 wide, columns 0 to 2 are read and land in columns 2 to 4 of `pixels`.
  const int fromX = std::max(left, 0), toX = std::min(left + width, Width());
  const int fromY = std::max(bottom, 0), toY = std::min(bottom + height, Height());
  if (!Graphics::Drawing() || fromX >= toX || fromY >= toY) return pixels;
  EnsureFramebuffer();
  glBindFramebuffer(GL_FRAMEBUFFER, framebuffer.Name());
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  // If a part of the rectangle is outside the picture, the rows of `pixels` are longer than those that are
  // read.
  glPixelStorei(GL_PACK_ROW_LENGTH, width);
  glReadPixels(fromX, fromY, toX - fromX, toY - fromY, GL_RGBA, GL_UNSIGNED_BYTE,
               &pixels.At(fromX - left, fromY - bottom));
  // This setting is global in OpenGL, so later reads would get wrong row lengths if it stayed.
  glPixelStorei(GL_PACK_ROW_LENGTH, 0);
  // The picture may be partly transparent, but callers are promised opaque pixels.
  for (Rgba& pixel : pixels.pixels) pixel.a = 255;
  return pixels;
}

namespace {
struct Spare {
  std::unique_ptr<RenderTarget> target;
  int idleFrames = 0;
};
constexpr int maxIdleFrames = 120;  // until an unused target is freed

/// Frees all spare targets when the window is resized. Otherwise, targets of old sizes would pile up while
/// the player drags the window's edge: 70 MB per frame with four samples per pixel.
struct SpareTargets : Tracked {
  // Only spares are freed. A lent target of the old size comes back later and goes once it has
  // been idle too long. Screen::SetSafeArea sends the same signal, so it frees them too.
  SpareTargets() { Screen::OnResized().Add(Listen<&SpareTargets::FreeAll>(this)); }
  void FreeAll() { all.clear(); }
  std::vector<Spare> all;
};
/// The targets that were borrowed earlier and can be borrowed again.
std::vector<Spare>& Spares() { return State::Get<SpareTargets>().all; }
}  // namespace

void RenderTarget::GiveBack::operator()(RenderTarget* target) const {
  // Takes ownership again instead of deleting, so the OpenGL objects survive. The count of idle
  // frames starts at 0 each time.
  Spares().push_back({std::unique_ptr<RenderTarget>(target)});
}

RenderTarget::Borrowed RenderTarget::Borrow(int width, int height, int depthBits, int samples) {
  auto& spares = Spares();
  for (auto& spare : spares) {
    // All four properties must match exactly, as a target can't change them after construction.
    if (spare.target->Width() != width || spare.target->Height() != height ||
        spare.target->hasDepth != (depthBits > 0) || spare.target->samples != samples)
      continue;
    // Ownership moves to the borrower before the entry is removed; otherwise pop_back would delete
    // the target.
    Borrowed borrowed(spare.target.release());
    // Removes the empty entry from the list.
    std::swap(spare, spares.back());
    spares.pop_back();
    return borrowed;
  }
  return Borrowed(new RenderTarget(width, height, depthBits, samples));
}

void RenderTarget::FreeIdle() {
  for (Spare& spare : Spares()) ++spare.idleFrames;
  // A target returned just now survives 120 calls and is deleted in the 121st, unless it is
  // borrowed in between.
  std::erase_if(Spares(), [](const Spare& spare) { return spare.idleFrames > maxIdleFrames; });
}

}  // namespace Engine
