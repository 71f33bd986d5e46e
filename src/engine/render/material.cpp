/*
 * Keeps the values of a surface in short lists that are searched by property id, and falls back to
 * the shader's own values for numbers that were not set. Content fills a material through
 * ReadLine, which must settle the shader before ReadPair can look up the other keys. Code uses the
 * setters, which ignore properties that the shader lacks.
 */
#include "engine/render/material.h"

#include "engine/base/stack.h"

namespace Engine {

// Replaces the value of an id that is already in the list, so each id occurs once and Find can
// stop at the first match.
void Properties::Set(int id, Vec4 value) {
  for (auto& [setId, setValue] : values)
    if (setId == id) {
      setValue = value;
      return;
    }
  values.emplace_back(id, value);
}

// The pointer leads into the vector, so a later Set with a new id can make it invalid.
const Vec4* Properties::Find(int id) const {
  for (auto& [setId, value] : values)
    if (setId == id) return &value;
  return nullptr;
}

ENGINE_REGISTER(Material);

Asset<Material> Material::Clone() const {
  auto copy = MakeAsset<Material>(shader);
  copy->SetName(Name());
  // The copy holds the loaded shader too, so that its plain `shader` pointer stays valid without
  // the original.
  copy->loadedShader = loadedShader;
  copy->solid = solid;
  copy->sides = sides;
  copy->values = values;
  copy->pictures = pictures;
  return copy;
}

// Needs a shader. A material made with the default constructor has none until ReadLine has run.
const Shader::Property* Material::FindProperty(int id) const {
  for (auto& property : shader->Properties())
    if (property.id == id) return &property;
  return nullptr;
}

Vec4 Material::Vector(int id) const {
  if (const Vec4* value = values.Find(id)) return *value;
  const auto* property = FindProperty(id);
  return property ? property->value : Vec4(0);
}

Colour Material::GetColour(int id) const {
  const Vec4 v = Vector(id);
  return {v.x, v.y, v.z, v.w};
}

const TexturePart* Material::FindPicture(int id) const {
  for (auto& [setId, picture] : pictures)
    if (setId == id) return &picture;
  return nullptr;
}

void Material::SetPicture(int id, TexturePart picture) {
  const auto* property = FindProperty(id);
  if (!property || property->kind != Shader::Property::Picture) return;
  for (auto& [setId, setPicture] : pictures)
    if (setId == id) {
      setPicture = picture;
      return;
    }
  pictures.emplace_back(id, picture);
}

void Material::SetTiling(int id, Vec2 tiling, Vec2 offset) {
  // In the shader's list of properties, each picture is followed by its tiling.
  const auto* property = FindProperty(id);
  // The tiling is the entry right after the picture. Tiling (2, 1) with offset (0.5, 0) is stored
  // as (2, 1, 0.5, 0).
  if (property && property->kind == Shader::Property::Picture)
    values.Set(property[1].id, Vec4(tiling, offset));
}

void Material::ReadLine(const Tree::Line& line, const ReadContext& context) {
  // The shader is read first, as it defines the other keys. ReadPair skips the key "shader".
  for (auto& [key, value] : line.pairs)
    if (key == "shader") loadedShader.Read(value, context);
  shader = loadedShader ? loadedShader.Get() : Shader::Find("sprite");
  for (auto& pair : line.pairs) ReadPair(pair, context);
  // More values can follow on lines of their own, which have no keyword.
  for (auto& child : line.children) {
    const ReadContext childContext{context.tree, child.number, context.paths};
    if (!child.head.empty()) childContext.Fail("unknown keyword \"" + std::string(child.head) + '"');
    for (auto& pair : child.pairs) ReadPair(pair, childContext);
  }
}

/// Reads a value of the material, such as solid=yes, or of one of its shader's uniforms, such as
/// _Color=#ffffff.
void Material::ReadPair(const Tree::Pair& pair, const ReadContext& context) {
  const auto& [key, value] = pair;
  if (key == "shader") return;  // read before all other pairs
  if (key == "solid") return ReadValue(solid, value, context);
  if (key == "sides") return ReadValue(sides, value, context);
  const auto* property = FindProperty(Id(key));
  if (!property) context.Fail("the shader has no uniform \"" + std::string(key) + '"');
  if (property->kind == Shader::Property::Picture) {
    Asset<Sprite> sprite;
    sprite.Read(value, context);
    // Without a sprite an empty picture is stored, so FindPicture then returns a pointer to it and
    // not null.
    return SetPicture(property->id, sprite ? sprite->AsTexturePart() : TexturePart{});
  }
  // Parts that the content doesn't give stay 0: _FadeLine=1 becomes (1, 0, 0, 0) if the uniform
  // has one number.
  Vec4 numbers{0};
  if (value.starts_with('#')) {
    Colour colour;
    ReadColour(colour, value, context);
    numbers = {colour.r, colour.g, colour.b, colour.a};
  } else {
    switch (property->numberCount) {
      case 1: ReadValue(numbers.x, value, context); break;
      case 2: ReadParts(value, context, numbers.x, numbers.y); break;
      case 3: ReadParts(value, context, numbers.x, numbers.y, numbers.z); break;
      default: ReadValue(numbers, value, context);
    }
  }
  values.Set(property->id, numbers);
}

}  // namespace Engine
