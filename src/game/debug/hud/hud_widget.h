// The base class of the debug menu's widgets, and a component that lets a finger drag them.
#pragma once
#include "engine/scene/world.h"
#include "engine/ui/event_trigger.h"
#include "game/core/scene_behaviour.h"

namespace Quillmoor::Log {
class HUDNode;
}

/// A widget of the debug menu. It stays open when the scene changes.
class HUDWidget : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<HUDWidget>& d) { d.Base<Vexo::SceneBehaviour>(); }

  /// The node that spawned this widget.
  Engine::Ref<Quillmoor::Log::HUDNode> ParentNode;

  void Created() override {
    Engine::World::Current().KeepForever(Object());
    Initialize();
  }
  void Update() override { Draw(); }
  void Destroyed() override { OnDismiss(); }

 protected:
  virtual void Initialize() {}
  /// Called in every frame.
  virtual void Draw() {}
  virtual void OnDismiss() {}
};

class DragComponent : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<DragComponent>& d) {
    d.Base<Vexo::SceneBehaviour>().Needs<Engine::EventTrigger>();
  }
  void Created() override;

 private:
  void MoveWithFinger(const Engine::Pointer& pointer);
};
