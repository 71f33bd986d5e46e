// Tells the player, once per rest period, that all pets are resting.
#pragma once
#include "engine/animate/animator.h"
#include "engine/ui/text.h"
#include "game/core/time/duration.h"
#include "game/ui/ui_container.h"

namespace QIV::Gameplay::UI {

/// Closes by itself or on a tap. The player can't shoot while it is open.
class UsedPetsInfoUI : public QIV::UI::UIContainer {
 public:
  static void Describe(Engine::Description<UsedPetsInfoUI>& d);

  void Show() override;
  void Leave();
  void Update() override;

 protected:
  void Closed() override;

 private:
  Engine::Ref<Engine::Animator> animator;
  Engine::Ref<Engine::Text> caption;
  Vexo::Duration timeTillAutoDisappearance{3.5f};
};

}  // namespace QIV::Gameplay::UI
