#include "game/ui/template_configuration.h"

ENGINE_REGISTER(TemplateConfiguration);

void TemplateConfiguration::Describe(Engine::Description<TemplateConfiguration>& d) {
  d.Base<Resource>().Fields<&TemplateConfiguration::stringTemplatePair>();
}

Engine::SceneObject* TemplateConfiguration::GetTemplate(std::string_view name) {
  const auto named = [name](auto& pair) { return pair.first == name; };
  const auto original = std::find_if(stringTemplatePair.begin(), stringTemplatePair.end(), named);
  if (original == stringTemplatePair.end()) return nullptr;
  auto made = std::find_if(templateCache.begin(), templateCache.end(), named);
  if (made == templateCache.end()) made = templateCache.insert(made, {std::string(name), nullptr});
  if (!made->second) made->second = &original->second.Instantiate();
  return made->second.Get();
}
