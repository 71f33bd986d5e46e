// The listener lists of IEventInput, shared by TouchInputHandler and RobotHand.
#pragma once
#include "game/core/input/i_event_input.h"

namespace Vexo::Input {

// Holds the lists and hands out references to them, so listeners and the derived class work on the
// same objects. It stays abstract: pausing, touch counting and BeginHeldPress are left to the
// derived class, which can call the protected lists directly.
class EventInputLists : public IEventInput {
 public:
  Gesture& OnInputBegan() override { return onInputBegan; }
  Gesture& OnInputUpdated() override { return onInputUpdated; }
  Gesture& OnLastingInputReleased() override { return onLastingInputReleased; }
  Gesture& OnTapInputReleased() override { return onTapInputReleased; }
  Gesture& OnUnpausableTapInputReleased() override { return onUnpausableTapInputReleased; }
  Gesture& OnTapAndHold() override { return onTapAndHold; }
  Gesture& OnMultiTouchInputUpdated() override { return onMultiTouchInputUpdated; }
  EventList<>& OnBackButtonPressed() override { return onBackButtonPressed; }
  EventList<>& DebugSwapInput() override { return onSwapPressed; }  // for players, too, despite its name

 protected:
  // The numbers are initial capacities, not limits on listeners. The references returned above are
  // valid only while this object lives.
  Gesture onInputBegan{5}, onInputUpdated{5}, onLastingInputReleased{5}, onTapInputReleased{5},
      onUnpausableTapInputReleased{3}, onTapAndHold{5}, onMultiTouchInputUpdated{5};
  EventList<> onBackButtonPressed{5}, onSwapPressed{5};
};

}  // namespace Vexo::Input
