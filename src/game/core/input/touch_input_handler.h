// Turns touches into gestures, once a frame.
#pragma once
#include "engine/input/input.h"
#include "game/core/input/event_input_lists.h"
#include "game/core/scene_behaviour.h"

namespace QIV::Input {

/// Describes a gesture to the listeners. The object is reused in each frame, so copy what you need.
class InputInformation : public Vexo::Input::IInputInformation {
 public:
  int Finger() const override { return finger; }
  bool IsUIInput() const override { return isUIInput; }
  bool IsInteractableUIInput() const override { return isInteractableUIInput; }
  Engine::Vec3 SingleInputScreenPosition() const override { return {currentScreenPosition[0], 0}; }
  Engine::Vec3 SingleInputWorldPosition() const override;
  Engine::Vec3 SingleInputLastScreenPosition() const override { return {lastScreenPosition[0], 0}; }
  bool WasTopScreenPosition() const override;
  float SingleInputHorizontalMoveDelta() const override { return moveDelta[0].x; }
  float SingleInputVerticalMoveDelta() const override { return moveDelta[0].y; }
  float DualInputHorizontalMoveDelta() const override;
  const std::vector<Engine::UIHit>& InputRaycastResults() const override { return inputRaycastResults; }
  std::string ToString() const override;

 private:
  friend class TouchInputHandler;
  int finger = 0;
  float currentPressTime = 0;
  Engine::Vec2 currentScreenPosition[2]{}, lastScreenPosition[2]{}, moveDelta[2]{};
  bool isUIInput = false, isInteractableUIInput = false;
  std::vector<Engine::UIHit> inputRaycastResults;
};

/// The input service. It reports no gestures while they are paused or the loading screen is active.
class TouchInputHandler : public Vexo::SceneBehaviour, public Vexo::Input::EventInputLists {
 public:
  static void Describe(Engine::Description<TouchInputHandler>& d) {
    d.Base<Vexo::SceneBehaviour>().Order(-100);
  }

  bool IsPaused() const override { return paused; }
  int TouchCount() const override { return static_cast<int>(Engine::Input::Touches().size()); }
  void BeginHeldPress() override;
  bool IsPointerOverUIObjectCheckedWithRayTrace() override;
  void Pause(const Engine::Tracked* requestingObject, Vexo::Input::InputPause what) override;
  void UnPause(const Engine::Tracked* requestingObject) override;
  void PauseUI() override;
  void UnPauseUI() override;
  const std::vector<Engine::Ref<const Engine::Tracked>>& PauseRequesters() const {
    return pauseRequesterList;
  }

  void Created() override;
  void Update() override;

 private:
  bool IsPointerOverInteractableUIObject() const;
  void EndPausesOfDestroyedRequesters();
  void EndUIPause(const Engine::Tracked* requestingObject);
  /// Ends the pause of UI, camera and gestures.
  void Resume();
  void CallBackButtonListeners();
  /// Reports the gestures of one finger, and then those of two.
  void CheckForInputAndUpdateListeners();
  void ReportOneFingerGesture();
  /// Called in each frame in which the finger stays where it is.
  void ReportStillFinger();
  void BeginPress();
  void UpdatePress();
  void EndPress();
  /// Whether a finger is down, and its gesture is reported in each frame.
  bool IsPressReported() const { return startTrackingSingleInputDirection; }
  void ReportTwoFingerGesture();
  void BeginTwoFingerGesture();
  void UpdateTwoFingerGesture();
  void EndTwoFingerGesture();
  /// Whether two fingers are down, and their gesture is reported in each frame.
  bool IsTwoFingerGestureReported() const { return startTrackingMultiInputDirection; }
  void CallSwapListeners();
  /// Whether the pixel shows the game itself, and not a button or another part of a screen.
  bool IsOnGame(Engine::Vec2 pixel);
  void CallUnpausableReleaseListeners();
  void UpdateCurrentInputInformation();
  void UpdateLastScreenPosition();
  /// Finds out what lies below the finger.
  void UpdateHits();
  void ResetPress();
  /// Calls the gesture's listeners, but not while the loading screen or the spinner is visible.
  void CallUnlessLoading(Vexo::Input::Gesture& gesture);

  InputInformation currentInputInformation;
  /// See IsPressReported and IsTwoFingerGestureReported.
  bool startTrackingSingleInputDirection = false, startTrackingMultiInputDirection = false;
  bool isPrimaryDown = false;
  bool paused = false;                  // whether gestures are paused
  std::vector<Engine::UIHit> swapHits;  // a buffer of IsOnGame
  /// Those who have paused anything, and those who have paused the UI.
  std::vector<Engine::Ref<const Engine::Tracked>> pauseRequesterList, uiPauseRequesters;
};

}  // namespace QIV::Input
