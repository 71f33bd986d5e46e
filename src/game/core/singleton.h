// Objects that exist once in the process.
#pragma once
#include "engine/base/state.h"
#include "engine/scene/world.h"
#include "game/core/scene_behaviour.h"

namespace Vexo {

/// A behaviour that exists once and survives scene changes. A second instance is removed from its object.
/// Derived classes that override Created or Destroyed must call the inherited ones.
template <class T>
class SceneSingleton : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<SceneSingleton>& d) { d.template Base<SceneBehaviour>(); }

  /// Finds the instance in the loaded scenes, or creates it on an object named after the class.
  static T& Instance() {
    auto& instance = Slot().instance;
    if (T* known = instance.Get()) return *known;
    if (T* found = Engine::World::Current().Find<T>(/*inactiveToo=*/true)) {
      instance = found;
      return *found;
    }
    auto& object = Engine::World::Current().Make(std::string(Engine::ClassOf<T>().name));
    T& created = object.template Add<T>();
    Engine::World::Current().KeepForever(object);
    instance = &created;
    return created;
  }
  static bool Exists() { return Slot().exists; }

  void Created() override {
    auto& slot = Slot();
    if (slot.instance && slot.instance.Get() != this) {
      Engine::Log::Error("Destroying superflous" + std::string(Engine::ClassOf<T>().fullName));
      Engine::Destroy(this);
      return;
    }
    slot.instance = static_cast<T*>(this);
    slot.exists = true;
    Engine::World::Current().KeepForever(Object());
  }
  void Destroyed() override {
    if (Slot().instance.Get() == this) Slot().exists = false;
  }

 private:
  struct InstanceSlot {
    Engine::Ref<T> instance;
    bool exists = false;
  };
  static InstanceSlot& Slot() { return Engine::State::Get<InstanceSlot>(); }
};

/// Base of classes that aren't part of a scene. Instance() returns the object that was constructed last, or
/// creates one if there is none.
template <class T>
class Singleton : public Engine::Tracked {
 public:
  static T& Instance() {
    auto& slot = Engine::State::Get<InstanceSlot>();
    if (!slot.instance) slot.ownedInstance.reset(new T);
    return static_cast<T&>(*slot.instance);
  }
  static bool Exists() { return bool(Engine::State::Get<InstanceSlot>().instance); }

 protected:
  Singleton() { Engine::State::Get<InstanceSlot>().instance = this; }

 private:
  struct InstanceSlot {
    Engine::Ref<Singleton> instance;  // not Ref<T>, as the object isn't a T yet when this is set
    std::unique_ptr<T> ownedInstance;
  };
};

}  // namespace Vexo
