/*
 * Hands out one shared instance per template name, created on the first request and again once the
 * earlier one has been destroyed.
 */
#include "game/ui/template_configuration.h"

ENGINE_REGISTER(TemplateConfiguration);

void TemplateConfiguration::Describe(Engine::Description<TemplateConfiguration>& d) {
  d.Base<Resource>().Fields<&TemplateConfiguration::stringTemplatePair>();
}

Engine::SceneObject* TemplateConfiguration::GetTemplate(std::string_view name) {
  for (const auto& [templateName, original] : stringTemplatePair) {
    if (templateName != name) continue;
    // A reference into the cache, so the assignment below also stores the new instance there.
    Engine::Ref<Engine::SceneObject>& instance = InstanceOf(name);
    if (!instance) instance = &original.Instantiate();
    return instance.Get();
  }
  return nullptr;
}

Engine::Ref<Engine::SceneObject>& TemplateConfiguration::InstanceOf(std::string_view templateName) {
  for (auto& [name, instance] : templateCache)
    if (name == templateName) return instance;
  // Adding a name may move the vector's elements, so callers mustn't keep the returned reference.
  return templateCache.emplace_back(std::string(templateName), nullptr).second;
}
