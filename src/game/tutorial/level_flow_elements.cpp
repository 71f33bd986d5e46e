/*
 * Moves tutorial steps and their components forward as LevelEventHandler fires events for their
 * level. A level step turns each relevant event into a LevelState, cancels what is running, and
 * starts the components found below the child object for the new state. The waiting classes listen
 * for a single event and complete themselves. Listeners are registered on activation and nothing
 * here removes them, so each level event callback first checks that its owner is still active or
 * waiting.
 */
#include "game/tutorial/level_flow_elements.h"

#include "game/player/user_service/user_service.h"
#include "game/tutorial/ftue_service.h"
#include "game/tutorial/ui_flow_element_component.h"

namespace Vexo::FTUE {

ENGINE_REGISTER(WaitForLevelEventFlowElement, WaitForLevelEventFlowElementComponent);

void LevelFlowElement::Describe(Engine::Description<LevelFlowElement>& d) {
  using T = LevelFlowElement;
  d.Base<FlowElement>().Fields<&T::levelNo, &T::restartWhenLevelFailed, &T::explainsOnce>();
}

bool LevelFlowElement::HasActiveAnimatedFtueView() const {
  const auto* component = dynamic_cast<const UIFlowElementComponent*>(sequence.Running());
  return component && component->IsAnimatedAndActive();
}

void LevelFlowElement::Activated(bool) {
  currentLevelState = LevelState::Activated;
  hasExplained = false;
  sequence.OnFinished.RegisterListener(Engine::Listen<&LevelFlowElement::ComponentsFinished>(this));
  // A listener gets only the level index, so the event is bound into each registration and one
  // method can tell them apart.
  for (const LevelEvent event : Engine::NamesOf<LevelEvent>::Values())
    ftueService->LevelEventHandler().GetLevelEvent(event).RegisterListener(
        Engine::Listen<&LevelFlowElement::OnLevelEvent>(this, event));
}

void LevelFlowElement::OnLevelEvent(LevelEvent event, int levelIndex) {
  // With levelNo 5, LevelIndex() is 4, so only events with index 4 pass.
  if (!IsActive() || levelIndex != LevelIndex()) return;
  switch (event) {
    case LevelEvent::PreGameScreenOpened: return EnterState(LevelState::PregameScreen);
    case LevelEvent::LevelStarted: return EnterState(LevelState::LevelStart);
    case LevelEvent::LevelLostPostGameScreen: return EnterState(LevelState::LevelFinishedLost);
    // The winning state starts no components, so entering it just cancels the running ones before
    // the step completes.
    case LevelEvent::LevelWinAboutToBeSaved: EnterState(LevelState::LevelFinishedWin); return Complete();
    case LevelEvent::LevelRestartedToPreGameScreen:
    case LevelEvent::LevelQuit:
      if (restartWhenLevelFailed) EnterState(LevelState::PregameScreen);
      return;
    case LevelEvent::PreGameScreenClosedWithoutStartingLevel:
      return EnterState(LevelState::Activated);  // as before the pre-game screen had opened
    default: return;
  }
}

// Stops the components of the old state, and starts those of the new one. In a level of a live event, starts
// none.
void LevelFlowElement::EnterState(LevelState state) {
  sequence.Cancel();
  // Must be set before Start, because ComponentsFinished reads it to learn which components have
  // finished.
  currentLevelState = state;
  if (state != LevelState::PregameScreen && state != LevelState::LevelStart) return;
  if (ftueService->IsInEventLevel()) return;
  // hasExplained is set only once the LevelStart components finish, so after a loss halfway
  // through they run again.
  if (state == LevelState::LevelStart && explainsOnce && hasExplained) return;
  const char* childName = state == LevelState::PregameScreen ? "PregameScreen" : "LevelStart";
  std::vector<FlowElementComponent*> components;
  if (const auto* child = Object().Child(childName)) child->FindAllInSubtree(components);
  sequence.Start(std::move(components), *ftueService, *this, /*firstStepThisSession=*/false);
}

void LevelFlowElement::ComponentsFinished() {
  if (currentLevelState == LevelState::LevelStart) hasExplained = true;
  currentLevelState = currentLevelState == LevelState::PregameScreen ? LevelState::PregameScreenCompleted
                                                                     : LevelState::LevelStartCompleted;
}

void WaitForLevelEventFlowElement::Describe(Engine::Description<WaitForLevelEventFlowElement>& d) {
  using T = WaitForLevelEventFlowElement;
  d.Base<FlowElement>().Fields<&T::eventToWaitFor, &T::levelNumber>();
}

bool WaitForLevelEventFlowElement::SaveOnPassingTheLevel() const {
  // Depends on the order of LevelEvent: IsPartOfWin is false from LevelLostPostGameScreen onwards,
  // so a step that waits for a loss isn't saved by a win.
  return SaveOnCompletingThisStep() && IsPartOfWin(eventToWaitFor);
}

void WaitForLevelEventFlowElement::Activated(bool) {
  ftueService->LevelEventHandler()
      .GetLevelEvent(eventToWaitFor)
      .RegisterListener(Engine::Listen<&WaitForLevelEventFlowElement::OnLevelEvent>(this));
}

void WaitForLevelEventFlowElement::OnLevelEvent(int levelIndex) {
  if (IsActive() && levelIndex == LevelIndex()) Complete();
}

void WaitForLevelEventFlowElementComponent::Describe(
    Engine::Description<WaitForLevelEventFlowElementComponent>& d) {
  using T = WaitForLevelEventFlowElementComponent;
  d.Base<FlowElementComponent>().Fields<&T::eventToWaitFor, &T::forceTriggerOnHardRestart, &T::levelNumber>();
}

void WaitForLevelEventFlowElementComponent::Activated(bool firstStepThisSession) {
  if (forceTriggerOnHardRestart && firstStepThisSession) return Complete();
  waiting = true;
  ftueService->LevelEventHandler()
      .GetLevelEvent(eventToWaitFor)
      .RegisterListener(Engine::Listen<&WaitForLevelEventFlowElementComponent::OnLevelEvent>(this));
}

void WaitForLevelEventFlowElementComponent::OnLevelEvent(int levelIndex) {
  // Tests the raw number, because a levelNumber of -1 would give LevelIndex() -2 and match no real
  // level. Completed and Canceled clear `waiting`, so the listener ignores later events.
  if (waiting && (levelNumber < 0 || levelIndex == LevelIndex())) Complete();
}

}  // namespace Vexo::FTUE

namespace QIV::FTUE {

ENGINE_REGISTER(LevelFlowElement);

void LevelFlowElement::Describe(Engine::Description<LevelFlowElement>& d) {
  d.Base<Vexo::FTUE::LevelFlowElement>()
      .Fields<&LevelFlowElement::executeLevelStartedEventInstantlyAfterActivation>();
}

void LevelFlowElement::Activated(bool firstStepThisSession) {
  // Must come first: it sets the state to Activated and clears hasExplained, which would otherwise
  // overwrite the LevelStart state entered below.
  Vexo::FTUE::LevelFlowElement::Activated(firstStepThisSession);
  // Calls this step's own handler directly, so other listeners and the event's threshold count
  // aren't touched.
  if (executeLevelStartedEventInstantlyAfterActivation && !ftueService->IsOnIsland())
    OnLevelEvent(Vexo::FTUE::LevelEvent::LevelStarted, Backend::UserService::Instance().CurrentLevel);
}

}  // namespace QIV::FTUE
