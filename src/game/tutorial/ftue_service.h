// Runs the tutorials. The children of `flow` are the main flow: one element at a time, in their order. Those
// of `contextual` run whenever their step is started, one after the other.
#pragma once
#include <deque>

#include "game/core/ids/arrow_id.h"
#include "game/player/records/ftue_step_save_data.h"
#include "game/tutorial/flow_element.h"
#include "game/tutorial/ui_arrow_holder.h"

namespace Vexo::FTUE {

class UIFlowElementComponent;

/// ServiceLocator::GetFTUEService() is none in a game without tutorials.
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
  EventList<ArrowID, Engine::Button* /*freed*/> OnArrowDespawning{10};
  EventList<ArrowID> OnArrowDespawned{10};
  EventList<ArrowID, Engine::Button* /*freed*/> OnArrowDeactivated{10};  // its holder was switched off
  /// The next element that is activated is the first since the game has started.
  bool FirstStepThisSession = false;

  Vexo::FTUE::Progress& Progress() { return progress; }
  const Vexo::FTUE::Progress& Progress() const { return progress; }
  Vexo::FTUE::LevelEventHandler& LevelEventHandler() const { return *levelEventHandler; }
  State CurrentState() const { return currentState; }
  /// The first one before the flow has begun, the last one after its end.
  FlowElement& CurrentlyActiveFlowElement() const;
  FTUEStep CurrentlyActiveFTUEFlowStep() const { return CurrentlyActiveFlowElement().Step(); }
  bool IsCurrentlyActiveFlowElementAnimatedAndActive() const;
  /// What shows now comes first.
  const std::deque<FTUEStep>& CurrentAndNextContextuals() const { return currentAndNextContextuals; }
  /// The flow waits for the end of a level, and may speak on the island right after it.
  bool MightShowFTUEToasterInMetagame() const;
  /// Of a daily challenge or a collection event. The main flow is silent meanwhile.
  virtual bool IsInEventLevel() const { return false; }
  virtual bool IsOnIsland() const { return true; }
  virtual bool IsOnline() const { return true; }
  /// Its place in the main flow; -1 when it has none.
  int IndexOf(FTUEStep step) const;
  /// The main flow leads to something that needs the backend or the store, and has to wait for it.
  bool WaitsForService() const;
  /// What the player sees of the tutorials; none while nothing shows.
  const UIFlowElementComponent* ShowingComponent() const;
  /// The script as content has it; also of a template.
  std::vector<FlowElement*> MainFlow() const;
  std::vector<FlowElement*> ContextualElements() const;

  // ---- the flow
  /// After the first load. While a popup is open, the flow begins when that has closed.
  void Initialize();
  void ActivateNextFlowStep();
  /// Back to the element before the current one.
  void RewindOneStep();
  /// That step of the main flow begins again, and those after it up to the current one.
  void RewindTo(FTUEStep step);
  /// The steps of the main flow up to that one are saved unseen.
  void SkipThrough(FTUEStep step);
  /// So are those up to the last one of a level below `currentLevelIndex`.
  void SkipPassedLevels(int currentLevelIndex);
  void RestartFTUEProgress(FTUEStep step) { progress.ResetFTUEStep(step); }

  // ---- the player's record: ftue_service_load.cpp
  FTUEStepSaveData CreateFTUESaveData() const;
  /// The levels below `currentLevelIndex` are passed, and their steps with them.
  void LoadFTUESaveData(const FTUEStepSaveData& data, int currentLevelIndex,
                        bool acceptReloadWithLessProgress);
  void ResetProgress() { LoadFTUESaveData({}, 0, /*acceptReloadWithLessProgress=*/true); }

  // ---- arrows: ftue_service_arrows.cpp
  void RegisterFTUEArrowHolder(UIArrowHolder& holder);
  void DeregisterFTUEArrowHolder(UIArrowHolder& holder);
  /// None unless one is enabled.
  UIArrowHolder* ArrowHolder(ArrowID arrowID) const;
  /// Does nothing without a holder.
  void SetArrowActivate(ArrowID arrowID, bool state, bool despawnImmediatly = false);
  bool IsArrowActiveAndDisplayed(ArrowID arrowID) const;

  void Created() override;
  void Update() override;
  void Destroyed() override;

 private:
  int ElementCount() const { return static_cast<int>(flowElements.size()); }
  FlowElement& Element(int index) const { return *flowElements.at(static_cast<std::size_t>(index)); }
  void CurrentFlowElementCompleted(FlowElement* element);
  void CancelRunningElement();
  void SaveAllFlowSteps(int upToAndIncluding, bool forceSave, bool sendTracking);
  bool IsPassed(int index, int currentLevelIndex) const;
  void ReinitializeOnProgressDataLoaded(int before, State stateBefore, bool acceptReloadWithLessProgress);
  void OnLevelEvent(LevelEvent event, int levelIndex);

  void FTUEStepTriggered(FTUEStep step);
  void FTUEStepCompleted(FTUEStep step);
  void ShowContextualStep();
  void ContextualStepCompleted(FTUEStep step);
  void DropContextualsOfTheLevel();
  void CancelContextuals();

  void SpawnFTUEArrow(UIArrowHolder& holder);
  UIArrowHolder* ShowingHolder(ArrowID arrowID) const;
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
  std::deque<FTUEStep> currentAndNextContextuals;
  std::vector<FTUEStep> delayedContextuals;  // started while input was paused
  GCFree::Dictionary<ArrowID, Engine::Ref<UIArrowHolder>> currentlyAvailableFTUEArrowHolders{5};
  GCFree::Dictionary<ArrowID, Engine::Ref<UIArrowHolder>> currentlyActiveFTUEArrowIDs{5};  // where each shows
};

}  // namespace Vexo::FTUE
