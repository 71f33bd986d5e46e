// Templates for parts of screens, such as the talking heads of tutorials. Code gets them by name.
#pragma once
#include "engine/scene/template.h"

class TemplateConfiguration : public Engine::Resource {
 public:
  static void Describe(Engine::Description<TemplateConfiguration>& d);

  /// Despite its name, returns the template's only instance, which callers may move to any parent. Creates it
  /// if there is none. Returns null if the name is unknown.
  Engine::SceneObject* GetTemplate(std::string_view name);

 private:
  /// Null if the template has no instance yet, or if the instance was destroyed with its parent.
  Engine::Ref<Engine::SceneObject>& InstanceOf(std::string_view templateName);

  std::vector<std::pair<std::string, Engine::Template<Engine::SceneObject>>> stringTemplatePair;  // by name
  std::vector<std::pair<std::string, Engine::Ref<Engine::SceneObject>>> templateCache;  // instances by name
};
