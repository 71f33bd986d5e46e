#pragma once
#include "game/debug/cheats/debug_buttons.h"
#include "game/debug/hud/hud_widget.h"

namespace Quillmoor::Log::Widget {

/// Steers the embedded services: the network, failures, time, the next ad and purchase, support, experiments.
class ServicesWidget : public HUDWidget {
 public:
  static void Describe(Engine::Description<ServicesWidget>& d) {
    d.Base<HUDWidget>().Fields<&ServicesWidget::buttons>();
  }

 protected:
  void Initialize() override;

 private:
  void AddNetworkButtons();
  void AddAwayButtons();
  void AddOutcomeButtons();
  void AddSupportButtons();
  void AddExperimentButtons();

  Engine::Ref<QIV::DebugButtons> buttons;
};

}  // namespace Quillmoor::Log::Widget
