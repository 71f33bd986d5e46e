#include "game/debug/cheats/debug_buttons.h"

#include "engine/ui/text.h"

namespace QIV {

ENGINE_REGISTER(DebugButtons);

void DebugButtons::Describe(Engine::Description<DebugButtons>& d) {
  d.Base<Vexo::SceneBehaviour>().Fields<&DebugButtons::cheatButtonTemplate>();
}

void DebugButtons::Add(std::string title, std::function<void()> action, std::function<std::string()> state) {
  Engine::Button& button = cheatButtonTemplate.Instantiate({.parent = &Object()});
  button.Object().SetName(title);
  button.OnClick.Add(Engine::Listen<&DebugButtons::Tapped>(this, int(entries.size())));
  Label(entries.emplace_back(Entry{&button, std::move(action), std::move(state)}));
}

void DebugButtons::Tapped(int index) {
  entries[index].action();
  if (!Alive()) return;
  for (const Entry& entry : entries) Label(entry);
}

void DebugButtons::Label(const Entry& entry) {
  const Engine::SceneObject& object = entry.button->Object();
  object.Child("Label")->Get<Engine::Text>()->Set(entry.state ? object.Name() + ": " + entry.state()
                                                              : object.Name());
}

}  // namespace QIV
