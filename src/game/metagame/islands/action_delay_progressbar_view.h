// The small bar that fills while the player holds a finger on something.
#pragma once
#include "engine/ui/image.h"
#include "game/ui/ui_container.h"

namespace com::kvib::qiv::view {

/// With TapAndHold, the progress bar closes early when the finger lifts or moves, or a second finger touches
/// the screen.
enum class ActionDelayInputType { None = 0, TapAndHold = 1 };

class ActionDelayProgressbarView : public QIV::UI::UIContainer {
 public:
  static constexpr float TOUCH_MOVE_THRESHOLD = 10;  // pixels
  struct Countdown {
    float initialWait = 0, chargeDuration = 0;  // seconds until the bar appears, and then until it is full
    Engine::Vec2 screenPosition{0};
    ActionDelayInputType inputType = ActionDelayInputType::None;
  };
  static void Describe(Engine::Description<ActionDelayProgressbarView>& d);

  /// Calls `onDone` with true when the bar is full, or with false when the countdown is cancelled.
  void Show(const Countdown& countdown, const Engine::Listener<bool>& onDone);
  using UIContainer::Show;
  bool IsCountdownActive() const { return isCountdownActive; }
  void CloseView(bool success);

  void Update() override;
  void PopupOpenedOnTop(UIContainer& popup) override;

 protected:
  void Closed() override;

 private:
  bool PressHasEnded() const;

  Engine::Ref<Engine::Image> progressbar;
  Engine::Ref<Engine::SceneObject> offsetTransform, viewRoot;

  Countdown countdown;
  Engine::Listener<bool> completionCallback;
  bool isCountdownActive = false;
  float secondsHeld = 0;
  Engine::Vec2 startPosition{0};
};

}  // namespace com::kvib::qiv::view
