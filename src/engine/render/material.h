// How a surface looks: a shader and the values of its properties.
#pragma once
#include <vector>

#include "engine/render/shader.h"
#include "engine/render/sprite.h"

namespace Engine {

/// Values for a shader's properties. Shader::Id returns the id of a property.
class Properties {
 public:
  void Set(int id, float value) { Set(id, Vec4(value, 0, 0, 0)); }
  void Set(int id, int value) { Set(id, static_cast<float>(value)); }
  void Set(int id, Colour c) { Set(id, Vec4(c.r, c.g, c.b, c.a)); }
  void Set(int id, Vec4 value);
  /// Returns null if the value was not set.
  const Vec4* Find(int id) const;
  bool Empty() const { return values.empty(); }

 private:
  std::vector<std::pair<int, Vec4>> values;
};

/// In content: +Material shader=line _MainTex=level/dots _Color=#ffffff _FadeLine=1
class Material : public Resource {
 public:
  enum class Sides { Both, Front, Back };
  static void Describe(Description<Material>& d) { d.Base<Resource>(); }
  Material() = default;  // for materials in content, which name their shader
  explicit Material(const Shader* shader) : shader(shader) {}
  Asset<Material> Clone() const;

  /// Returns the id of a property name, even of a new one. A name keeps its id until the game ends.
  static int Id(std::string_view name) { return Shader::Id(name); }

  const Shader& GetShader() const { return *shader; }
  bool Has(int id) const { return FindProperty(id) != nullptr; }

  /// If the shader has no such property, these return 0, and Set does nothing.
  float Number(int id) const { return Vector(id).x; }
  Colour GetColour(int id) const;
  Vec4 Vector(int id) const;
  template <class T>
  void Set(int id, T value) {
    if (Has(id)) values.Set(id, value);
  }

  /// Returns null if the picture was not set.
  const TexturePart* FindPicture(int id) const;
  /// Does nothing if the shader has no such picture.
  void SetPicture(int id, TexturePart picture);
  /// The picture is repeated `tiling` times, and starts at `offset`.
  void SetTiling(int id, Vec2 tiling, Vec2 offset);

  /// Solid materials hide what is behind them and write depth. All others are drawn afterwards, in one sorted
  /// order.
  bool Solid() const { return solid; }
  void SetSolid(bool value) { solid = value; }
  Sides VisibleSides() const { return sides; }
  void SetVisibleSides(Sides value) { sides = value; }

 protected:
  void ReadLine(const Tree::Line& line, const ReadContext& context) override;

 private:
  const Shader::Property* FindProperty(int id) const;
  void ReadPair(const Tree::Pair& pair, const ReadContext& context);

  const Shader* shader = nullptr;
  Asset<Shader> loadedShader;  // null, or the same as `shader`, to keep it loaded
  bool solid = false;
  Sides sides = Sides::Both;
  Properties values;
  std::vector<std::pair<int, TexturePart>> pictures;
};
Enum<Material::Sides::Both, Material::Sides::Back> Names(Material::Sides);

}  // namespace Engine
