#include "game/tutorial/contextual_ftue_flow_element.h"

#include "game/tutorial/ftue_service.h"
#include "game/tutorial/steps.h"

namespace Vexo::FTUE {

ENGINE_REGISTER(ContextualFTUEFlowElement, TriggerTutorialOnFirstAppearance);

void ContextualFTUEFlowElement::Describe(Engine::Description<ContextualFTUEFlowElement>& d) {
  using T = ContextualFTUEFlowElement;
  d.Base<UIFlowElementComponent>().Fields<&T::completionHandling, &T::nextFTUEStep>();
}

void ContextualFTUEFlowElement::Activated(bool firstStepThisSession) {
  currentState = ContextualState::Activated;
  longestWaitForScreen.Start();
  for (const LevelEvent event : {LevelEvent::LevelWinAboutToBeSaved, LevelEvent::LevelLostPostGameScreen,
                                 LevelEvent::LevelQuit, LevelEvent::LevelRestartedToPreGameScreen})
    ftueService->LevelEventHandler().GetLevelEvent(event).RegisterListener(
        Engine::Listen<&ContextualFTUEFlowElement::LevelIsOver>(this,
                                                                event == LevelEvent::LevelWinAboutToBeSaved));
  UIFlowElementComponent::Activated(firstStepThisSession);
}

void ContextualFTUEFlowElement::Completed() {
  currentState = ContextualState::Finished;
  UIFlowElementComponent::Completed();
  if (nextFTUEStep != FTUEStep::None) ftueService->Progress().TriggerFTUEStep(nextFTUEStep);
}

void ContextualFTUEFlowElement::Canceled() {
  currentState = ContextualState::Inactive;
  UIFlowElementComponent::Canceled();
}

void ContextualFTUEFlowElement::AllUIElemntsClosed() {
  if (currentState != ContextualState::Activated) return;
  if (!EndsWithTheLevel()) return Complete();
  currentState = ContextualState::UIDisabled;
  // The player has seen the step, but it only completes when the level ends. So reports its milestone now.
  if (auto* milestone = Object().Get<DataCortexFlowElementComponent>()) milestone->Fire();
  EndUI(/*completed=*/true);
}

// Called at the end of every level. The level's index doesn't matter.
void ContextualFTUEFlowElement::LevelIsOver(bool won, int) {
  if (!EndsWithTheLevel()) return;
  if (currentState != ContextualState::Activated && currentState != ContextualState::UIDisabled) return;
  const bool seen = currentState == ContextualState::UIDisabled || IsShowing();
  if (seen && (won || completionHandling == CompletionOptions::CompleteOnLevelEnd)) return Complete();
  PutOff();
}

// Cancels a step whose screen is gone. Otherwise it would delay the next steps.
void ContextualFTUEFlowElement::Update() {
  UIFlowElementComponent::Update();
  if (currentState != ContextualState::Activated) return;
  if (!WaitsForMissingScreen())
    longestWaitForScreen.Start();
  else if (longestWaitForScreen.Ended())
    PutOff();
}

// Cancels the step as if it had never started, so that it can be triggered again.
void ContextualFTUEFlowElement::PutOff() {
  ftueService->Progress().ResetFTUEStep(Step());
  flowElement->Cancel();
}

void TriggerTutorialOnFirstAppearance::Enabled() {
  QIV::FTUE::DurationExtensions::Trigger(ftueStepToTrigger);
}

}  // namespace Vexo::FTUE
