/*
 * Lets screens query and change tutorial steps through the service from ServiceLocator. Without a
 * service, IsInProgress returns false and IsComplete returns true. TryTrigger and SetAsCompleted
 * rely on this: they use the service without a null check of their own, but only after IsComplete
 * has returned false.
 */
#include "game/tutorial/steps.h"

#include "game/core/service_locator.h"
#include "game/tutorial/ftue_service.h"

namespace QIV::FTUE {

bool TutorialSteps::IsInProgress(FTUEStep step) {
  auto* service = ServiceLocator::GetFTUEService();
  return service && service->Progress().FTUEStepInProgress(step);
}

bool TutorialSteps::IsComplete(FTUEStep step) {
  auto* service = ServiceLocator::GetFTUEService();
  return !service || service->Progress().HasFTUEStepCompleted(step);
}

void TutorialSteps::Trigger(FTUEStep step, bool /*forceTrigger*/) { TryTrigger(step); }

bool TutorialSteps::TryTrigger(FTUEStep step) {
  if (IsComplete(step)) return false;
  // Without `force`, a step that is already Started stays as it is and calls no listener, but the
  // result is still true.
  ServiceLocator::GetFTUEService()->Progress().TriggerFTUEStep(step);
  return true;
}

// Doesn't turn a Saved step back into a Completed one, because only Saved steps survive a restart of the
// game.
void TutorialSteps::SetAsCompleted(FTUEStep step) {
  if (!IsComplete(step)) ServiceLocator::GetFTUEService()->Progress().SetFTUEStepAsCompleted(step);
}

bool TutorialSteps::SetAsCompletedIfInProgress(FTUEStep step) {
  if (!IsInProgress(step)) return false;
  SetAsCompleted(step);
  return true;
}

void TutorialSteps::Reset(FTUEStep step) {
  auto* service = ServiceLocator::GetFTUEService();
  // The service is tested separately here, because IsComplete is also true without one.
  if (service && IsComplete(step)) service->Progress().ResetFTUEStep(step);
}

void FireLevelEvent(LevelEvent eventType, int levelIndex) {
  if (auto* service = ServiceLocator::GetFTUEService())
    service->LevelEventHandler().FireLevelEvent(eventType, levelIndex);
}

}  // namespace QIV::FTUE
