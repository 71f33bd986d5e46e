#include "game/tutorial/ftue_service.h"

#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/tutorial/level_flow_elements.h"
#include "game/tutorial/ui_flow_element_component.h"
#include "game/ui/ui_service.h"

namespace Vexo::FTUE {

ENGINE_REGISTER(FTUEService);

namespace {
std::vector<FlowElement*> ElementsBelow(const Engine::SceneObject* list) {
  std::vector<FlowElement*> elements;
  if (list) list->FindAllInSubtree(elements, /*inactiveToo=*/true);
  return elements;
}

/// Returns null if the player sees nothing of the element. `element` may be null.
const UIFlowElementComponent* ShowingComponentOf(const FlowElement* element) {
  if (!element) return nullptr;
  for (const FlowElementComponent* component : element->Components()) {
    const auto* ui = dynamic_cast<const UIFlowElementComponent*>(component);
    if (ui && ui->IsShowing()) return ui;
  }
  return nullptr;
}

bool InputIsPaused() {
  const Input::IEventInput* input = ServiceLocator::GetInputService();
  return input && input->IsPaused();
}
}  // namespace

void FTUEService::Describe(Engine::Description<FTUEService>& d) {
  using T = FTUEService;
  d.Base<SceneBehaviour>()
      .Fields<&T::flow, &T::contextual, &T::ftueArrowPool, &T::ftueCoverButtonPool>()
      .FieldsFromSameObject<&T::levelEventHandler>();
}

FlowElement& FTUEService::CurrentlyActiveFlowElement() const {
  return Element(std::clamp(currentFlowElement, 0, ElementCount() - 1));
}

bool FTUEService::IsCurrentlyActiveFlowElementAnimatedAndActive() const {
  const auto* element = dynamic_cast<const LevelFlowElement*>(runningElement.Get());
  return element && element->HasActiveAnimatedFtueView();
}

bool FTUEService::MightShowFTUEToasterInMetagame() const {
  const auto* element = dynamic_cast<const ILevelFlowElement*>(&CurrentlyActiveFlowElement());
  if (!element || element->LevelIndex() < 0 || currentState == State::FlowCompleted) return false;
  const LevelEvent awaited = element->LastLevelEvent();
  return awaited == LevelEvent::LevelWonPostGameBanner || awaited == LevelEvent::LevelWonBackInMetagame ||
         awaited == LevelEvent::LevelQuit;
}

int FTUEService::IndexOf(FTUEStep step) const {
  const auto found = std::ranges::find(flowElements, step, &FlowElement::Step);
  return found == flowElements.end() ? -1 : static_cast<int>(found - flowElements.begin());
}

bool FTUEService::WaitsForBackendOrStore() const {
  if (!runningElement) return false;
  return std::ranges::any_of(runningElement->Components(), [](const FlowElementComponent* component) {
    const auto* ui = dynamic_cast<const UIFlowElementComponent*>(component);
    return ui && ui->WaitsForBackendOrStore();
  });
}

// The main flow and one contextual element, which explains something when it first appears, run side by side.
const UIFlowElementComponent* FTUEService::ShowingComponent() const {
  const UIFlowElementComponent* contextualComponent = ShowingComponentOf(ActiveContextualElement());
  return contextualComponent ? contextualComponent : ShowingComponentOf(runningElement.Get());
}

// Returns the element whose step comes first in the queue, or null.
const FlowElement* FTUEService::ActiveContextualElement() const {
  return currentAndNextContextuals.empty() ? nullptr : contextuals[currentAndNextContextuals.front()];
}

// A template has no `flowElements`, because it is never created.
std::vector<FlowElement*> FTUEService::MainFlow() const {
  return flowElements.empty() ? ElementsBelow(flow.Get()) : flowElements;
}
std::vector<FlowElement*> FTUEService::ContextualElements() const { return ElementsBelow(contextual.Get()); }

void FTUEService::Created() {
  flowElements = MainFlow();
  Engine::Require(!flowElements.empty(), "the main flow of the tutorials is empty");
  for (FlowElement* element : ContextualElements()) contextuals.TryAdd(element->Step(), element);
  ServiceLocator::SetFTUEService(this);
  currentState = State::Registered;
}

void FTUEService::Destroyed() { currentState = State::Unavailable; }

void FTUEService::Update() {
  if (currentState == State::ActivatingNextFlowElement) ActivateNextFlowStep();
  if (delayedContextuals.empty() || InputIsPaused()) return;
  const std::vector<FTUEStep> steps = std::exchange(delayedContextuals, {});
  for (const FTUEStep step : steps) FTUEStepTriggered(step);
}

// ---- the main flow

void FTUEService::Initialize() {
  OnPreInitialize.CallListeners(this);
  RegisterListeners();
  currentState = State::Initialized;
  FirstStepThisSession = true;
  TriggerStartedContextualSteps();  // they explain things when the player first meets them
  StartMainFlowAfterPopups();
}

void FTUEService::RegisterListeners() {
  progress.OnFTUEStepStarted.RegisterListener(Engine::Listen<&FTUEService::FTUEStepTriggered>(this));
  progress.OnFTUEStepCompleted.RegisterListener(Engine::Listen<&FTUEService::FTUEStepCompleted>(this));
  OnUIElementCompleted.RegisterListener(Engine::Listen<&FTUEService::ContextualStepCompleted>(this));
  levelEventHandler->OnAnyLevelEvent.RegisterListener(Engine::Listen<&FTUEService::OnLevelEvent>(this));
}

// A contextual step explains something when the player first meets it. Screens may have started such steps
// before this service listened to them.
void FTUEService::TriggerStartedContextualSteps() {
  for (const FTUEStep step : contextuals.Keys())
    if (progress.FTUEStepInProgress(step)) FTUEStepTriggered(step);
}

// Starts the tutorials that follow one another: now or, if popups are open, when these have closed.
void FTUEService::StartMainFlowAfterPopups() {
  UIService* ui = ServiceLocator::GetUIService();
  if (!ui || ui->PopupCount() == 0) return ActivateNextFlowStep();
  ui->OnPostponedFTUE.RegisterListener(Engine::Listen<&FTUEService::ActivateNextFlowStep>(this));
  ui->PostponeFTUE();  // lets OnPostponedFTUE be called when the popups have closed
}

// Activates the first incomplete element, from the current one on. On the way there, saves complete elements
// that have not been saved, so that they still count as complete after a restart.
void FTUEService::ActivateNextFlowStep() {
  CancelRunningElement();
  for (int i = std::max(0, currentFlowElement); i < ElementCount(); ++i) {
    const FlowElement& element = Element(i);
    if (!progress.HasFTUEStepCompleted(element.Step())) return ActivateFlowElement(i);
    if (element.SaveOnCompletingThisStep() && !progress.HasFTUEStepBeenSaved(element.Step()))
      SaveCompletedStepsUpTo(i);
  }
  currentState = State::FlowCompleted;
}

void FTUEService::ActivateFlowElement(int index) {
  FlowElement& element = Element(index);
  currentFlowElement = index;  // keeps this index after the element has ended; runningElement becomes null
  runningElement = &element;
  currentState = State::FlowElementActive;
  element.OnCompleted.RegisterListener(
      Engine::Listen<&FTUEService::CurrentFlowElementCompleted>(this, &element));
  // The first element after the start of the game repairs what the restart has interrupted.
  const bool isFirstSinceStart = FirstStepThisSession;
  element.Activate(*this, isFirstSinceStart);
}

// The next element starts in the next update, not during this call. `currentFlowElement` is still the index
// of the completed element.
void FTUEService::CurrentFlowElementCompleted(FlowElement* element) {
  if (element != runningElement.Get()) return;
  runningElement = nullptr;
  if (currentState == State::Reinitializing) return;  // LoadFTUESaveData chooses the next element
  currentState = State::ActivatingNextFlowElement;
  if (element->SaveOnCompletingThisStep()) SaveCompletedStepsUpTo(currentFlowElement);
}

void FTUEService::CancelRunningElement() {
  if (FlowElement* element = std::exchange(runningElement, nullptr).Get()) element->Cancel();
}

void FTUEService::RewindOneStep() {
  RewindTo(Element(std::clamp(currentFlowElement - 1, 0, ElementCount() - 1)).Step());
}

// Does nothing if the step is unknown or still to come.
void FTUEService::RewindTo(FTUEStep step) {
  const int index = IndexOf(step);
  if (index < 0 || index > currentFlowElement) return;
  CancelRunningElement();
  for (int i = index; i <= currentFlowElement; ++i) progress.ResetFTUEStep(Element(i).Step());
  currentFlowElement = index;
  ActivateNextFlowStep();
}

// Does nothing if the step is unknown or already passed.
void FTUEService::SkipThrough(FTUEStep step) {
  const int index = IndexOf(step);
  if (index < 0 || index < currentFlowElement) return;
  CancelRunningElement();
  SaveAllFlowSteps(index, /*forceSave=*/true, /*sendTracking=*/false);
  ActivateNextFlowStep();
}

void FTUEService::SaveCompletedStepsUpTo(int index) {
  SaveAllFlowSteps(index, /*forceSave=*/false, /*sendTracking=*/true);
}

// Saves the completed steps up to this index or, with `forceSave`, all steps up to it.
void FTUEService::SaveAllFlowSteps(int upToAndIncluding, bool forceSave, bool sendTracking) {
  for (int i = 0; i <= upToAndIncluding; ++i) {
    const FTUEStep step = Element(i).Step();
    const bool awaitsSaving = progress.HasFTUEStepCompleted(step, /*alsoAcceptSavedAsCompleted=*/false);
    if (!forceSave && !awaitsSaving) continue;
    progress.SetFTUEStepAsSaved(step);
    Element(i).SaveComponents(sendTracking);
  }
  const bool flowHasStarted = currentFlowElement >= 0;
  if (flowHasStarted) OnProgressDataNeedsSaving.CallListeners(this);
}

bool FTUEService::BelongsToPassedLevel(int elementIndex, int currentLevelIndex) const {
  const auto* element = dynamic_cast<const ILevelFlowElement*>(&Element(elementIndex));
  return element && element->LevelIndex() >= 0 && element->LevelIndex() < currentLevelIndex &&
         element->SaveOnPassingTheLevel();
}

// Players may win a level without doing its steps. Then the flow must not wait for this level any longer.
void FTUEService::SkipStepsOfPassedLevels(int currentLevelIndex) {
  if (currentState != State::FlowElementActive) return;
  for (int i = ElementCount() - 1; i >= currentFlowElement; --i)
    if (BelongsToPassedLevel(i, currentLevelIndex)) return SkipThrough(Element(i).Step());
}

void FTUEService::OnLevelEvent(LevelEvent event, int levelIndex) {
  switch (event) {
    case LevelEvent::PreGameScreenOpened:
    case LevelEvent::LevelStarted: return SkipStepsOfPassedLevels(levelIndex);
    case LevelEvent::LevelWinAboutToBeSaved:
    case LevelEvent::LevelLostPostGameScreen:
    case LevelEvent::LevelRestartedToPreGameScreen:
    case LevelEvent::LevelQuit: return RemoveQueuedStepsOfLevel();
    default: return;
  }
}

// ---- contextual steps

// Adds a contextual step to the queue, and shows it if it is the only one. Such a step explains something
// when the player first meets it. Ignores steps of the main flow.
void FTUEService::FTUEStepTriggered(FTUEStep step) {
  if (!contextuals.ContainsKey(step)) return;
  const bool isQueued = std::ranges::count(currentAndNextContextuals, step) > 0 ||
                        std::ranges::count(delayedContextuals, step) > 0;
  if (isQueued) return;
  if (InputIsPaused()) return delayedContextuals.push_back(step);  // Update triggers it again later
  currentAndNextContextuals.push_back(step);
  if (currentAndNextContextuals.size() == 1) ShowContextualStep();
}

// Saves a contextual step. CurrentFlowElementCompleted does this for steps of the main flow.
void FTUEService::FTUEStepCompleted(FTUEStep step) {
  if (!contextuals.ContainsKey(step) || !contextuals[step]->SaveOnCompletingThisStep()) return;
  progress.SetFTUEStepAsSaved(step);
  contextuals[step]->SaveComponents(/*sendTracking=*/true);
  OnProgressDataNeedsSaving.CallListeners(this);
}

// Activates the first step of the queue.
void FTUEService::ShowContextualStep() {
  const FTUEStep step = currentAndNextContextuals.front();
  FlowElement& element = *contextuals[step];
  // Registers the listener first, because Activate may complete the element immediately.
  element.OnCompleted.RegisterListener(Engine::Listen<&FTUEService::ContextualStepCompleted>(this, step));
  element.Activate(*this, /*firstStepThisSession=*/false);
}

// Shows the next step of the queue. Called when the first one completes, or when its UI has closed.
void FTUEService::ContextualStepCompleted(FTUEStep step) {
  if (currentAndNextContextuals.empty() || currentAndNextContextuals.front() != step) return;
  currentAndNextContextuals.pop_front();
  if (!currentAndNextContextuals.empty()) ShowContextualStep();
}

// Called when a level ends. Of the contextual steps that still wait to be shown, removes those that belong to
// the level.
void FTUEService::RemoveQueuedStepsOfLevel() {
  // Steps that were triggered while the input was paused aren't in the queue yet.
  std::vector<FTUEStep> waitingSteps = delayedContextuals;
  // The first step of the queue is already running, so it stays.
  const std::deque<FTUEStep>& queue = currentAndNextContextuals;
  if (!queue.empty()) waitingSteps.insert(waitingSteps.end(), queue.begin() + 1, queue.end());
  for (const FTUEStep step : waitingSteps)
    if (std::ranges::any_of(contextuals[step]->Components(), &FlowElementComponent::EndsWithTheLevel))
      RemoveWaitingStep(step);
}

// The step can be triggered again later.
void FTUEService::RemoveWaitingStep(FTUEStep step) {
  std::erase(delayedContextuals, step);
  std::erase(currentAndNextContextuals, step);
  if (progress.FTUEStepInProgress(step)) progress.ResetFTUEStep(step);
}

void FTUEService::CancelContextualSteps() {
  delayedContextuals.clear();
  currentAndNextContextuals.clear();
  for (FlowElement* element : contextuals.Values()) element->Cancel();
}

}  // namespace Vexo::FTUE
