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
  /// True from the start of the process until the screen closes.
  static bool InStartScreen();

  using UIContainer::Show;
  /// Called after loading. New players who are online go straight on into the game.
  void Show(IGameService& game);
  /// Called by the Play button. Players who haven't won a level yet can't start offline.
  void StartGame();
  /// Called by the Connect button. After the account is linked, the game starts.
  void FacebookConnect();
  void BackButtonPressed() override;

 protected:
  void Closed() override;

 private:
  void EnterGame();
  Engine::Ref<Engine::SceneObject> scenery, playButton, facebookButton;
  Engine::Ref<IGameService> gameService;
};

}  // namespace UI
}  // namespace QIV
