// Templates for parts of screens, such as the talking heads of tutorials. Code gets them by name.
#pragma once
#include "engine/scene/template.h"

class TemplateConfiguration : public Engine::Resource {
 public:
  static void Describe(Engine::Description<TemplateConfiguration>& d);

  /// Returns the template's only instance, which callers may move to any parent. Creates it when there is
  /// none. Null when the name is unknown.
  Engine::SceneObject* GetTemplate(std::string_view name);

 private:
  std::vector<std::pair<std::string, Engine::Template<Engine::SceneObject>>> stringTemplatePair;
  std::vector<std::pair<std::string, Engine::Ref<Engine::SceneObject>>> templateCache;
};
