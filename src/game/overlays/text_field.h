// A field in which the player types one line of text.
#pragma once
#include "engine/ui/text.h"
#include "game/core/scene_behaviour.h"

namespace QIV::Overlays {

/// Takes all that is typed while it is active.
class TextField : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<TextField>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&TextField::label, &TextField::hint, &TextField::mostBytes>();
  }
  const std::string& Value() const { return value; }
  bool IsBlank() const { return value.find_first_not_of(' ') == value.npos; }
  void Clear();

  void Enabled() override;
  void Disabled() override;
  void Update() override;

 private:
  void EraseLastLetter();
  void Show();

  Engine::Ref<Engine::Text> label;
  Engine::Ref<Engine::SceneObject> hint;  // shown while the field is empty
  int mostBytes = 200;
  std::string value;
};

}  // namespace QIV::Overlays
