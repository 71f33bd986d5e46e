/*
 * Keeps parts of a screen hidden or disabled until the awaited step starts or completes. Enabled
 * subscribes to the progress events and then applies the current progress itself, in case it
 * loaded earlier. All paths end in SwitchHiding, which acts only when the wanted state differs
 * from `hiding`.
 */
#include "game/tutorial/element_hider.h"

#include "game/core/service_locator.h"
#include "game/tutorial/ftue_service.h"

namespace Vexo::FTUE {

ENGINE_REGISTER(ElementHider);

void ElementHider::Describe(Engine::Description<ElementHider>& d) {
  using T = ElementHider;
  d.Base<SceneBehaviour>()
      .Fields<&T::ftueStepToWaitFor, &T::elementsToHide, &T::rendererToDisable,
              &T::uiElementsToSetUnInteractable, &T::behavioursToDisable>();
}

void ElementHider::Enabled() {
  FTUEService* service = ServiceLocator::GetFTUEService();
  if (!service) return;
  service->OnProgressDataLoaded.RegisterListener(Engine::Listen<&ElementHider::ProgressDataWasLoaded>(this));
  const auto stepListener = Engine::Listen<&ElementHider::FTUEStepTriggered>(this);
  service->Progress().OnFTUEStepStarted.RegisterListener(stepListener);
  service->Progress().OnFTUEStepCompleted.RegisterListener(stepListener);  // a skipped step never starts
  ProgressDataWasLoaded(service);  // hides the elements now if their step hasn't started yet
}

void ElementHider::ProgressDataWasLoaded(FTUEService* service) {
  // The listeners stay registered after Disabled, so a load may call this on a disabled hider,
  // which must not hide anything again.
  SwitchHiding(ActiveAndEnabled() && !service->Progress().HasFTUEStepStarted(ftueStepToWaitFor));
}

void ElementHider::FTUEStepTriggered(FTUEStep step) {
  if (step == ftueStepToWaitFor) SwitchHiding(false);
}

// Hides and disables the elements, or restores them.
void ElementHider::SwitchHiding(bool hide) {
  // While `hiding` is empty it equals neither value, so the first call always takes effect. If the
  // step has already started, that call activates and enables everything listed, even what the
  // scene had switched off.
  if (hiding == hide) return;
  hiding = hide;
  for (const auto& control : uiElementsToSetUnInteractable)
    if (control) control->SetInteractable(!hide);
  for (const auto& behaviour : behavioursToDisable)
    if (behaviour) behaviour->SetEnabled(!hide);
  for (const auto& renderer : rendererToDisable)
    if (renderer) renderer->SetEnabled(!hide);
  for (const auto& object : elementsToHide)
    if (object) object->SetActive(!hide);
}

}  // namespace Vexo::FTUE
