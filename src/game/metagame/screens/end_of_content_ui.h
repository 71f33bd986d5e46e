// The screen that the play button opens when all levels are won.
#pragma once
#include "engine/ui/control.h"
#include "engine/ui/image.h"
#include "game/metagame/pets/pet_ui_display.h"
#include "game/ui/ui_container.h"

namespace QIV::Metagame::UI {

/// A message with a button, and perhaps a pet. The texts are set in EndOfContentUI.tree.
class EndOfContentUI : public Vexo::UIContainer {
 public:
  static void Describe(Engine::Description<EndOfContentUI>& d);

  void Show() override;
  void ShowPopupFromQueue() override { Show(); }
  float PhysicalThickness() const override { return physicalThickness; }
  void Created() override;

 protected:
  void Closed() override;

 private:
  void OnConfirm();

  float physicalThickness = 2;
  Engine::Ref<QIV::UI::PetUIDisplay> petUIDisplay;  // may be null
  Engine::Ref<Engine::Image> fallbackImage;
  Backend::Data::PetData::PetId petToDisplay{54};
  Engine::Ref<Engine::Button> confirmButton;
};

}  // namespace QIV::Metagame::UI
