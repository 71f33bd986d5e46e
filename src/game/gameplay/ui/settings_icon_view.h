// Hides the settings button while the launcher holds a special bubble or a power-up.
#pragma once
#include "game/core/scene_behaviour.h"
#include "game/gameplay/contracts/i_gameplay_service.h"

namespace QIV::Gameplay::UI {

class SettingsIconView : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<SettingsIconView>& d) { d.Base<Vexo::SceneBehaviour>(); }
  void Created() override;

 private:
  void HideForSpecialBubble(QIV::Gameplay::Charger*) { Object().SetActive(false); }
  void HideForPowerUp(PowerUpRequest) { Object().SetActive(false); }
  void Show() { Object().SetActive(true); }
  void ShowAfterPowerUp(ItemType) { Show(); }
};

}  // namespace QIV::Gameplay::UI
