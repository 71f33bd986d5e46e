// An input service for robots: touches come from code instead of a screen.
#pragma once
#include "game/core/input/event_input_lists.h"

namespace QIV::Debug {

// Turns calls from code into the input events that the game listens to: a touch sets the finger
// count, then goes to the listeners of one gesture. A shot takes a press, a move and a lift, in
// that order. Pauses are only recorded here and don't hold back touches, so callers must ask
// IsPaused() first, as RobotPlayer::Ready() does.
class RobotHand : public Engine::Tracked, public Vexo::Input::EventInputLists {
 public:
  using Info = Vexo::Input::IInputInformation;
  /// Positions are in world space.
  void Press(Engine::Vec3 at) { SendTouch(onInputBegan, at, /*fingers=*/1); }
  void Move(Engine::Vec3 to) { SendTouch(onInputUpdated, to, /*fingers=*/1); }
  void Lift(Engine::Vec3 at) { SendTouch(onLastingInputReleased, at, /*fingers=*/0); }
  /// Lifts the finger over the HUD, soon after it was put down.
  void FlickOntoHud(Engine::Vec3 at) { SendTouch(onTapInputReleased, at, /*fingers=*/0, /*onHud=*/true); }

  /// Puts a second finger down, which swaps the bubbles.
  void Swap() { DebugSwapInput().CallListeners(); }

  bool IsPaused() const override { return !pausedBy.empty(); }
  bool IsPointerOverUIObjectCheckedWithRayTrace() override { return false; }
  int TouchCount() const override { return touches; }
  void BeginHeldPress() override {}
  void Pause(const Engine::Tracked* by, Vexo::Input::InputPause) override {
    // Removing the old entry first keeps one entry per object, so after two pauses by the same
    // object a single UnPause() ends its pause.
    UnPause(by);
    pausedBy.emplace_back(by);
  }
  void UnPause(const Engine::Tracked* by) override {
    // Also clears out references that have become empty, whoever calls this.
    std::erase_if(pausedBy, [by](const auto& other) { return !other || other.Get() == by; });
  }
  void PauseUI() override {}
  void UnPauseUI() override {}

 private:
  struct Touch : Info {
    Touch(Engine::Vec3 at, bool onHud) : at(at), onHud(onHud) {}
    int Finger() const override { return 0; }
    bool IsUIInput() const override { return onHud; }
    bool IsInteractableUIInput() const override { return false; }
    // Screen and world positions are the same world-space point, as no screen is involved.
    Engine::Vec3 SingleInputScreenPosition() const override { return at; }
    Engine::Vec3 SingleInputWorldPosition() const override { return at; }
    Engine::Vec3 SingleInputLastScreenPosition() const override { return at; }
    bool WasTopScreenPosition() const override { return false; }
    float SingleInputHorizontalMoveDelta() const override { return 0; }
    float SingleInputVerticalMoveDelta() const override { return 0; }
    float DualInputHorizontalMoveDelta() const override { return 0; }
    const std::vector<Engine::UIHit>& InputRaycastResults() const override { return noHits; }
    std::string ToString() const override { return "a robot's finger"; }
    Engine::Vec3 at;
    bool onHud;
    std::vector<Engine::UIHit> noHits;
  };
  void SendTouch(Vexo::Input::Gesture& gesture, Engine::Vec3 at, int fingers, bool onHud = false) {
    // Set before the listeners run, so that one that asks TouchCount() during a lift already gets
    // 0.
    touches = fingers;
    // The touch is a temporary that ends with this call, so listeners must copy what they want to
    // keep.
    gesture.CallListeners(Touch(at, onHud));
  }

  std::vector<Engine::Ref<const Engine::Tracked>> pausedBy;
  int touches = 0;
};

}  // namespace QIV::Debug
