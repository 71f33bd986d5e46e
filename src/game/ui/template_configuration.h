// Parts of screens that are asked for by name, such as the heads that talk in tutorials.
#pragma once
#include "engine/scene/template.h"

class TemplateConfiguration : public Engine::Resource {
 public:
  static void Describe(Engine::Description<TemplateConfiguration>& d);

  /// Always the same object, which the caller may hang where it likes; made anew when it is gone. None when
  /// the name is unknown.
  Engine::SceneObject* GetTemplate(std::string_view name);

 private:
  std::vector<std::pair<std::string, Engine::Template<Engine::SceneObject>>> stringTemplatePair;
  std::vector<std::pair<std::string, Engine::Ref<Engine::SceneObject>>> templateCache;
};
