// The milestones of the first session, for analytics.
#pragma once
#include "game/core/ids/tutorial_ids.h"
#include "game/tutorial/flow_element.h"

namespace Vexo::FTUE {

/// Never holds up its element.
class DataCortexFlowElementComponent : public FlowElementComponent {
 public:
  enum class State { InactiveAndUndecided, Granted, Denied, Fired };
  static void Describe(Engine::Description<DataCortexFlowElementComponent>& d);

  State CurrentState() const { return currentState; }
  /// The player has followed the step, or dismissed it.
  void UserAccepted();
  void UserCanceled();
  /// Before its turn. Nothing is sent when the player has reported it before.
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
/// Four digits that give the order of the funnel.
std::string_view EventToDataCortexPhylum(DataCortexFTUEEvent event);
std::string_view EventToDataCortexClassName(DataCortexFTUEEvent event);
}  // namespace DataCortexFTUEEventsExtension

class DataCortexFlowElementComponent : public Vexo::FTUE::DataCortexFlowElementComponent {
 public:
  static constexpr std::string_view kingdom = "ftue", grant = "accept", deny = "deny";
  static void Describe(Engine::Description<DataCortexFlowElementComponent>& d);

  /// Once for a player, however often it is called.
  static void FireEvent(DataCortexFTUEEvent eventToSend, std::string_view order = grant);

 protected:
  void SendEvent(bool denied) override { FireEvent(eventToSend, denied ? deny : grant); }

 private:
  DataCortexFTUEEvent eventToSend = DataCortexFTUEEvent::IntroDialogue1;
};

}  // namespace QIV::FTUE
