#pragma once
#include "engine/ui/text.h"
#include "game/core/i_game_service.h"
#include "game/debug/cheats/debug_buttons.h"
#include "game/ui/ui_container.h"

namespace QIV::Metagame {

/// The cheat screen for the player's progress: currencies, items, unlimited lives, and a reset.
class MetagameCheatUI : public QIV::UI::UIContainer {
 public:
  static void Describe(Engine::Description<MetagameCheatUI>& d);
  using UIContainer::Show;
  void Show(IGameService& game);

 private:
  void AddButtons();

  Engine::Ref<DebugButtons> container;
  Engine::Ref<Engine::Text> buildInfo;
  Engine::Ref<IGameService> gameService;
  bool initialized = false;
};

}  // namespace QIV::Metagame
