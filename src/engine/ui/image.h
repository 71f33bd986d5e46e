// Pictures on a canvas.
#pragma once
#include "engine/ui/graphic.h"

namespace Engine {

/// Without a sprite, it is a plain panel. Without a size, it is as large as its sprite.
class Image : public Graphic {
 public:
  /// Sliced: the borders of the sprite, if it has any, keep their size. Filled: only the fraction Fill() is
  /// visible. Covering: just large enough to cover the rectangle, and so sticks out at two sides.
  enum class Type { Sliced, Simple, Filled, Covering };
  static void Describe(Description<Image>& d);

  const Asset<Engine::Sprite>& Sprite() const { return sprite; }
  void SetSprite(Asset<Engine::Sprite> value);
  bool HasSprite() const { return bool(sprite); }
  /// Shown instead of the sprite, until this is set to null.
  void SetOverride(Asset<Engine::Sprite> value);

  Type GetType() const { return type; }
  void SetType(Type value) { type = value, MarkOutdated(); }
  bool KeepsAspect() const { return keepAspect; }
  void SetKeepsAspect(bool value) { keepAspect = value, MarkOutdated(); }
  /// 0 to 1, for the type Filled.
  float Fill() const { return fill; }
  void SetFill(float value);

 protected:
  void Build(const Box& area) override;
  float PreferredLength(int axis) override;

 private:
  const Engine::Sprite* ShownSprite() const { return overrideSprite ? overrideSprite.Get() : sprite.Get(); }
  void BuildSlices(const Engine::Sprite& sprite, const Box& area);

  Asset<Engine::Sprite> sprite, overrideSprite;
  Type type = Type::Sliced;
  bool keepAspect = false;
  float fill = 1;
  Way fillTo = Way::Right;
};
Enum<Image::Type::Sliced, Image::Type::Covering> Names(Image::Type);

/// Shows any texture, such as a photograph or the picture of a RenderTarget.
class RawImage : public Graphic {
 public:
  static void Describe(Description<RawImage>& d);
  const Asset<Engine::Texture>& Texture() const { return texture; }
  void SetTexture(Asset<Engine::Texture> value) { texture = std::move(value), MarkOutdated(); }

 protected:
  void Build(const Box& area) override;
  float PreferredLength(int axis) override;

 private:
  Asset<Engine::Texture> texture;
};

}  // namespace Engine
