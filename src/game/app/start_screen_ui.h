// The start screen, with Play and Connect.
#pragma once
#include "game/ui/ui_container.h"

namespace QIV {

class IGameService;

namespace UI {

class StartScreenUI : public UIContainer {
 public:
  static void Describe(Engine::Description<StartScreenUI>& d) {
    using S = StartScreenUI;
    d.Base<UIContainer>()
        .Fields<&S::scenery, &S::playButton, &S::facebookButton>()
        .Operations<&S::StartGame, &S::FacebookConnect>();
  }
  /// From the start of the process until the screen closes.
  static bool InStartScreen();

  using UIContainer::Show;
  /// After loading. For a new player who is online it starts the game by itself.
  void Show(IGameService& game);
  /// From the button. Offline it needs a player who is past the first level.
  void StartGame();
  /// From the button. A player whose account is linked by it goes on into the game.
  void FacebookConnect();
  void BackButtonPressed() override;

 protected:
  void Closed() override;

 private:
  Engine::Ref<Engine::SceneObject> scenery, playButton, facebookButton;
  Engine::Ref<IGameService> gameService;
};

}  // namespace UI
}  // namespace QIV
