// Turns touches into gestures, and reports these to the game.
#pragma once
#include "engine/ui/ui_events.h"
#include "game/core/listeners/event_list.h"

namespace Vexo::Input {

/// One sample of a gesture. Screen positions are in pixels from the lower left.
class IInputInformation {
 public:
  virtual ~IInputInformation() = default;
  virtual int Finger() const = 0;  // id of the first finger; the same until it is lifted
  /// Whether the finger is on an element of a screen that taps can hit, or on an Engine::Volume in the world.
  virtual bool IsUIInput() const = 0;
  virtual bool IsInteractableUIInput() const = 0;  // over an element that can be pressed
  virtual Engine::Vec3 SingleInputScreenPosition() const = 0;
  virtual Engine::Vec3 SingleInputWorldPosition() const = 0;
  virtual Engine::Vec3 SingleInputLastScreenPosition() const = 0;
  virtual bool WasTopScreenPosition() const = 0;
  virtual float SingleInputHorizontalMoveDelta() const = 0;
  virtual float SingleInputVerticalMoveDelta() const = 0;
  /// How much closer the two fingers have come in this frame; negative if they moved apart.
  virtual float DualInputHorizontalMoveDelta() const = 0;
  /// What lies below the finger, the topmost first.
  virtual const std::vector<Engine::UIHit>& InputRaycastResults() const = 0;
  /// For logs.
  virtual std::string ToString() const = 0;
};
using Gesture = EventList<const IInputInformation&>;

/// What a requester pauses: Pause(this, {.ui = true, .gestures = true}).
struct InputPause {
  bool ui = false;              // buttons and the other controls of screens
  bool cameraMovement = false;  // stops the island's camera, so that the player can't move it
  bool gestures = false;
};

class IEventInput {
 public:
  virtual ~IEventInput() = default;
  virtual Gesture& OnInputBegan() = 0;
  virtual Gesture& OnInputUpdated() = 0;
  virtual Gesture& OnLastingInputReleased() = 0;  // after a press longer than a tap
  virtual Gesture& OnTapInputReleased() = 0;
  virtual Gesture& OnUnpausableTapInputReleased() = 0;  // after a tap or a longer press, also while paused
  virtual Gesture& OnTapAndHold() = 0;
  virtual Gesture& OnMultiTouchInputUpdated() = 0;
  virtual EventList<>& OnBackButtonPressed() = 0;
  /// Called when a second finger or the right mouse button is pressed on the game.
  virtual EventList<>& DebugSwapInput() = 0;
  virtual bool IsPaused() const = 0;
  virtual bool IsPointerOverUIObjectCheckedWithRayTrace() = 0;
  virtual int TouchCount() const = 0;
  /// Begins a gesture for a finger that came down during a pause, when presses are ignored.
  virtual void BeginHeldPress() = 0;
  /// Lasts until the same requester calls UnPause or is destroyed.
  virtual void Pause(const Engine::Tracked* requestingObject, InputPause what) = 0;
  virtual void UnPause(const Engine::Tracked* requestingObject) = 0;
  virtual void PauseUI() = 0;
  virtual void UnPauseUI() = 0;
};

}  // namespace Vexo::Input
