/*
 * Finds the parent object for a type by a name made from the full type name, and creates it below
 * this object at first use.
 */
#include "game/core/pools/dynamic_objects.h"

ENGINE_REGISTER(DynamicObjects);

Engine::SceneObject& DynamicObjects::GetContainer(std::string_view fullTypeName) {
  std::string name = std::string(fullTypeName) + 's';
  // Replaces "::" by ".".
  for (std::size_t at = 0; (at = name.find("::", at)) != name.npos;) name.replace(at, 2, ".");
  Engine::SceneObject* container = Object().Child(name);
  return container ? *container : Engine::World::Current().Make(name, &Object());
}
