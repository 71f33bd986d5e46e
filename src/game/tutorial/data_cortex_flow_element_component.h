// Reports the tutorials' milestones to analytics.
#pragma once
#include "game/core/ids/tutorial_ids.h"
#include "game/tutorial/flow_element.h"

namespace Vexo::FTUE {

/// Reports a milestone when the tutorial reaches this component or, with `onlyFireOnSave`, when its step is
/// saved.
class DataCortexFlowElementComponent : public FlowElementComponent {
 public:
  enum class State { InactiveAndUndecided, Granted, Denied, Fired };
  static void Describe(Engine::Description<DataCortexFlowElementComponent>& d);

  State CurrentState() const { return currentState; }
  /// Called when the player has followed or dismissed the step.
  void UserAccepted();
  void UserCanceled();
  /// Reports the milestone now. Sends nothing if this player has reported it before.
  void Fire();
  void Save(bool sendTracking) override;

 protected:
  void Activated(bool) override { Complete(); }
  void Completed() override;
  virtual void SendEvent(bool denied) = 0;

 private:
  bool onlyFireOnSave = false;
  State currentState = State::InactiveAndUndecided;
};

}  // namespace Vexo::FTUE

namespace QIV::FTUE {

namespace DataCortexFTUEEventsExtension {
/// The event's position among all milestones, in four digits.
std::string_view EventToDataCortexPhylum(DataCortexFTUEEvent event);
std::string_view EventToDataCortexClassName(DataCortexFTUEEvent event);
}  // namespace DataCortexFTUEEventsExtension

class DataCortexFlowElementComponent : public Vexo::FTUE::DataCortexFlowElementComponent {
 public:
  static constexpr std::string_view kingdom = "ftue", grant = "accept", deny = "deny";
  static void Describe(Engine::Description<DataCortexFlowElementComponent>& d);

  /// Reports a milestone, at most once per player.
  static void FireEvent(DataCortexFTUEEvent eventToSend, std::string_view order = grant);

 protected:
  void SendEvent(bool denied) override { FireEvent(eventToSend, denied ? deny : grant); }

 private:
  DataCortexFTUEEvent eventToSend = DataCortexFTUEEvent::IntroDialogue1;
};

}  // namespace QIV::FTUE
