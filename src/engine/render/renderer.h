// The base class of renderers, which show objects in the world.
#pragma once
#include "engine/animate/material_values.h"
#include "engine/render/drawable.h"
#include "engine/render/material.h"
#include "engine/render/sorting_layers.h"

namespace Engine {

class Renderer : public Drawable, public IMaterialValues {
 public:
  static void Describe(Description<Renderer>& d) {
    d.Base<Drawable>()
        .Fields<&Renderer::colour, &Renderer::light, &Renderer::sorting, &Renderer::order,
                &Renderer::materials>();
  }

  Colour GetColour() const { return colour; }
  void SetColour(Colour value) { colour = value; }
  /// With 0, the object covers the background. With 1, its colours are added to the background.
  float Additive() const { return light; }

  int SortingLayer() const { return sorting.id; }
  void SetSortingLayer(int id) { sorting.id = id; }
  int Order() const { return order; }
  void SetOrder(int value) { order = value; }

  /// One material slot for each drawn part. With an empty slot, a Text uses the engine's shader "text", and
  /// other renderers use "sprite".
  int SlotCount() const { return static_cast<int>(materials.size()); }
  const Asset<Material>& GetMaterial(int slot = 0) const;
  void SetMaterial(Asset<Material> material, int slot = 0);

  /// Values that replace those of the material, for this renderer only.
  Properties& Overrides() { return overrides; }
  int MaterialValueId(std::string_view name) const override;
  Vec4 GetMaterialValue(int id) const override;
  void SetMaterialValue(int id, Vec4 value) override { overrides.Set(id, value); }

 protected:
  /// Returns an item with this renderer's values and sorting, and with the material in this slot.
  DrawItem MakeItem(const DrawList& list, int slot = 0) const;

 private:
  Colour colour;
  float light = 0;
  Engine::SortingLayer sorting;
  int order = 0;
  std::vector<Asset<Material>> materials;
  Properties overrides;
};

}  // namespace Engine
