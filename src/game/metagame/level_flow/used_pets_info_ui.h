// Tells, once between two rests, that no pet has anything left to bring.
#pragma once
#include "engine/animate/animator.h"
#include "engine/ui/text.h"
#include "game/core/time/duration.h"
#include "game/ui/ui_container.h"

namespace QIV::Gameplay::UI {

/// Goes by itself, or with a tap. The player can't shoot meanwhile.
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
