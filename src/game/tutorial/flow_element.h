// The pieces of the tutorials' script. An element stands for one step; its components do the work.
//
// They all stay on the lists that they listen to, and look at their own state when they are called: one may
// end and begin again within a single call of a list.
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
  /// Its element is saved. It may never have been activated.
  virtual void Save(bool sendTracking);
  /// It means nothing once the level in which it was started is over.
  virtual bool EndsWithTheLevel() const { return false; }

 protected:
  virtual void Activated(bool firstStepThisSession) = 0;
  virtual void Completed() {}
  virtual void Restarted(bool skipped);
  virtual void Canceled() {}

  Engine::Ref<FTUEService> ftueService;
  Engine::Ref<FlowElement> flowElement;
};

/// Starts its step, and completes with it. One that is switched off is skipped.
class FlowElement : public SceneBehaviour {
 public:
  enum class State { InActive, Active, CompletedOnActivation, CompletedOnProgressCallback, Completed };
  static void Describe(Engine::Description<FlowElement>& d);

  EventList<> OnCompleted{1};
  /// Before it looks whether its step is complete: the moment to repair what a restart has interrupted.
  EventList<> OnStepIsActivatedAsFirstInSession{1};

  /// The one that its object is named after, unless content gives another.
  FTUEStep Step() const;
  bool SaveOnCompletingThisStep() const { return saveOnCompletingThisStep; }
  State CurrentState() const { return currentState; }

  void Activate(FTUEService& service, bool firstStepThisSession);
  /// The step keeps its state.
  void Cancel();
  void SaveComponents(bool sendTracking);
  /// Those on its object and below, in their order.
  std::vector<FlowElementComponent*> Components() const;

 protected:
  virtual void Activated(bool /*firstStepThisSession*/) {}
  /// It was active, and has completed or was cancelled.
  virtual void Stopped() {}
  void Complete();
  bool IsActive() const { return currentState == State::Active; }

  Engine::Ref<FTUEService> ftueService;

 private:
  void FTUEStepCompleted(FTUEStep completed);
  void EndAs(State state);

  mutable FTUEStep step = FTUEStep::None;  // the name is looked up once
  bool saveOnCompletingThisStep = false;
  State currentState = State::InActive;
};

/// Runs components one after the other.
class ComponentSequence : public Engine::Tracked {
 public:
  /// The last one has completed.
  EventList<> OnFinished{1};

  /// Cancels what runs. Only the first component hears of `firstStepThisSession`.
  void Start(std::vector<FlowElementComponent*> list, FTUEService& service, FlowElement& element,
             bool firstStepThisSession);
  void Cancel();
  FlowElementComponent* Running() const { return running.Get(); }

 private:
  void ActivateNextComponent(bool firstStepThisSession);
  void ComponentCompleted(FlowElementComponent* component);

  std::vector<FlowElementComponent*> components;
  std::size_t next = 0;
  Engine::Ref<FlowElementComponent> running;
  Engine::Ref<FTUEService> ftueService;
  Engine::Ref<FlowElement> flowElement;
};

/// Completes when the last of its components has. It belongs to the highest level that one of them waits for.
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
  const ILevelFlowElement* LevelComponent() const;

  ComponentSequence sequence;
  bool waitsForEndOfEventLevel = false;
};

/// Completes a further step, and saves it with its element.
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

/// Repairs the progress when its element is the first one after a start of the game.
class FlowStepGameStateReconstructor : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<FlowStepGameStateReconstructor>& d);
  void Created() override;

 protected:
  virtual void ReconstructState() {}

  Engine::Ref<FlowElement> flowElement;
};

/// The game never starts with this element: it is skipped, and the next one counts as the first.
class SkipFlowElementOnStateReconstruction : public FlowStepGameStateReconstructor {
 public:
  static void Describe(Engine::Description<SkipFlowElementOnStateReconstruction>& d) {
    d.Base<FlowStepGameStateReconstructor>();
  }

 protected:
  void ReconstructState() override;
};

}  // namespace Vexo::FTUE
