// A picture that cameras draw into instead of the screen.
#pragma once
#include "engine/render/texture.h"

namespace Engine {

class RenderTarget : public Tracked {
 public:
  /// Any depth buffer comes with the stencil that holes in canvases need; 0 bits: none.
  /// One with several samples a pixel has no picture to show or read until it is copied to one of its size.
  RenderTarget(int width, int height, int depthBits = 24, int samples = 1);
  ~RenderTarget() override;

  int Width() const { return picture->Width(); }
  int Height() const { return picture->Height(); }
  /// To show it elsewhere.
  const Asset<Texture>& Picture() const { return picture; }
  /// What was drawn, without opacity. Beside the picture, and without drawing, all is black.
  Bitmap Read(int left, int bottom, int width, int height) const;

  /// From here on the card draws into this; into the screen when there is none.
  static void Bind(const RenderTarget* target);

  /// What is bound gets one colour, and its depth and stencil are as new.
  static void Clear(Colour colour);
  /// All of another one's picture, or the window's when there is none, in the size of this.
  void CopyFrom(const RenderTarget* other);
  /// Puts this one's picture over that part of another one, or of the window when there is none.
  void PutInto(const RenderTarget* other, int left, int bottom) const;

  /// Deleter of a borrowed target: keeps it for the next borrower.
  struct GiveBack {
    void operator()(RenderTarget* target) const;
  };
  using Lent = std::unique_ptr<RenderTarget, GiveBack>;
  static Lent Lend(int width, int height, int depthBits = 24, int samples = 1);
  /// Frees those that were not lent for a while; once a frame.
  static void Tidy();

 private:
  void MakeReady() const;
  Asset<Texture> picture;
  bool deep;
  int samples;
  mutable OnCard frame, depth, sampled;
};

}  // namespace Engine
