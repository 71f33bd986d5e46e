#include "game/metagame/islands/action_delay_progressbar_view.h"

#include <glm/geometric.hpp>

#include "engine/input/input.h"
#include "game/core/time/time.h"

namespace com::kvib::qiv::view {

ENGINE_REGISTER(ActionDelayProgressbarView);

void ActionDelayProgressbarView::Describe(Engine::Description<ActionDelayProgressbarView>& d) {
  using Self = ActionDelayProgressbarView;
  d.Base<UIContainer>().Fields<&Self::progressbar, &Self::offsetTransform, &Self::viewRoot>();
}

void ActionDelayProgressbarView::Show(const Countdown& newCountdown, const Engine::Listener<bool>& onDone) {
  Show();
  countdown = newCountdown;
  completionCallback = onDone;
  isCountdownActive = true;
  secondsHeld = 0;
  const auto touches = Engine::Input::Touches();
  startPosition = touches.empty() ? Engine::Input::MousePosition() : touches[0].position;
  viewRoot->SetActive(false);  // Update shows the bar after countdown.initialWait
  progressbar->SetFill(0);
  // Converts pixels to units of the canvas, whose origin is in the middle of the screen.
  offsetTransform->GetTransform().SetLocalPosition(
      {countdown.screenPosition / canvas->PixelsPerUnit() - canvas->Size() / 2.f, 0});
}

void ActionDelayProgressbarView::Update() {
  if (!isCountdownActive) return;
  secondsHeld += Vexo::Time::DeltaTime();
  const float secondsCharged = secondsHeld - countdown.initialWait;
  if (secondsCharged >= countdown.chargeDuration) return CloseView(/*success=*/true);
  if (countdown.inputType == ActionDelayInputType::TapAndHold && PressHasEnded())
    return CloseView(/*success=*/false);
  if (secondsCharged <= 0) return;
  viewRoot->SetActive(true);
  progressbar->SetFill(secondsCharged / countdown.chargeDuration);
}

bool ActionDelayProgressbarView::PressHasEnded() const {
  using Phase = Engine::Touch::Phase;
  const auto touches = Engine::Input::Touches();
  return touches.size() != 1 || touches[0].phase == Phase::Ended || touches[0].phase == Phase::Canceled ||
         glm::distance(touches[0].position, startPosition) > TOUCH_MOVE_THRESHOLD;
}

void ActionDelayProgressbarView::CloseView(bool success) {
  InstantClose();
  completionCallback(success);
}

// Only the topmost popup can close. The new popup isn't on the stack yet, so the bar can still close.
void ActionDelayProgressbarView::PopupOpenedOnTop(UIContainer& popup) {
  UIContainer::PopupOpenedOnTop(popup);
  if (isCountdownActive) CloseView(/*success=*/false);
}

void ActionDelayProgressbarView::Closed() {
  isCountdownActive = false;
  UIContainer::Closed();
}

}  // namespace com::kvib::qiv::view
