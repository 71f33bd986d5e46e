// Opens the cheat screens, in debug builds only.
#pragma once
#include "game/core/i_game_service.h"
#include "game/core/scene_behaviour.h"
#include "game/gameplay/ui/gameplay_ui.h"

namespace QIV {

/// Opens a cheat screen when a cheat button is tapped.
class CheatScreens : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<CheatScreens>& d) { d.Base<Vexo::SceneBehaviour>(); }
  /// During a level, opens the cheats for it, otherwise those for the player's progress.
  static void ShowForCurrentScreen();
  void Started() override;

 private:
  static void Show(Gameplay::UI::GameplayUI::CheatMenu menu);
};

/// Shows a cheat button in debug builds only.
class CheatButtonEnabler : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<CheatButtonEnabler>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&CheatButtonEnabler::cheatButton>();
  }
  void Enabled() override;

 private:
  Engine::Ref<Engine::SceneObject> cheatButton;
};

}  // namespace QIV
