// The start screen, with Play.
#pragma once
#include "game/ui/ui_container.h"

namespace QIV {

class IGameService;

namespace UI {

class StartScreenUI : public UIContainer {
 public:
  static void Describe(Engine::Description<StartScreenUI>& d) {
    d.Base<UIContainer>().Operations<&StartScreenUI::StartGame>();
  }
  using UIContainer::Show;
  void Show(IGameService& game);
  /// From the button.
  void StartGame();
  void BackButtonPressed() override;

 private:
  Engine::Ref<IGameService> gameService;
};

}  // namespace UI
}  // namespace QIV
