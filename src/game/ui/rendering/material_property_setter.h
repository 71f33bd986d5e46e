// Sets properties of one renderer's material. The names of these properties are set in content.
#pragma once
#include "engine/render/renderer.h"
#include "game/collections/dictionary.h"
#include "game/core/scene_behaviour.h"

namespace Vexo {

/// Created() gives the renderer its own copy of the material. Until then, the Apply functions do nothing.
class MaterialPropertySetter : public SceneBehaviour {
 public:
  enum class PropertyType { Int, Float, Color };
  static void Describe(Engine::Description<MaterialPropertySetter>& d) {
    d.Base<SceneBehaviour>()
        .Fields<&MaterialPropertySetter::renderer, &MaterialPropertySetter::propertiesByName>()
        .Operations<&MaterialPropertySetter::ApplyInt, &MaterialPropertySetter::ApplyFloat,
                    &MaterialPropertySetter::ApplyColor>();
  }

  void ApplyInt(int value) { Apply(PropertyType::Int, value); }
  void ApplyFloat(float value) { Apply(PropertyType::Float, value); }
  virtual void ApplyColor(Engine::Colour value) { Apply(PropertyType::Color, value); }

  bool HasPropertyWithoutName() const;

  void Created() override;

 protected:
  Engine::Asset<Engine::Material> material;  // subclasses may replace it

 private:
  template <class T>
  void Apply(PropertyType type, T value) {
    if (!material) return;
    if (int id; propertyHashes.TryGetValue(type, id))
      material->Set(id, value);
    else
      LogBadProperty(type);
  }
  void LogBadProperty(PropertyType type) const;

  Engine::Ref<Engine::Renderer> renderer;
  GCFree::Dictionary<PropertyType, std::string> propertiesByName;
  GCFree::Dictionary<PropertyType, int> propertyHashes;
};
Engine::Enum<MaterialPropertySetter::PropertyType::Int, MaterialPropertySetter::PropertyType::Color> Names(
    MaterialPropertySetter::PropertyType);

}  // namespace Vexo
