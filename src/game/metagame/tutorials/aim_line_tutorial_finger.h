// The tutorial's finger, which aims in the first level, and a behaviour that keeps an arrow at the launcher.
#pragma once
#include "engine/animate/animator.h"
#include "game/core/input/i_event_input.h"
#include "game/core/scene_behaviour.h"

namespace QIV::FTUE {

/// Shows how to aim. During the step StartLevel1Step5DisplayFinger, the launcher treats this finger as a real
/// touch. The finger disappears when the player touches the screen, and returns if no bubble was shot.
class AimLineTutorialFinger : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<AimLineTutorialFinger>& d);

  /// Whether the finger is visible, and the launcher aims where it points.
  bool IsShowing() const { return showAimLine; }
  Engine::Vec2 CurrentFingerTipUIPosition() const;

  void Update() override;

 private:
  struct FakeInput : Vexo::Input::IInputInformation {
    int Finger() const override { return -1; }
    bool IsUIInput() const override { return false; }
    bool IsInteractableUIInput() const override { return false; }
    Engine::Vec3 SingleInputScreenPosition() const override { return {current, 0}; }
    Engine::Vec3 SingleInputWorldPosition() const override;
    Engine::Vec3 SingleInputLastScreenPosition() const override { return {last, 0}; }
    bool WasTopScreenPosition() const override;
    float SingleInputHorizontalMoveDelta() const override { return current.x - last.x; }
    float SingleInputVerticalMoveDelta() const override { return current.y - last.y; }
    float DualInputHorizontalMoveDelta() const override { return 0; }
    const std::vector<Engine::UIHit>& InputRaycastResults() const override { return hits; }
    std::string ToString() const override { return "the tutorial's finger"; }

    Engine::Vec2 current{0}, last{0};
    std::vector<Engine::UIHit> hits;
  };

  static bool IsFingersTurn();
  static bool MayActivate();
  void Activate();
  void MoveFakeTouch();
  void Deactivate();
  void ActualUserInputBegan(const Vexo::Input::IInputInformation& info);

  Engine::Ref<Engine::SceneObject> fingerTip, animatorHolder;
  Engine::Ref<Engine::Animator> animator;
  std::string showAnimationBool = "Show";
  bool showAimLine = false;
  FakeInput fakeInputInfo;
};

}  // namespace QIV::FTUE

namespace QIV::UI {

/// Keeps its object just above the launcher. If the object has a UIArrowHolder, it only moves while the
/// holder has an arrow.
class RepositionOnLauncher : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<RepositionOnLauncher>& d) { d.Base<Vexo::SceneBehaviour>(); }
  void LateUpdate() override;
};

}  // namespace QIV::UI
