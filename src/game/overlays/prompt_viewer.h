// Shows the prompts of the embedded services, above all screens and also while the game's input is paused.
#pragma once
#include "game/core/scene_behaviour.h"
#include "game/overlays/prompt_window.h"

namespace QIV::Overlays {

/// One in the first scene, which stays for good. The window of a kind is the template of its name in
/// content/game/overlays/, loaded when it is needed.
class PromptViewer : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<PromptViewer>& d) { d.Base<Vexo::SceneBehaviour>(); }
  void Created() override;
  void Update() override;

 private:
  Engine::Ref<PromptWindow> window;  // also while it closes
};

}  // namespace QIV::Overlays
