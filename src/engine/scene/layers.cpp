/*
 * Keeps layer names and collision masks in one table of the engine state. Content refers to layers
 * by name, and Number() looks them up during reading, so names must be set before. An unknown name
 * fails there, but Mask() skips it.
 */
#include "engine/scene/layers.h"

#include <array>
#include <string>

#include "engine/base/state.h"

namespace Engine {

namespace {
struct LayerTable {
  std::array<std::string, Layers::count> names;
  std::array<std::uint32_t, Layers::count> collisionMasks;
  LayerTable() {
    collisionMasks.fill(~0u);
    names[0] = "Default";
    names[5] = "UI";
  }
};
LayerTable& AllLayers() { return State::Get<LayerTable>(); }
}  // namespace

void Layer::Read(std::string_view name, const ReadContext& c) {
  const int found = Layers::Number(name);
  if (found < 0) c.Fail("unknown layer \"" + std::string(name) + '"');
  number = found;
}

void LayerMask::Read(std::string_view names, const ReadContext& c) {
  // Drops the default of all layers, so an empty list selects none; "Default UI" gives 1 | 32 =
  // 33.
  bits = 0;
  ForEachWord(names, [&](std::string_view name) {
    Layer layer;
    layer.Read(name, c);
    bits |= 1u << layer.number;
  });
}

int Layers::Number(std::string_view name) {
  auto& names = AllLayers().names;
  // Unnamed layers hold empty strings, so an empty name would otherwise match one.
  for (int i = 0; i < count; ++i)
    if (!name.empty() && names[i] == name) return i;
  return -1;
}
// The view points into the table, so SetName() for the same layer may invalidate it.
std::string_view Layers::Name(int number) { return AllLayers().names[number]; }
void Layers::SetName(int number, std::string_view name) { AllLayers().names[number] = name; }

std::uint32_t Layers::Mask(std::initializer_list<std::string_view> names) {
  std::uint32_t mask = 0;
  for (auto name : names)
    if (const int n = Number(name); n >= 0) mask |= 1u << n;
  return mask;
}

void Layers::SetCollide(int a, int b, bool collide) {
  auto& masks = AllLayers().collisionMasks;
  // Changes both masks to keep them symmetric: for 0 and 5, bit 5 of mask 0 and bit 0 of mask 5.
  for (auto [x, y] : {std::pair{a, b}, std::pair{b, a}})
    masks[x] = collide ? masks[x] | 1u << y : masks[x] & ~(1u << y);
}
std::uint32_t Layers::CollisionMask(int layer) { return AllLayers().collisionMasks[layer]; }

}  // namespace Engine
