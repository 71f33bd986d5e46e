#include "game/tutorial/contextual_ftue_flow_element.h"

#include "game/tutorial/ftue_service.h"
#include "game/tutorial/steps.h"

namespace Vexo::FTUE {

using QIV::FTUE::TutorialSteps;

ENGINE_REGISTER(ContextualFTUEFlowElement, TriggerTutorialOnFirstAppearance);

void ContextualFTUEFlowElement::Describe(Engine::Description<ContextualFTUEFlowElement>& d) {
  using T = ContextualFTUEFlowElement;
  d.Base<UIFlowElementComponent>().Fields<&T::completionHandling, &T::nextFTUEStep>();
}

// Waits for the step's screen, and for the end of the level, which may complete or cancel the step.
void ContextualFTUEFlowElement::Activated(bool firstStepThisSession) {
  currentState = ContextualState::Activated;
  missingScreenTimeout.Start();
  for (const LevelEvent event : {LevelEvent::LevelWinAboutToBeSaved, LevelEvent::LevelLostPostGameScreen,
                                 LevelEvent::LevelQuit, LevelEvent::LevelRestartedToPreGameScreen}) {
    const bool won = event == LevelEvent::LevelWinAboutToBeSaved;
    ftueService->LevelEventHandler().GetLevelEvent(event).RegisterListener(
        Engine::Listen<&ContextualFTUEFlowElement::CompleteOrCancelAtLevelEnd>(this, won));
  }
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

// The step completes now or, if content says so, at the end of the level.
void ContextualFTUEFlowElement::AllUIElemntsClosed() {
  if (currentState != ContextualState::Activated) return;
  if (!EndsWithTheLevel()) return Complete();
  currentState = ContextualState::UIDisabled;  // shown and closed; only waits for the end of the level
  // The step only completes when the level ends. But the player has seen it, so analytics hears of it now.
  if (auto* milestone = Object().Get<DataCortexFlowElementComponent>()) milestone->Fire();
  FinishUI();  // lets the next contextual step appear
}

// Completes a step that the player has seen, if the level's result suffices. Otherwise cancels the step.
void ContextualFTUEFlowElement::CompleteOrCancelAtLevelEnd(bool won, int /*levelIndex*/) {
  if (!EndsWithTheLevel()) return;
  // The step's text was shown and has closed again. Since then, the step only waits for the level's end.
  const bool wasShownAndClosed = currentState == ContextualState::UIDisabled;
  if (!wasShownAndClosed && currentState != ContextualState::Activated) return;
  const bool wasSeen = wasShownAndClosed || IsShowing();
  const bool resultSuffices = won || completionHandling == CompletionOptions::CompleteOnLevelEnd;
  if (wasSeen && resultSuffices) return Complete();
  CancelAndReset();
}

// Cancels a step whose screen has been missing for some seconds. Otherwise it would delay the next steps.
void ContextualFTUEFlowElement::Update() {
  UIFlowElementComponent::Update();
  if (currentState != ContextualState::Activated) return;
  // Restarts the time-out in each frame until a screen is missing. Only then does its time pass.
  if (!WaitsForMissingScreen()) return missingScreenTimeout.Restart();
  if (missingScreenTimeout.Ended()) CancelAndReset();
}

// Cancels the step as if it had never started, so that it can be triggered again.
void ContextualFTUEFlowElement::CancelAndReset() {
  ftueService->Progress().ResetFTUEStep(Step());
  flowElement->Cancel();
}

void TriggerTutorialOnFirstAppearance::Enabled() { TutorialSteps::Trigger(ftueStepToTrigger); }

}  // namespace Vexo::FTUE
