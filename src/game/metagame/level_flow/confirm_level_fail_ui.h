// Tells the player that the level is lost, then offers another try.
#pragma once
#include "engine/animate/animator.h"
#include "engine/ui/text.h"
#include "game/core/i_game_service.h"
#include "game/core/time/duration.h"
#include "game/ui/ui_container.h"

namespace QIV::Gameplay::UI {

class GameplayUI;

/// Closes by itself after a few seconds, or on a tap.
class ConfirmLevelFailUI : public QIV::UI::UIContainer {
 public:
  static void Describe(Engine::Description<ConfirmLevelFailUI>& d);

  using UIContainer::Show;
  void Show(IGameService& game);
  void Update() override;

 protected:
  void Closed() override;

 private:
  void OfferAnotherTry();

  Engine::Ref<Engine::Text> headingFail;
  Engine::Ref<Engine::SceneObject> infinitySymbol;
  Engine::Ref<Engine::Animator> heartAnimator;
  Vexo::Duration timeTillAutoDisappearance{5};

  Engine::Ref<IGameService> gameService;
  Engine::Ref<GameplayUI> gameplayUI;
};

}  // namespace QIV::Gameplay::UI
