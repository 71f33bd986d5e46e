// The warning that the hopper is nearly empty: first a text, later an animation of the bubble count.
#pragma once
#include "engine/animate/animator.h"
#include "game/core/scene_behaviour.h"

namespace QIV::Gameplay {

class Hopper;
class Launcher;

namespace UI {

class LowBubbleWarning : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<LowBubbleWarning>& d);
  void Enabled() override;
  void Started() override;

 private:
  void CheckRemainingBubbles();
  void HideAfterWin(bool won);

  int softWarningThreshold = 10, hardWarningThreshold = 5;
  Engine::Ref<Launcher> launcher;
  Engine::Ref<Hopper> hopper;
  Engine::Ref<Engine::SceneObject> warningText;  // its animation hides it again
  Engine::Ref<Engine::Animator> hardWarningAnimator;
};

}  // namespace UI
}  // namespace QIV::Gameplay
