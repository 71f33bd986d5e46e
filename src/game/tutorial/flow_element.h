// The pieces of the tutorials' script. An element stands for one step; its components do the work.
//
// Elements and components never remove their listeners, because a removed listener can't be added again
// during the same event. Instead, each checks its own state when it is called.
#pragma once
#include "game/core/scene_behaviour.h"
#include "game/tutorial/level_event_handler.h"
#include "game/tutorial/progress.h"

namespace Vexo::FTUE {

class FlowElement;
class FTUEService;

class FlowElementComponent : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<FlowElementComponent>& d) { d.Base<SceneBehaviour>(); }

  EventList<> OnCompleted{1};

  void Activate(FTUEService& service, FlowElement& element, bool firstStepThisSession);
  void Complete();
  void Cancel() { Canceled(); }
  void Restart(bool skipped) { Restarted(skipped); }
  /// Called when the element's step is marked as saved, even if the component was never activated.
  virtual void Save(bool sendTracking);
  /// Whether the component is pointless after the end of the level in which it started.
  virtual bool EndsWithTheLevel() const { return false; }

 protected:
  virtual void Activated(bool firstStepThisSession) = 0;
  virtual void Completed() {}
  virtual void Restarted(bool skipped);
  virtual void Canceled() {}

  Engine::Ref<FTUEService> ftueService;
  Engine::Ref<FlowElement> flowElement;
};

/// Starts its step when activated, and completes as soon as the step is completed. Disabled elements are
/// skipped.
class FlowElement : public SceneBehaviour {
 public:
  enum class State { InActive, Active, CompletedOnActivation, CompletedOnProgressCallback, Completed };
  static void Describe(Engine::Description<FlowElement>& d);

  EventList<> OnCompleted{1};
  /// Called before checking whether the step is complete, so that listeners can repair what a restart
  /// interrupted.
  EventList<> OnStepIsActivatedAsFirstInSession{1};

  /// Returns the step from content or, if it sets none, the step that has the object's name.
  FTUEStep Step() const;
  bool SaveOnCompletingThisStep() const { return saveOnCompletingThisStep; }
  State CurrentState() const { return currentState; }

  void Activate(FTUEService& service, bool firstStepThisSession);
  /// Stops the element without completing its step.
  void Cancel();
  void SaveComponents(bool sendTracking);
  /// Returns the components on this object and its descendants, in the order of the content file.
  std::vector<FlowElementComponent*> Components() const;

 protected:
  virtual void Activated(bool /*firstStepThisSession*/) {}
  /// Called when an active element completes or is cancelled.
  virtual void Stopped() {}
  void Complete();
  bool IsActive() const { return currentState == State::Active; }

  Engine::Ref<FTUEService> ftueService;

 private:
  void RepairAfterRestart();
  void StartStep();
  void FTUEStepCompleted(FTUEStep completed);
  void EndAs(State state);

  mutable FTUEStep step = FTUEStep::None;  // if content doesn't set it, Step() does
  bool saveOnCompletingThisStep = false;
  State currentState = State::InActive;
};

class ComponentSequence : public Engine::Tracked {
 public:
  EventList<> OnFinished{1};

  /// Cancels the running component first. Passes `firstStepThisSession` only to the first new component.
  void Start(std::vector<FlowElementComponent*> newComponents, FTUEService& service, FlowElement& element,
             bool firstStepThisSession);
  void Cancel();
  FlowElementComponent* Running() const { return runningComponent.Get(); }

 private:
  void ActivateNextComponent(bool firstStepThisSession);
  void ComponentCompleted(FlowElementComponent* component);

  std::vector<FlowElementComponent*> components;
  std::size_t nextIndex = 0;
  Engine::Ref<FlowElementComponent> runningComponent;
  Engine::Ref<FTUEService> ftueService;
  Engine::Ref<FlowElement> flowElement;
};

/// Runs its components one after another, and then completes. If components wait for levels of the game,
/// LevelIndex() returns the highest of these levels.
class ComplexFlowElement : public FlowElement, public ILevelFlowElement {
 public:
  static void Describe(Engine::Description<ComplexFlowElement>& d) { d.Base<FlowElement>(); }

  int LevelIndex() const override;
  bool SaveOnPassingTheLevel() const override;
  LevelEvent LastLevelEvent() const override;

  void Update() override;

 protected:
  void Activated(bool firstStepThisSession) override;
  void Stopped() override;

 private:
  const ILevelFlowElement* HighestLevelComponent() const;

  ComponentSequence sequence;
  bool waitsForEndOfEventLevel = false;
};

/// Completes a second step, `stepToSave`, and saves it together with the element's own step.
class SaveStepFlowElementComponent : public FlowElementComponent {
 public:
  static void Describe(Engine::Description<SaveStepFlowElementComponent>& d);
  void Save(bool sendTracking) override;

 protected:
  void Activated(bool) override { Restarted(/*skipped=*/false); }
  void Restarted(bool skipped) override;

 private:
  FTUEStep stepToSave = FTUEStep::None;
};

/// Repairs what a restart of the game has interrupted. ReconstructState is called if the FlowElement on the
/// same object is the first that runs after the start of the game.
class FlowStepGameStateReconstructor : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<FlowStepGameStateReconstructor>& d);
  void Created() override;

 protected:
  virtual void ReconstructState() {}

  Engine::Ref<FlowElement> flowElement;
};

/// Skips its element if that would be the first to run after the start of the game. If the next element has
/// this component, it is skipped, too.
class SkipFlowElementOnStateReconstruction : public FlowStepGameStateReconstructor {
 public:
  static void Describe(Engine::Description<SkipFlowElementOnStateReconstruction>& d) {
    d.Base<FlowStepGameStateReconstructor>();
  }

 protected:
  void ReconstructState() override;
};

}  // namespace Vexo::FTUE
