// Raises an event when a control becomes active, for instance to fill a dropdown.
#pragma once
#include "engine/ui/dropdown.h"
#include "game/core/scene_behaviour.h"

namespace Vexo {

// Hands the control on its own object to the listeners each time it is enabled, so they need no
// reference of their own to it.
template <class T>
class UIOnEnabledEvent : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<UIOnEnabledEvent>& d) {
    // The type of `d` depends on T, so C++ needs the word `template` before these calls.
    d.template Base<SceneBehaviour>()
        .template FieldsFromSameObject<&UIOnEnabledEvent::element>()
        .template Fields<&UIOnEnabledEvent::onEnabledEvent>();
  }
  void Enabled() override { onEnabledEvent(element); }

 private:
  Engine::Ref<T> element;
  Engine::Event<Engine::Ref<T>> onEnabledEvent;
};

class UIOnEnabledDropdown : public UIOnEnabledEvent<Engine::Dropdown> {
 public:
  // Inside this class, the bare name UIOnEnabledEvent means the base with Engine::Dropdown.
  static void Describe(Engine::Description<UIOnEnabledDropdown>& d) { d.Base<UIOnEnabledEvent>(); }
};
class UIOnEnabledToggle : public UIOnEnabledEvent<Engine::Toggle> {
 public:
  static void Describe(Engine::Description<UIOnEnabledToggle>& d) { d.Base<UIOnEnabledEvent>(); }
};

}  // namespace Vexo
