#pragma once
#include "game/core/singleton.h"

/// Creates scene objects for a C++ type, such as Bubble. All objects for one type have the same parent.
class DynamicObjects : public Vexo::SceneSingleton<DynamicObjects> {
 public:
  static void Describe(Engine::Description<DynamicObjects>& d) { d.Base<SceneSingleton>(); }

  /// Returns the parent of all objects of one type. For example, objects of the type QIV::Gameplay::Bubble
  /// are below "QIV.Gameplay.Bubbles".
  template <class T>
  Engine::SceneObject& GetContainer() {
    return GetContainer(Engine::Detail::TypeName<T>());
  }
  template <class T>
  Engine::SceneObject& CreateEmpty(std::string name, Engine::Vec3 position = {0, 0, 0},
                                   Engine::Quat rotation = {1, 0, 0, 0}) {
    Engine::SceneObject& object = Engine::World::Current().Make(std::move(name), &GetContainer<T>());
    object.GetTransform().SetPosition(position);
    object.GetTransform().SetRotation(rotation);
    return object;
  }
  template <class C>
  C& CreateEmptyWithComponent(std::string name, Engine::Vec3 position = {0, 0, 0},
                              Engine::Quat rotation = {1, 0, 0, 0}) {
    return CreateEmpty<C>(std::move(name), position, rotation).template Add<C>();
  }

 private:
  Engine::SceneObject& GetContainer(std::string_view fullTypeName);
};
