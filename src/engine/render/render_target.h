// A picture that cameras draw into instead of the screen.
#pragma once
#include "engine/render/texture.h"

namespace Engine {

class RenderTarget : public Tracked {
 public:
  /// If `depthBits` is 0, there is no stencil buffer, and canvases can't have holes. If `samples` is above 1,
  /// the picture can't be shown or read until it is copied to a target of the same size.
  RenderTarget(int width, int height, int depthBits = 24, int samples = 1);
  ~RenderTarget() override;

  int Width() const { return picture->Width(); }
  int Height() const { return picture->Height(); }
  /// The picture as a texture, to show it elsewhere.
  const Asset<Texture>& AsTexture() const { return picture; }
  /// Returns the pixels of a rectangle, all opaque. Pixels outside the picture are black. Without graphics,
  /// all pixels are black.
  Bitmap Read(int left, int bottom, int width, int height) const;

  /// Directs all drawing into `target`, or to the screen if `target` is null.
  static void Bind(const RenderTarget* target);

  /// Fills the bound target with a colour, and resets its depth and stencil.
  static void Clear(Colour colour);
  /// Copies the picture of `other`, and scales it to the size of this target. Null means the window.
  void CopyFrom(const RenderTarget* other);
  /// Copies this picture to a position in `other`. Null means the window.
  void CopyInto(const RenderTarget* other, int left, int bottom) const;

  /// Deleter of a borrowed target: keeps it for the next borrower.
  struct GiveBack {
    void operator()(RenderTarget* target) const;
  };
  using Borrowed = std::unique_ptr<RenderTarget, GiveBack>;
  /// Returns a target that nobody uses at present, or else a new one. It may still contain an old picture.
  static Borrowed Borrow(int width, int height, int depthBits = 24, int samples = 1);
  /// Frees targets that nobody has borrowed for a while. Call it once a frame.
  static void FreeIdle();

 private:
  void EnsureFramebuffer() const;
  Asset<Texture> picture;
  bool hasDepth;
  int samples;
  mutable GpuObject framebuffer, depthBuffer, multisampledColours;
};

}  // namespace Engine
