#pragma once
#include <functional>

#include "engine/scene/template.h"
#include "engine/ui/control.h"
#include "game/core/scene_behaviour.h"

namespace QIV {

/// Adds buttons to its object from code, for the cheat screens and the debug menu.
class DebugButtons : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<DebugButtons>& d);
  /// The button's object is called `title`. With `state`, its label is "title: state", refreshed after each
  /// tap.
  void Add(std::string title, std::function<void()> action, std::function<std::string()> state = {});

 private:
  struct Entry {
    Engine::Ref<Engine::Button> button;
    std::function<void()> action;
    std::function<std::string()> state;
  };
  void RunAction(int index);
  void UpdateLabel(const Entry& entry);

  Engine::Template<Engine::Button> cheatButtonTemplate;  // with a child "Label"
  std::vector<Entry> entries;
};

}  // namespace QIV
