// The start screen, with Play.
#pragma once
#include "game/ui/ui_container.h"

namespace QIV {

class IGameService;

namespace UI {

class StartScreenUI : public UIContainer {
 public:
  static void Describe(Engine::Description<StartScreenUI>& d) {
    d.Base<UIContainer>().Fields<&StartScreenUI::playButton>().Operations<&StartScreenUI::StartGame>();
  }
  using UIContainer::Show;
  /// After loading. For a new player who is online it starts the game by itself.
  void Show(IGameService& game);
  void ShowWithButtons(IGameService& game);
  /// From the button. Offline it needs a player who is past the first level.
  void StartGame();
  void BackButtonPressed() override;

 private:
  Engine::Ref<Engine::SceneObject> playButton;
  Engine::Ref<IGameService> gameService;
};

}  // namespace UI
}  // namespace QIV
