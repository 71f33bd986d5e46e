// Objects of which the process has one.
#pragma once
#include "engine/base/state.h"
#include "engine/scene/world.h"
#include "game/core/scene_behaviour.h"

namespace Vexo {

/// A behaviour that exists once and survives scene changes. A second one removes itself; its object stays.
/// A deriving class that overrides Created or Destroyed calls these.
template <class T>
class SceneSingleton : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<SceneSingleton>& d) { d.template Base<SceneBehaviour>(); }

  /// Found in the loaded scenes, else made on an object named after the class.
  static T& Instance() {
    auto& instance = Slot().instance;
    if (T* known = instance.Get()) return *known;
    if (T* found = Engine::World::Current().Find<T>(true)) return instance = found, *found;
    auto& object = Engine::World::Current().Make(std::string(Engine::ClassOf<T>().name));
    T& made = object.template Add<T>();
    Engine::World::Current().KeepForever(object);
    instance = &made;
    return made;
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
  struct Only {
    Engine::Ref<T> instance;
    bool exists = false;
  };
  static Only& Slot() { return Engine::State::Part<Only>(); }
};

/// A plain object that exists once; every construction takes over from the one before.
template <class T>
class Singleton : public Engine::Tracked {
 public:
  static T& Instance() {
    auto& only = Engine::State::Part<Only>();
    if (!only.instance) only.made.reset(new T);
    return static_cast<T&>(*only.instance);
  }
  static bool Exists() { return bool(Engine::State::Part<Only>().instance); }

 protected:
  Singleton() { Engine::State::Part<Only>().instance = this; }

 private:
  struct Only {
    Engine::Ref<Singleton> instance;  // no T yet when it is set
    std::unique_ptr<T> made;
  };
};

}  // namespace Vexo
