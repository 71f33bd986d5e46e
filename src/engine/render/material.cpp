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

Material::Material(const Shader* shader) : shader(shader) { Require(shader, "a material without a shader"); }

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
  // The property that carries it stands right behind its picture.
  const auto* property = Property(id);
  if (property && property->kind == Shader::Property::Picture)
    values.Set(property[1].id, Vec4(tiling, offset));
}

}  // namespace Engine
