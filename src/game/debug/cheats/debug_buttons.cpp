/*
 * Creates buttons from a template and keeps an action and an optional state text for each. A tap
 * leads to RunAction, which runs the action and then refreshes the labels.
 */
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
  // Passes an index, as a pointer into `entries` would dangle when the vector grows. Taken before
  // push_back, it is the new entry's own: 0 for the first button.
  button.OnClick.Add(Engine::Listen<&DebugButtons::RunAction>(this, int(entries.size())));
  entries.push_back({&button, std::move(action), std::move(state)});
  UpdateLabel(entries.back());
}

void DebugButtons::RunAction(int index) {
  entries[index].action();
  if (!Alive()) return;  // the action may have closed this screen
  // Refreshes all labels, since one action may change what another button shows.
  for (const Entry& entry : entries) UpdateLabel(entry);
}

void DebugButtons::UpdateLabel(const Entry& entry) {
  const Engine::SceneObject& object = entry.button->Object();
  object.Child("Label")->Get<Engine::Text>()->Set(entry.state ? object.Name() + ": " + entry.state()
                                                              : object.Name());
}

}  // namespace QIV
