// Keeps parts of a screen from the player until a step of the tutorials has started.
#pragma once
#include "engine/render/renderer.h"
#include "engine/ui/control.h"
#include "game/core/ids/ftue_step.h"
#include "game/core/scene_behaviour.h"

namespace Vexo::FTUE {

class FTUEService;

/// It must not stand on or below an object that it hides. Nothing stays hidden while it is switched off.
class ElementHider : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<ElementHider>& d);

  void Enabled() override;
  void Disabled() override {
    if (hiding == true) SwitchHiding(false);
  }

 private:
  void ProgressDataWasLoaded(FTUEService* service);
  void FTUEStepTriggered(QIV::FTUE::FTUEStep step);
  void SwitchHiding(bool on);

  QIV::FTUE::FTUEStep ftueStepToWaitFor = QIV::FTUE::FTUEStep::None;
  std::vector<Engine::Ref<Engine::SceneObject>> elementsToHide;
  std::vector<Engine::Ref<Engine::Renderer>> rendererToDisable;
  std::vector<Engine::Ref<Engine::Control>> uiElementsToSetUnInteractable;
  std::vector<Engine::Ref<Engine::Behaviour>> behavioursToDisable;
  std::optional<bool> hiding;  // none: all is as its template says
};

}  // namespace Vexo::FTUE
