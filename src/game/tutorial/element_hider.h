// Hides or disables parts of a screen until a tutorial step has started.
#pragma once
#include "engine/render/renderer.h"
#include "engine/ui/control.h"
#include "game/core/ids/ftue_step.h"
#include "game/core/scene_behaviour.h"

namespace Vexo::FTUE {

class FTUEService;

/// Must be outside the objects that it hides. Otherwise, it would disable itself and show them again.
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
  void SwitchHiding(bool hide);

  QIV::FTUE::FTUEStep ftueStepToWaitFor = QIV::FTUE::FTUEStep::None;
  std::vector<Engine::Ref<Engine::SceneObject>> elementsToHide;
  std::vector<Engine::Ref<Engine::Renderer>> rendererToDisable;
  std::vector<Engine::Ref<Engine::Control>> uiElementsToSetUnInteractable;
  std::vector<Engine::Ref<Engine::Behaviour>> behavioursToDisable;
  std::optional<bool> hiding;  // empty: nothing has been changed yet
};

}  // namespace Vexo::FTUE
