#include "game/ui/rendering/material_property_setter.h"

#include "engine/app/app.h"

namespace Vexo {

ENGINE_REGISTER(MaterialPropertySetter);

void MaterialPropertySetter::Created() {
  material = renderer->GetMaterial()->Clone();
  renderer->SetMaterial(material);
  for (const auto& [type, name] : propertiesByName) {
    const int id = Engine::Material::Id(name);
    if (!material->Has(id)) LogBadProperty(type);
    propertyHashes.Add(type, id);
  }
}

void MaterialPropertySetter::LogBadProperty(PropertyType type) const {
  if (!Engine::App::DebugBuild()) return;
  const std::string kind(Engine::NamesOf<PropertyType>::Name(type));
  if (propertiesByName.ContainsKey(type))
    Engine::Log::Error(kind + " property name: " + propertiesByName[type] + " does not exist");
  else
    Engine::Log::Error(kind + " property has no name specified");
}

}  // namespace Vexo
