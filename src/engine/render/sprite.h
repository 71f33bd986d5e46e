// A flat picture for the world or the screen.
#pragma once
#include "engine/assets/packed_sprites.h"
#include "engine/render/texture.h"

namespace Engine {

/// A picture as a shader sees it: a texture, or one part of a page.
struct TexturePart {
  Asset<Texture> texture;
  Box part{0, 0, 1, 1};   // the whole picture, as parts of the texture
  Box drawn{0, 0, 1, 1};  // what of it is there; the rest was empty and trimmed off
};

/// Lengths are pixels of a screen 1080 wide, from the lower left.
class Sprite : public Resource {
 public:
  static std::unique_ptr<Resource> FromBundle(Bundle& bundle, std::string_view path);
  /// A rectangle of a texture, in its pixels.
  Sprite(Asset<Texture> texture, Box rectangle, Vec2 pivot = {0.5f, 0.5f}, float pixelsPerUnit = 100);
  /// All of it.
  explicit Sprite(Asset<Texture> texture, Vec2 pivot = {0.5f, 0.5f}, float pixelsPerUnit = 100);

  const Texture& Page() const { return *page; }
  Vec2 Size() const { return size; }
  /// From 0,0 at the lower left to 1,1: the point that lies where its object is.
  Vec2 Pivot() const { return pivot; }
  float PixelsPerUnit() const { return pixelsPerUnit; }
  const Borders& Edges() const { return borders; }

  /// The part that is not empty, and where it lies on the page.
  const Box& Drawn() const { return drawn; }
  const Box& Uv() const { return uv; }
  /// Where a rectangle of the picture lies on the page.
  Box UvOf(const Box& rectangle) const;
  TexturePart Part() const;

 private:
  Sprite() = default;
  Asset<Texture> page;
  Vec2 size{0}, pivot{0.5f, 0.5f};
  float pixelsPerUnit = 100;
  Box drawn, uv;
  Borders borders;
};

}  // namespace Engine
