// Pictures on a canvas.
#pragma once
#include "engine/ui/graphic.h"

namespace Engine {

/// Without a picture it is an even panel. Without a size it is as large as its picture.
class Image : public Graphic {
 public:
  /// Sliced: the edges of the picture keep their size, if it has any. Filled: only a part of it shows.
  /// Covering: as small as it can be without leaving anything of the rectangle free; stands out at two sides.
  enum class Type { Sliced, Simple, Filled, Covering };
  static void Describe(Description<Image>& d);

  const Asset<Engine::Sprite>& Sprite() const { return sprite; }
  void SetSprite(Asset<Engine::Sprite> value);
  bool HasSprite() const { return bool(sprite); }
  /// Shown in place of the other one until it is taken away again.
  void SetOverride(Asset<Engine::Sprite> value);

  Type GetType() const { return type; }
  void SetType(Type value) { type = value, Change(); }
  bool KeepsAspect() const { return keepAspect; }
  void SetKeepsAspect(bool value) { keepAspect = value, Change(); }
  /// 0 to 1, for the type Filled.
  float Fill() const { return fill; }
  void SetFill(float value);

 protected:
  void Build(const Box& area) override;
  float Wanted(int axis) override;

 private:
  const Engine::Sprite* Shown() const { return other ? other.Get() : sprite.Get(); }
  void BuildSlices(const Engine::Sprite& sprite, const Box& area);

  Asset<Engine::Sprite> sprite, other;
  Type type = Type::Sliced;
  bool keepAspect = false;
  float fill = 1;
  Way fillTo = Way::Right;
};
Enum<Image::Type::Sliced, Image::Type::Covering> Names(Image::Type);

/// Any texture: what a camera has drawn, a photograph.
class RawImage : public Graphic {
 public:
  static void Describe(Description<RawImage>& d);
  const Asset<Engine::Texture>& Texture() const { return texture; }
  void SetTexture(Asset<Engine::Texture> value) { texture = std::move(value), Change(); }

 protected:
  void Build(const Box& area) override;
  float Wanted(int axis) override;

 private:
  Asset<Engine::Texture> texture;
};

}  // namespace Engine
