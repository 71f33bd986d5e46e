// A flat picture for the world or the screen.
#pragma once
#include "engine/assets/packed_sprites.h"
#include "engine/render/texture.h"

namespace Engine {

/// A picture as a shader sees it: a whole texture, or a part of one that contains several pictures.
struct TexturePart {
  Asset<Texture> texture;
  Box part{0, 0, 1, 1};     // the picture's rectangle, in fractions of the texture
  Box trimmed{0, 0, 1, 1};  // the same without the picture's empty edges, which were trimmed off
};

/// Lengths are in pixels of a screen 1080 wide, positions from the lower left.
class Sprite : public Resource {
 public:
  /// Finds the sprite in the bundle's table, and loads the page (texture) that contains its picture.
  static std::unique_ptr<Resource> FromBundle(Bundle& bundle, std::string_view path);
  /// Makes a sprite from a rectangle of a texture, in the texture's pixels.
  Sprite(Asset<Texture> texture, Box rectangle, Vec2 pivot = {0.5f, 0.5f}, float pixelsPerUnit = 100);
  /// Makes a sprite from a whole texture.
  explicit Sprite(Asset<Texture> texture, Vec2 pivot = {0.5f, 0.5f}, float pixelsPerUnit = 100);

  const Texture& Page() const { return *page; }
  Vec2 Size() const { return size; }
  /// The point of the sprite that a SpriteRenderer draws at its object's position. 0,0 is the lower left
  /// corner, and 1,1 the upper right one.
  Vec2 Pivot() const { return pivot; }
  float PixelsPerUnit() const { return pixelsPerUnit; }
  const Borders& SliceBorders() const { return borders; }

  /// TrimmedArea() is the sprite without its empty edges, and Uv() is the same area in texture coordinates.
  const Box& TrimmedArea() const { return trimmedArea; }
  const Box& Uv() const { return uv; }
  /// Converts a rectangle of the sprite to texture coordinates.
  Box UvOf(const Box& rectangle) const;
  TexturePart AsTexturePart() const;

 private:
  Sprite() = default;
  Asset<Texture> page;
  Vec2 size{0}, pivot{0.5f, 0.5f};
  float pixelsPerUnit = 100;
  Box trimmedArea, uv;
  Borders borders;
};

}  // namespace Engine
