/*
 * Holds what renderers share: material slots, values that override the materials, and the start of
 * a draw item. Values are looked up in the overrides first, then in the materials in slot order.
 * MakeItem combines both with the sorting data.
 */
#include "engine/render/renderer.h"

#include "engine/render/draw_list.h"

namespace Engine {

ENGINE_REGISTER(Drawable, Renderer);

const Asset<Material>& Renderer::GetMaterial(int slot) const {
  static const Asset<Material> none;
  return slot < SlotCount() ? materials[static_cast<std::size_t>(slot)] : none;
}

void Renderer::SetMaterial(Asset<Material> material, int slot) {
  // Setting slot 2 of an empty list makes three slots, of which 0 and 1 stay empty.
  if (slot >= SlotCount()) materials.resize(static_cast<std::size_t>(slot) + 1);
  materials[static_cast<std::size_t>(slot)] = std::move(material);
}

int Renderer::MaterialValueId(std::string_view name) const {
  const int id = Material::Id(name);
  const bool exists =
      std::any_of(materials.begin(), materials.end(), [id](auto& m) { return m && m->Has(id); });
  // The name gets an id in any case, so -1 tells the caller that no material here has such a
  // value.
  return exists ? id : -1;
}

Vec4 Renderer::GetMaterialValue(int id) const {
  if (const Vec4* value = overrides.Find(id)) return *value;
  for (auto& material : materials)
    if (material && material->Has(id)) return material->Vector(id);
  return Vec4(0);
}

DrawItem Renderer::MakeItem(const DrawList& list, int slot) const {
  // The item points to this renderer's overrides, so the renderer must outlive it.
  return {.material = GetMaterial(slot).Get(),
          .overrides = overrides.Empty() ? nullptr : &overrides,  // values that replace the material's
          .sorting = {.layer = sorting.id,
                      .order = order,
                      .distance = list.View().Distance(GetTransform().Position()),
                      .hierarchyIndex = Object().HierarchyIndex()}};
}

}  // namespace Engine
