// Shows the prompts of the embedded services on top of all screens, even while the game's input is paused.
#pragma once
#include "game/core/scene_behaviour.h"
#include "game/overlays/prompt_window.h"

namespace QIV::Overlays {

/// The only instance is in the first scene, and is never destroyed. Each kind of prompt has its own window in
/// content/game/overlays/, which is loaded when needed.
class PromptViewer : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<PromptViewer>& d) { d.Base<Vexo::SceneBehaviour>(); }
  void Created() override;
  void Update() override;

 private:
  Engine::Ref<PromptWindow> window;
};

}  // namespace QIV::Overlays
