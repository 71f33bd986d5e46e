// Steps that belong to a level. Content counts levels from 1, but `levelIndex` counts from 0.
#pragma once
#include "game/tutorial/flow_element.h"

namespace Vexo::FTUE {

/// Runs the components in its child "PregameScreen" when the pre-game screen of its level opens, and those in
/// "LevelStart" when the level starts. Stays active after a loss, and completes when the level is won.
class LevelFlowElement : public FlowElement, public ILevelFlowElement {
 public:
  enum class LevelState {
    Inactive,
    Activated,
    PregameScreen,
    PregameScreenCompleted,
    LevelStart,
    LevelStartCompleted,
    LevelFinishedWin,
    LevelFinishedLost
  };
  static void Describe(Engine::Description<LevelFlowElement>& d);

  int LevelIndex() const override { return levelNo - 1; }
  bool SaveOnPassingTheLevel() const override { return SaveOnCompletingThisStep(); }
  LevelEvent LastLevelEvent() const override { return LevelEvent::LevelRestartedToPreGameScreen; }
  bool HasActiveAnimatedFtueView() const;

 protected:
  void Activated(bool firstStepThisSession) override;
  void Stopped() override { sequence.Cancel(); }
  void OnLevelEvent(LevelEvent event, int levelIndex);

 private:
  void EnterState(LevelState state);
  void ComponentsFinished();

  int levelNo = 1;
  bool restartWhenLevelFailed = true;
  bool explainsOnce = false;  // after a loss, doesn't run the components in "LevelStart" again
  bool hasExplained = false;  // whether these components have finished
  LevelState currentLevelState = LevelState::Inactive;
  ComponentSequence sequence;
};

/// Whether a level that is won sends this event.
constexpr bool IsPartOfWin(LevelEvent event) { return event < LevelEvent::LevelLostPostGameScreen; }

/// Completes when its event is fired for the level `levelNumber`.
class WaitForLevelEventFlowElement : public FlowElement, public ILevelFlowElement {
 public:
  static void Describe(Engine::Description<WaitForLevelEventFlowElement>& d);

  int LevelIndex() const override { return levelNumber - 1; }
  bool SaveOnPassingTheLevel() const override;
  LevelEvent LastLevelEvent() const override { return eventToWaitFor; }

 protected:
  void Activated(bool firstStepThisSession) override;

 private:
  void OnLevelEvent(int levelIndex);

  LevelEvent eventToWaitFor = LevelEvent::LevelStarted;
  int levelNumber = 1;
};

/// Does the same as one component of an element.
class WaitForLevelEventFlowElementComponent : public FlowElementComponent, public ILevelFlowElement {
 public:
  static void Describe(Engine::Description<WaitForLevelEventFlowElementComponent>& d);

  int LevelIndex() const override { return levelNumber - 1; }
  bool SaveOnPassingTheLevel() const override { return IsPartOfWin(eventToWaitFor); }
  LevelEvent LastLevelEvent() const override { return eventToWaitFor; }

 protected:
  void Activated(bool firstStepThisSession) override;
  void Completed() override { waiting = false; }
  void Canceled() override { waiting = false; }

 private:
  void OnLevelEvent(int levelIndex);

  LevelEvent eventToWaitFor = LevelEvent::LevelStarted;
  // If true, the component completes immediately when it belongs to the first step of the session.
  bool forceTriggerOnHardRestart = false;
  int levelNumber = 1;  // negative: any
  bool waiting = false;
};

}  // namespace Vexo::FTUE

namespace QIV::FTUE {

class LevelFlowElement : public Vexo::FTUE::LevelFlowElement {
 public:
  static void Describe(Engine::Description<LevelFlowElement>& d);

 protected:
  void Activated(bool firstStepThisSession) override;

 private:
  bool executeLevelStartedEventInstantlyAfterActivation = false;  // for steps that begin during a level
};

}  // namespace QIV::FTUE
