/*
 * Lets callers set properties of one renderer's material by type instead of by name. Created()
 * clones the material and stores an id for each named property, and the Apply functions in the
 * header look up that id. The content check reports empty names, while LogBadProperty() reports
 * problems at run time, in debug builds only.
 */
#include "game/ui/rendering/material_property_setter.h"

#include "engine/app/app.h"
#include "engine/scene/content_check.h"

namespace Vexo {

ENGINE_REGISTER(MaterialPropertySetter);

static const Engine::ContentCheck propertyNamesCheck([](Engine::SceneObject& root,
                                                        const Engine::ContentCheck::Report& report) {
  std::vector<MaterialPropertySetter*> setters;
  root.FindAllInSubtree(setters, /*inactiveToo=*/true);
  for (const MaterialPropertySetter* setter : setters)
    if (setter->HasPropertyWithoutName())
      report(setter->LogName() + ": a property of propertiesByName has no name");
});

bool MaterialPropertySetter::HasPropertyWithoutName() const {
  for (const auto& [type, name] : propertiesByName)
    if (name.empty()) return true;
  return false;
}

// Copies the material, so that changes affect only this renderer. Then looks up the ids of its properties.
void MaterialPropertySetter::Created() {
  // Without a material on the renderer, the ids are still stored, but Apply() does nothing while
  // `material` is null.
  if (const auto& shared = renderer->GetMaterial()) {
    material = shared->Clone();
    renderer->SetMaterial(material);
  }
  for (const auto& [type, name] : propertiesByName) {
    if (name.empty()) continue;
    const int id = Engine::Material::Id(name);
    // A name that the material lacks is logged here but its id is still stored, so Apply() passes
    // it to Set() and doesn't log again.
    if (material && !material->Has(id)) LogBadProperty(type);
    propertyHashes.Add(type, id);
  }
}

void MaterialPropertySetter::LogBadProperty(PropertyType type) const {
  if (!Engine::App::DebugBuild()) return;
  const std::string kind(Engine::NamesOf<PropertyType>::Name(type));
  if (propertiesByName.ContainsKey(type) && !propertiesByName[type].empty())
    Engine::Log::Error(kind + " property name: " + propertiesByName[type] + " does not exist");
  else
    Engine::Log::Error(kind + " property has no name specified");
}

}  // namespace Vexo
