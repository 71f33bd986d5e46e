#include "engine/render/material.h"

#include "engine/base/stack.h"

namespace Engine {

void Properties::Set(int id, Vec4 value) {
  for (auto& [known, old] : values)
    if (known == id) return void(old = value);
  values.emplace_back(id, value);
}

const Vec4* Properties::Find(int id) const {
  for (auto& [known, value] : values)
    if (known == id) return &value;
  return nullptr;
}

ENGINE_REGISTER(Material);

Asset<Material> Material::Clone() const {
  auto copy = MakeAsset<Material>(shader);
  copy->SetName(Name());
  copy->ownShader = ownShader;
  copy->solid = solid;
  copy->sides = sides;
  copy->values = values;
  copy->pictures = pictures;
  return copy;
}

const Shader::Property* Material::Property(int id) const {
  for (auto& p : shader->Properties())
    if (p.id == id) return &p;
  return nullptr;
}

Vec4 Material::Vector(int id) const {
  if (const Vec4* own = values.Find(id)) return *own;
  const auto* property = Property(id);
  return property ? property->value : Vec4(0);
}

Colour Material::GetColour(int id) const {
  const Vec4 v = Vector(id);
  return {v.x, v.y, v.z, v.w};
}

const TexturePart* Material::Picture(int id) const {
  for (auto& [known, picture] : pictures)
    if (known == id) return &picture;
  return nullptr;
}

void Material::SetPicture(int id, TexturePart picture) {
  const auto* property = Property(id);
  if (!property || property->kind != Shader::Property::Picture) return;
  for (auto& [known, old] : pictures)
    if (known == id) return void(old = picture);
  pictures.emplace_back(id, picture);
}

void Material::SetTiling(int id, Vec2 tiling, Vec2 offset) {
  // In the shader's list of properties, each picture is followed by its tiling.
  const auto* property = Property(id);
  if (property && property->kind == Shader::Property::Picture)
    values.Set(property[1].id, Vec4(tiling, offset));
}

void Material::ReadLine(const Tree::Line& line, const ReadContext& context) {
  // The shader is read first, as it defines the other keys.
  for (auto& [key, value] : line.pairs)
    if (key == "shader") ownShader.Read(value, context);
  shader = ownShader ? ownShader.Get() : Shader::Find("sprite");
  for (auto& pair : line.pairs) ReadPair(pair, context);
  for (auto& more : line.children) {
    const ReadContext at{context.tree, more.number, context.paths};
    if (!more.head.empty()) at.Fail("unknown keyword \"" + std::string(more.head) + '"');
    for (auto& pair : more.pairs) ReadPair(pair, at);
  }
}

void Material::ReadPair(const Tree::Pair& pair, const ReadContext& c) {
  const auto& [key, value] = pair;
  if (key == "shader") return;
  if (key == "solid") return ReadValue(solid, value, c);
  if (key == "sides") return ReadValue(sides, value, c);
  const auto* property = Property(Id(key));
  if (!property) c.Fail("the shader has no uniform \"" + std::string(key) + '"');
  if (property->kind == Shader::Property::Picture) {
    Asset<Sprite> sprite;
    sprite.Read(value, c);
    return SetPicture(property->id, sprite ? sprite->Part() : TexturePart{});
  }
  Vec4 v{0};
  if (value.starts_with('#')) {
    Colour colour;
    ReadColour(colour, value, c);
    v = {colour.r, colour.g, colour.b, colour.a};
  } else {
    switch (property->parts) {
      case 1: ReadValue(v.x, value, c); break;
      case 2: ReadParts(value, c, v.x, v.y); break;
      case 3: ReadParts(value, c, v.x, v.y, v.z); break;
      default: ReadValue(v, value, c);
    }
  }
  values.Set(property->id, v);
}

}  // namespace Engine
