// A tutorial step that rewards the player for building the first upgrade.
#pragma once
#include "game/core/ids/tutorial_ids.h"
#include "game/tutorial/flow_element.h"
#include "game/ui/ui_container.h"

namespace QIV::FTUE {

/// Shows the reward, which the backend grants only once for each account.
class RewardGrantingFlowElement : public Vexo::FTUE::FlowElement {
 public:
  static void Describe(Engine::Description<RewardGrantingFlowElement>& d);
  /// Grants the reward if the player has seen it but never received it. This happens if the game was killed
  /// or the connection broke.
  static void GrantIfOwed();

  void Update() override;

 protected:
  void Activated(bool) override { hasBegun = false; }

 private:
  static void Grant();
  void PopupClosed(Vexo::UIContainer* popup);

  DataCortexFTUEEvent dataCortexTrackingEvent = DataCortexFTUEEvent::None;
  bool hasBegun = false;
};

}  // namespace QIV::FTUE
