#include "game/tutorial/flow_element.h"

#include "game/core/service_locator.h"
#include "game/tutorial/ftue_service.h"

namespace Vexo::FTUE {

void SaveStepFlowElementComponent::Describe(Engine::Description<SaveStepFlowElementComponent>& d) {
  d.Base<FlowElementComponent>().Fields<&SaveStepFlowElementComponent::stepToSave>();
}

void FlowStepGameStateReconstructor::Describe(Engine::Description<FlowStepGameStateReconstructor>& d) {
  d.Base<SceneBehaviour>().FieldsFromSameObject<&FlowStepGameStateReconstructor::flowElement>();
}

ENGINE_REGISTER(FlowElement, ComplexFlowElement, SaveStepFlowElementComponent,
                SkipFlowElementOnStateReconstruction);

// ---- FlowElementComponent

void FlowElementComponent::Activate(FTUEService& service, FlowElement& element, bool firstStepThisSession) {
  ftueService = &service;
  flowElement = &element;
  Activated(firstStepThisSession);
}

void FlowElementComponent::Complete() {
  Completed();
  OnCompleted.CallListeners();
}

void FlowElementComponent::Save(bool) {
  if (!ftueService) ftueService = ServiceLocator::GetFTUEService();
}

void FlowElementComponent::Restarted(bool skipped) {
  if (!skipped) Activated(/*firstStepThisSession=*/false);
}

// ---- FlowElement

void FlowElement::Describe(Engine::Description<FlowElement>& d) {
  d.Base<SceneBehaviour>().Fields<&FlowElement::step, &FlowElement::saveOnCompletingThisStep>();
}

FTUEStep FlowElement::Step() const {
  if (step == FTUEStep::None) step = Engine::NamesOf<FTUEStep>::Value(Object().Name()).value_or(step);
  return step;
}

// Completes immediately if the step is already complete, or if the element is disabled.
void FlowElement::Activate(FTUEService& service, bool firstStepThisSession) {
  Cancel();  // if the element is still active
  ftueService = &service;
  step = Step();
  Progress& progress = service.Progress();
  if (!ActiveAndEnabled())
    progress.SetFTUEStepAsCompleted(step);  // so that the tutorial goes on with the next element
  else if (firstStepThisSession)
    RepairAfterRestart();  // may complete the step
  if (progress.HasFTUEStepCompleted(step)) {
    currentState = State::CompletedOnActivation;
    return OnCompleted.CallListeners();
  }
  StartStep();
  if (IsActive()) Activated(firstStepThisSession);  // else a listener has completed the step
}

// Called if the element is the first that runs after the start of the game. Listeners repair what the restart
// has interrupted, or skip the element.
void FlowElement::RepairAfterRestart() {
  ftueService->FirstStepThisSession = false;  // a listener that skips the element sets it to true again
  OnStepIsActivatedAsFirstInSession.CallListeners();
}

void FlowElement::StartStep() {
  currentState = State::Active;
  Progress& progress = ftueService->Progress();
  progress.OnFTUEStepCompleted.RegisterListener(Engine::Listen<&FlowElement::FTUEStepCompleted>(this));
  progress.TriggerFTUEStep(step);
}

void FlowElement::Cancel() {
  if (IsActive()) EndAs(State::InActive);
}

void FlowElement::SaveComponents(bool sendTracking) {
  for (FlowElementComponent* component : Components()) component->Save(sendTracking);
}

std::vector<FlowElementComponent*> FlowElement::Components() const {
  std::vector<FlowElementComponent*> components;
  Object().FindAllInSubtree(components);
  return components;
}

void FlowElement::Complete() {
  if (!IsActive()) return Engine::Log::Error("FlowElement Completed from an inacceptable state!");
  EndAs(State::Completed);
  ftueService->Progress().SetFTUEStepAsCompleted(step);
  OnCompleted.CallListeners();
}

// Called when any step has completed, for example because a screen completed it.
void FlowElement::FTUEStepCompleted(FTUEStep completed) {
  if (completed != step || !IsActive()) return;
  EndAs(State::CompletedOnProgressCallback);
  OnCompleted.CallListeners();
}

void FlowElement::EndAs(State state) {
  currentState = state;
  Stopped();
}

// ---- ComponentSequence

void ComponentSequence::Start(std::vector<FlowElementComponent*> newComponents, FTUEService& service,
                              FlowElement& element, bool firstStepThisSession) {
  Cancel();
  components = std::move(newComponents);
  nextIndex = 0;
  ftueService = &service;
  flowElement = &element;
  ActivateNextComponent(firstStepThisSession);
}

// Clears `runningComponent` first, because Cancel can complete the component. ComponentCompleted then ignores
// this, and doesn't start the next component.
void ComponentSequence::Cancel() {
  FlowElementComponent* component = std::exchange(runningComponent, nullptr).Get();
  if (component) component->Cancel();
}

void ComponentSequence::ActivateNextComponent(bool firstStepThisSession) {
  if (nextIndex == components.size()) return OnFinished.CallListeners();
  FlowElementComponent* component = components[nextIndex++];
  runningComponent = component;
  component->OnCompleted.RegisterListener(
      Engine::Listen<&ComponentSequence::ComponentCompleted>(this, component));
  component->Activate(*ftueService, *flowElement, firstStepThisSession);
}

void ComponentSequence::ComponentCompleted(FlowElementComponent* component) {
  if (component != runningComponent.Get()) return;
  runningComponent = nullptr;
  ActivateNextComponent(/*firstStepThisSession=*/false);
}

// ---- ComplexFlowElement

// In a level of a live event, only contextual steps run. Other steps wait until the player has left the
// level: Update calls this function again in each frame.
void ComplexFlowElement::Activated(bool firstStepThisSession) {
  waitsForEndOfEventLevel =
      ftueService->IsInEventLevel() && !QIV::FTUE::FTUEStepExtension::IsContextualFTUE(Step());
  if (waitsForEndOfEventLevel) return;
  sequence.OnFinished.RegisterListener(Engine::Listen<&ComplexFlowElement::Complete>(this));
  sequence.Start(Components(), *ftueService, *this, firstStepThisSession);
}

void ComplexFlowElement::Update() {
  if (waitsForEndOfEventLevel) Activated(/*firstStepThisSession=*/false);
}

void ComplexFlowElement::Stopped() {
  waitsForEndOfEventLevel = false;
  sequence.Cancel();
}

// Returns the component with the highest level. If several have this level, returns the last of them.
const ILevelFlowElement* ComplexFlowElement::HighestLevelComponent() const {
  const ILevelFlowElement* highest = nullptr;
  for (const FlowElementComponent* component : Components())
    if (const auto* levelElement = dynamic_cast<const ILevelFlowElement*>(component))
      if (!highest || levelElement->LevelIndex() >= highest->LevelIndex()) highest = levelElement;
  return highest;
}

int ComplexFlowElement::LevelIndex() const {
  const ILevelFlowElement* component = HighestLevelComponent();
  return component ? component->LevelIndex() : -1;
}

bool ComplexFlowElement::SaveOnPassingTheLevel() const {
  const ILevelFlowElement* component = HighestLevelComponent();
  return SaveOnCompletingThisStep() && component && component->SaveOnPassingTheLevel();
}

LevelEvent ComplexFlowElement::LastLevelEvent() const {
  const ILevelFlowElement* component = HighestLevelComponent();
  return component ? component->LastLevelEvent() : LevelEvent::PreGameScreenOpened;
}

// ---- SaveStepFlowElementComponent

// Also called by Activated: the component has nothing to show, so it completes immediately.
void SaveStepFlowElementComponent::Restarted(bool skipped) {
  ftueService->Progress().SetFTUEStepAsCompleted(stepToSave);
  if (!skipped) Complete();
}

void SaveStepFlowElementComponent::Save(bool sendTracking) {
  FlowElementComponent::Save(sendTracking);
  ftueService->Progress().SetFTUEStepAsSaved(stepToSave);
}

// ---- reconstructors

void FlowStepGameStateReconstructor::Created() {
  flowElement->OnStepIsActivatedAsFirstInSession.RegisterListener(
      Engine::Listen<&FlowStepGameStateReconstructor::ReconstructState>(this));
}

void SkipFlowElementOnStateReconstruction::ReconstructState() {
  FTUEService& service = *ServiceLocator::GetFTUEService();
  service.Progress().SetFTUEStepAsCompleted(flowElement->Step());
  service.FirstStepThisSession = true;  // the next element is now the first
}

}  // namespace Vexo::FTUE
