#include "game/ui/template_configuration.h"

ENGINE_REGISTER(TemplateConfiguration);

void TemplateConfiguration::Describe(Engine::Description<TemplateConfiguration>& d) {
  d.Base<Resource>().Fields<&TemplateConfiguration::stringTemplatePair>();
}

Engine::SceneObject* TemplateConfiguration::GetTemplate(std::string_view name) {
  const auto hasName = [name](auto& pair) { return pair.first == name; };
  const auto original = std::find_if(stringTemplatePair.begin(), stringTemplatePair.end(), hasName);
  if (original == stringTemplatePair.end()) return nullptr;
  auto cached = std::find_if(templateCache.begin(), templateCache.end(), hasName);
  if (cached == templateCache.end()) cached = templateCache.insert(cached, {std::string(name), nullptr});
  Engine::Ref<Engine::SceneObject>& instance = cached->second;  // null if it was destroyed with its parent
  if (!instance) instance = &original->second.Instantiate();
  return instance.Get();
}
