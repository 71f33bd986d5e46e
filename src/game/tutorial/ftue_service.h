// Runs the tutorials. The elements in `flow` are the main flow: they run one after another. The elements in
// `contextual` explain something when it first appears. If several are due, they wait in a queue.
#pragma once
#include <deque>

#include "game/core/ids/arrow_id.h"
#include "game/player/records/ftue_step_save_data.h"
#include "game/tutorial/flow_element.h"
#include "game/tutorial/ui_arrow_holder.h"

namespace Vexo::FTUE {

class UIFlowElementComponent;

/// ServiceLocator::GetFTUEService() returns null in a game without tutorials.
class FTUEService : public SceneBehaviour {
 public:
  enum class State {
    Unavailable,
    Registered,
    UserDataLoaded,
    Initialized,
    Reinitializing,
    ActivatingNextFlowElement,
    FlowElementActive,
    FlowCompleted
  };
  static void Describe(Engine::Description<FTUEService>& d);

  EventList<FTUEService*> OnProgressDataLoaded{10};
  EventList<FTUEService*> OnProgressDataNeedsSaving{1};
  EventList<FTUEService*> OnPreInitialize{10};
  /// A step's toaster, arrow and panel have all closed.
  EventList<FTUEStep> OnUIElementCompleted{10};
  EventList<ArrowID, UIArrowHolder*> OnArrowSpawned{10};
  EventList<ArrowID, Engine::Button* /*target*/> OnArrowDespawning{10};
  EventList<ArrowID> OnArrowDespawned{10};
  EventList<ArrowID, Engine::Button* /*target*/> OnArrowDeactivated{10};  // the arrow's holder was disabled
  /// Whether the next element to be activated is the first since the game started.
  bool FirstStepThisSession = false;

  Vexo::FTUE::Progress& Progress() { return progress; }
  const Vexo::FTUE::Progress& Progress() const { return progress; }
  Vexo::FTUE::LevelEventHandler& LevelEventHandler() const { return *levelEventHandler; }
  State CurrentState() const { return currentState; }
  /// Before the flow has started, returns the first element. After its end, returns the last element.
  FlowElement& CurrentlyActiveFlowElement() const;
  FTUEStep CurrentlyActiveFTUEFlowStep() const { return CurrentlyActiveFlowElement().Step(); }
  bool IsCurrentlyActiveFlowElementAnimatedAndActive() const;
  /// The step that is now on the screen comes first.
  const std::deque<FTUEStep>& CurrentAndNextContextuals() const { return currentAndNextContextuals; }
  /// Whether the flow waits for the end of a level, and may show a toaster on the island right after it.
  bool MightShowFTUEToasterInMetagame() const;
  /// Whether a level of a daily challenge or a collection event runs. The main flow pauses meanwhile.
  virtual bool IsInEventLevel() const { return false; }
  virtual bool IsOnIsland() const { return true; }
  virtual bool IsOnline() const { return true; }
  /// The step's index in the main flow, or -1.
  int IndexOf(FTUEStep step) const;
  /// Whether a step of the main flow waits until the backend can be reached, or until the store is ready.
  bool WaitsForBackendOrStore() const;
  /// The component that the player sees; null when there is none.
  const UIFlowElementComponent* ShowingComponent() const;
  /// Tools also call these two functions on a template, to check the script.
  std::vector<FlowElement*> MainFlow() const;
  std::vector<FlowElement*> ContextualElements() const;

  // ---- the flow
  /// Starts the tutorials (FTUE: first-time user experience). Called when the island is shown for the first
  /// time.
  void Initialize();
  void ActivateNextFlowStep();
  /// Goes back to the element before the current one.
  void RewindOneStep();
  /// Goes back to `step`, and starts it again. Resets all steps from there to the current one.
  void RewindTo(FTUEStep step);
  /// Skips the main flow up to and including `step`, and marks these steps as saved.
  void SkipThrough(FTUEStep step);
  /// Skips the main flow up to and including the last step that belongs to a level below `currentLevelIndex`.
  void SkipStepsOfPassedLevels(int currentLevelIndex);
  void RestartFTUEProgress(FTUEStep step) { progress.ResetFTUEStep(step); }

  // ---- the player's record: ftue_service_load.cpp
  FTUEStepSaveData CreateFTUESaveData() const;
  /// Steps of levels below `currentLevelIndex` count as saved.
  void LoadFTUESaveData(const FTUEStepSaveData& data, int currentLevelIndex,
                        bool acceptReloadWithLessProgress);
  void ResetProgress() {
    LoadFTUESaveData(/*data=*/{}, /*currentLevelIndex=*/0, /*acceptReloadWithLessProgress=*/true);
  }

  // ---- arrows: ftue_service_arrows.cpp
  void RegisterFTUEArrowHolder(UIArrowHolder& holder);
  void DeregisterFTUEArrowHolder(UIArrowHolder& holder);
  /// The enabled holder with this id, or null.
  UIArrowHolder* ArrowHolder(ArrowID arrowID) const;
  /// Shows or hides the arrow. Does nothing if there is no holder with this id.
  void SetArrowActivate(ArrowID arrowID, bool state, bool despawnImmediatly = false);
  bool IsArrowActiveAndDisplayed(ArrowID arrowID) const;

  void Created() override;
  void Update() override;
  void Destroyed() override;

 private:
  int ElementCount() const { return static_cast<int>(flowElements.size()); }
  FlowElement& Element(int index) const { return *flowElements.at(static_cast<std::size_t>(index)); }
  void RegisterListeners();
  void TriggerStartedContextualSteps();
  void StartMainFlowAfterPopups();
  void ActivateFlowElement(int index);
  void CurrentFlowElementCompleted(FlowElement* element);
  void CancelRunningElement();
  void SaveCompletedStepsUpTo(int index);
  void SaveAllFlowSteps(int upToAndIncluding, bool forceSave, bool sendTracking);
  bool BelongsToPassedLevel(int elementIndex, int currentLevelIndex) const;
  void ReinitializeOnProgressDataLoaded(int indexBefore, State stateBefore,
                                        bool acceptReloadWithLessProgress);
  void OnLevelEvent(LevelEvent event, int levelIndex);

  const FlowElement* ActiveContextualElement() const;
  void FTUEStepTriggered(FTUEStep step);
  void FTUEStepCompleted(FTUEStep step);
  void ShowContextualStep();
  void ContextualStepCompleted(FTUEStep step);
  void RemoveQueuedStepsOfLevel();
  void RemoveWaitingStep(FTUEStep step);
  void CancelContextualSteps();

  void SpawnFTUEArrow(UIArrowHolder& holder);
  void HideArrow(ArrowID arrowID, bool immediately);
  UIArrowHolder* HolderOfShownArrow(ArrowID arrowID) const;
  void ArrowGotDespawned(ArrowID arrowID);
  void ArrowHolderGotDeactivated(ArrowID arrowID, Engine::Button* button);

  Engine::Ref<Engine::SceneObject> flow, contextual;
  Engine::Ref<Vexo::FTUE::LevelEventHandler> levelEventHandler;
  Engine::Ref<UIArrowPool> ftueArrowPool;
  Engine::Ref<UICoverButtonPool> ftueCoverButtonPool;

  Vexo::FTUE::Progress progress;
  State currentState = State::Unavailable;
  std::vector<FlowElement*> flowElements;
  int currentFlowElement = -1;
  Engine::Ref<FlowElement> runningElement;  // activated, and neither completed nor cancelled
  GCFree::Dictionary<FTUEStep, FlowElement*> contextuals;
  std::deque<FTUEStep> currentAndNextContextuals;  // the queue; its first step is active
  std::vector<FTUEStep> delayedContextuals;        // started while input was paused
  GCFree::Dictionary<ArrowID, Engine::Ref<UIArrowHolder>> currentlyAvailableFTUEArrowHolders{5};
  // The holders that show an arrow now.
  GCFree::Dictionary<ArrowID, Engine::Ref<UIArrowHolder>> currentlyActiveFTUEArrowIDs{5};
};

}  // namespace Vexo::FTUE
