#include "game/core/input/touch_input_handler.h"

#include <glm/geometric.hpp>

#include "engine/render/camera.h"
#include "engine/render/screen.h"
#include "engine/scene/frame.h"
#include "engine/ui/control.h"
#include "engine/ui/event_trigger.h"
#include "game/core/camera/camera_service.h"
#include "game/core/camera/smooth_orbit_camera.h"
#include "game/core/loading/i_loading_screen.h"
#include "game/core/service_locator.h"
#include "game/util/string_extension.h"
#include "platform/prompt.h"

namespace QIV::Input {

using Engine::Touch;
using Engine::Vec2;
using Engine::Vec3;

ENGINE_REGISTER(TouchInputHandler);

namespace {

constexpr float maximumTapLength = 0.3f;  // seconds; time counts double while the finger doesn't move

/// Whether there is exactly one touch, in this phase.
bool SingleTouchIs(Touch::Phase phase) {
  const auto touches = Engine::Input::Touches();
  return touches.size() == 1 && touches[0].phase == phase;
}
/// Whether there are exactly two touches, and at least one of them is in this phase.
bool EitherOfTwoTouchesIs(Touch::Phase phase) {
  const auto touches = Engine::Input::Touches();
  return touches.size() == 2 && (touches[0].phase == phase || touches[1].phase == phase);
}

/// Unlike LoadingScreenOrSpinnerIsActive, ignores the spinner.
bool LoadingScreenIsActive() {
  const auto* screen = ServiceLocator::GetLoadingScreen();
  return screen && screen->IsActive();
}
bool LoadingScreenOrSpinnerIsActive() {
  const auto* screen = ServiceLocator::GetLoadingScreen();
  return screen && (screen->IsActive() || screen->IsSpinnerActive());
}

SmoothOrbitCamera* OrbitCamera() {
  const CameraService* service = ServiceLocator::GetCameraService();
  return service ? service->OrbitCamera() : nullptr;
}

/// Keeps the player from turning or zooming the island's camera. With `stopsMovement`, also stops a movement
/// that is under way.
void PauseOrbitCamera(bool stopsMovement) {
  SmoothOrbitCamera* orbit = OrbitCamera();
  if (!orbit) return;
  orbit->SetUsable(false);
  orbit->SetUserZoom(false);
  if (stopsMovement) orbit->SetEnabled(false);
}

using Requesters = std::vector<Engine::Ref<const Engine::Tracked>>;

void AddOnce(Requesters& requesters, const Engine::Tracked* requestingObject) {
  const Engine::Ref<const Engine::Tracked> requester(requestingObject);
  if (std::ranges::find(requesters, requester) == requesters.end()) requesters.push_back(requester);
}

}  // namespace

Vec3 InputInformation::SingleInputWorldPosition() const {
  const Engine::Camera* camera = ServiceLocator::GetMainCamera();
  return camera ? camera->ScreenToWorld(SingleInputScreenPosition()) : Vec3(0);
}
bool InputInformation::WasTopScreenPosition() const {
  return currentScreenPosition[0].y > static_cast<float>(Engine::Screen::Height() / 2);
}
float InputInformation::DualInputHorizontalMoveDelta() const {
  const Vec2 previousPositions[] = {currentScreenPosition[0] - moveDelta[0],
                                    currentScreenPosition[1] - moveDelta[1]};
  return glm::distance(previousPositions[0], previousPositions[1]) -
         glm::distance(currentScreenPosition[0], currentScreenPosition[1]);
}

std::string InputInformation::ToString() const {
  using Vexo::StringExtension::ToText;
  const auto bothToText = [](const Vec2(&vectors)[2]) {
    return ToText(vectors[0]) + ' ' + ToText(vectors[1]);
  };
  return "currentScreenPosition: " + bothToText(currentScreenPosition) +
         ", currentPressTime: " + ToText(currentPressTime) +
         ", lastScreenPosition: " + bothToText(lastScreenPosition) + ", moveDelta: " + bothToText(moveDelta) +
         ", SingleInputHorizontalMoveDelta: " + ToText(SingleInputHorizontalMoveDelta()) +
         ",SingleInputVerticalMoveDelta: " + ToText(SingleInputVerticalMoveDelta()) +
         ", DualInputHorizontalMoveDelta: " + ToText(DualInputHorizontalMoveDelta()) +
         ",  SingleInputWorldPosition: " + ToText(SingleInputWorldPosition()) +
         ", IsUIInput: " + ToText(isUIInput) + ", IsInteractableUIInput: " + ToText(isInteractableUIInput);
}

void TouchInputHandler::Created() { ServiceLocator::SetInputService(this); }

void TouchInputHandler::Update() {
  EndPausesOfDestroyedRequesters();
  // A prompt blocks the game's input even in the frames before its window opens.
  if (Engine::UIEvents::Modal() || Platform::Prompts::Current()) return;
  CallBackButtonListeners();
  if (!paused && TouchCount() > 0) CheckForInputAndUpdateListeners();
  if (!paused) CallSwapListeners();  // even without a touch, as the right mouse button swaps bubbles, too
  CallUnpausableReleaseListeners();
}

void TouchInputHandler::CallBackButtonListeners() {
  if (Engine::UIEvents::Enabled() && Engine::Input::WentDown(Engine::Key::Escape) &&
      !LoadingScreenOrSpinnerIsActive())
    onBackButtonPressed.CallListeners();
}

void TouchInputHandler::CheckForInputAndUpdateListeners() {
  UpdateCurrentInputInformation();
  ReportOneFingerGesture();
  ReportTwoFingerGesture();
}

void TouchInputHandler::ReportOneFingerGesture() {
  if (isPrimaryDown && SingleTouchIs(Touch::Phase::Stationary)) ReportStillFinger();
  if (SingleTouchIs(Touch::Phase::Began)) BeginPress();
  if (IsPressReported()) UpdatePress();  // also in the frame in which the press begins
  if (SingleTouchIs(Touch::Phase::Ended)) EndPress();
}

void TouchInputHandler::ReportStillFinger() {
  UpdateLastScreenPosition();
  UpdateHits();
  // While the finger doesn't move, time counts double, so that a press becomes long sooner. This line adds
  // the frame once, and ReportOneFingerGesture then calls UpdatePress, which adds it again.
  currentInputInformation.currentPressTime += Engine::Frame::Delta();
  CallUnlessLoading(onTapAndHold);
}

void TouchInputHandler::BeginPress() {
  isPrimaryDown = true;
  UpdateLastScreenPosition();
  UpdateHits();
  currentInputInformation.currentPressTime = 0;
  if (LoadingScreenOrSpinnerIsActive()) return;
  onInputBegan.CallListeners(currentInputInformation);
  startTrackingSingleInputDirection = true;  // from now on, UpdatePress is called
}

void TouchInputHandler::UpdatePress() {
  currentInputInformation.currentPressTime += Engine::Frame::Delta();
  UpdateHits();
  CallUnlessLoading(onInputUpdated);
}

void TouchInputHandler::EndPress() {
  isPrimaryDown = false;
  startTrackingSingleInputDirection = false;
  UpdateHits();
  const bool isTap = currentInputInformation.currentPressTime <= maximumTapLength;
  CallUnlessLoading(isTap ? onTapInputReleased : onLastingInputReleased);
  ResetPress();
}

void TouchInputHandler::ReportTwoFingerGesture() {
  if (EitherOfTwoTouchesIs(Touch::Phase::Began)) BeginTwoFingerGesture();
  // Also in the first frame, as intended: listeners get the gesture's start and its first update.
  if (IsTwoFingerGestureReported()) UpdateTwoFingerGesture();
  if (EitherOfTwoTouchesIs(Touch::Phase::Ended)) EndTwoFingerGesture();
}

void TouchInputHandler::BeginTwoFingerGesture() {
  UpdateLastScreenPosition();
  UpdateHits();
  startTrackingMultiInputDirection = true;  // from now on, UpdateTwoFingerGesture is called
  currentInputInformation.currentPressTime = 0;
  CallUnlessLoading(onMultiTouchInputUpdated);
}

void TouchInputHandler::UpdateTwoFingerGesture() {
  currentInputInformation.currentPressTime += Engine::Frame::Delta();
  UpdateHits();
  CallUnlessLoading(onMultiTouchInputUpdated);
}

void TouchInputHandler::EndTwoFingerGesture() {
  startTrackingMultiInputDirection = false;  // from now on, UpdateTwoFingerGesture isn't called
  ResetPress();
}

// For a finger that came down during a pause, when presses are ignored.
void TouchInputHandler::BeginHeldPress() {
  if (paused || TouchCount() != 1) return;
  isPrimaryDown = true;
  startTrackingSingleInputDirection = true;  // from now on, UpdatePress is called
  ResetPress();
  UpdateCurrentInputInformation();
  // The next frame makes this press too long for a tap, so lifting the finger won't count as one.
  currentInputInformation.currentPressTime = maximumTapLength;
  CallUnlessLoading(onInputBegan);
}

// A second finger or the right mouse button swaps the bubbles in the launcher, but not if it presses a
// button.
void TouchInputHandler::CallSwapListeners() {
  const auto hasComeDownOnGame = [this](const Touch& finger) {
    return finger.phase == Touch::Phase::Began && IsOnGame(finger.position);
  };
  const auto touches = Engine::Input::Touches();
  const bool byFinger = touches.size() == 2 && std::ranges::any_of(touches, hasComeDownOnGame);
  constexpr int rightButton = 1;
  const bool byMouse = Engine::Input::MouseWentDown(rightButton) && IsOnGame(Engine::Input::MousePosition());
  if ((byFinger || byMouse) && !LoadingScreenOrSpinnerIsActive()) onSwapPressed.CallListeners();
}

bool TouchInputHandler::IsOnGame(Vec2 pixel) {
  Engine::UIEvents::HitsAt(pixel, swapHits);  // fills `swapHits`, the topmost first
  return swapHits.empty() || swapHits[0].inWorld;
}

void TouchInputHandler::CallUnpausableReleaseListeners() {
  if (!SingleTouchIs(Touch::Phase::Ended) || LoadingScreenIsActive()) return;
  UpdateLastScreenPosition();
  UpdateHits();
  onUnpausableTapInputReleased.CallListeners(currentInputInformation);
}

void TouchInputHandler::CallUnlessLoading(Vexo::Input::Gesture& gesture) {
  if (!LoadingScreenOrSpinnerIsActive()) gesture.CallListeners(currentInputInformation);
}

void TouchInputHandler::UpdateCurrentInputInformation() {
  UpdateLastScreenPosition();
  const auto touches = Engine::Input::Touches();
  currentInputInformation.finger = touches[0].finger;  // callers make sure that there is a touch
  if (touches.size() > 2) return;                      // gestures have one or two fingers
  for (std::size_t i = 0; i < touches.size(); ++i) {
    currentInputInformation.currentScreenPosition[i] = touches[i].position;
    currentInputInformation.moveDelta[i] = touches[i].movement;
  }
}

void TouchInputHandler::UpdateLastScreenPosition() {
  std::ranges::copy(currentInputInformation.currentScreenPosition,
                    currentInputInformation.lastScreenPosition);
}
void TouchInputHandler::ResetPress() {
  UpdateLastScreenPosition();
  currentInputInformation.inputRaycastResults.clear();
  currentInputInformation.currentPressTime = 0;
  currentInputInformation.isUIInput = currentInputInformation.isInteractableUIInput = false;
}

void TouchInputHandler::UpdateHits() {
  currentInputInformation.isUIInput = IsPointerOverUIObjectCheckedWithRayTrace();
  currentInputInformation.isInteractableUIInput = IsPointerOverInteractableUIObject();
}
bool TouchInputHandler::IsPointerOverUIObjectCheckedWithRayTrace() {
  if (TouchCount() == 0) return false;
  auto& hits = currentInputInformation.inputRaycastResults;
  Engine::UIEvents::HitsAt(Engine::Input::Touches()[0].position, hits);
  return !hits.empty();
}
bool TouchInputHandler::IsPointerOverInteractableUIObject() const {
  const auto& hits = currentInputInformation.inputRaycastResults;
  const Engine::SceneObject* hit = hits.empty() ? nullptr : hits[0].object.Get();
  if (!hit || hits[0].inWorld) return false;
  // The finger often hits an image on a button. So search the parents of the hit object, too.
  const auto* button = hit->FindInSelfOrAncestors<Engine::Button>();
  if (button && button->IsEnabled() && button->Interactable()) return true;
  const auto* trigger = hit->FindInSelfOrAncestors<Engine::EventTrigger>();
  return trigger && trigger->IsEnabled() && trigger->HasListeners();
}

// Every pause keeps the player from turning the island's camera, even if it is meant only for the UI.
void TouchInputHandler::Pause(const Engine::Tracked* requestingObject, Vexo::Input::InputPause what) {
  if (what.ui) {
    PauseUI();
    AddOnce(uiPauseRequesters, requestingObject);
  }
  AddOnce(pauseRequesterList, requestingObject);
  const bool areGesturesPaused = paused;
  if (areGesturesPaused) return;  // by an earlier pause, which has paused the camera, too
  PauseOrbitCamera(/*stopsMovement=*/what.cameraMovement);
  paused = what.gestures;
}
void TouchInputHandler::UnPause(const Engine::Tracked* requestingObject) {
  std::erase(pauseRequesterList, Engine::Ref<const Engine::Tracked>(requestingObject));
  std::erase_if(pauseRequesterList, [](auto& requester) { return !requester; });
  EndUIPause(requestingObject);
  if (pauseRequesterList.empty()) Resume();
}
// Ends the requester's pause of the UI, and resumes the UI if nobody else pauses it. Camera and gestures may
// stay paused, as the player may need a button to end that pause.
void TouchInputHandler::EndUIPause(const Engine::Tracked* requestingObject) {
  const auto hasEnded = [=](auto& requester) { return !requester || requester.Get() == requestingObject; };
  const std::size_t endedPauses = std::erase_if(uiPauseRequesters, hasEnded);
  if (endedPauses > 0 && uiPauseRequesters.empty()) UnPauseUI();
}
// Ends each pause whose requester has been destroyed.
void TouchInputHandler::EndPausesOfDestroyedRequesters() {
  EndUIPause(/*requestingObject=*/nullptr);
  const std::size_t endedPauses =
      std::erase_if(pauseRequesterList, [](auto& requester) { return !requester; });
  if (endedPauses > 0 && pauseRequesterList.empty()) Resume();
}
void TouchInputHandler::Resume() {
  UnPauseUI();
  if (SmoothOrbitCamera* orbit = OrbitCamera()) {
    orbit->SetUsable(true);
    orbit->SetUserZoom(true);
    orbit->SetEnabled(true);
  }
  paused = false;
}
void TouchInputHandler::PauseUI() { Engine::UIEvents::SetEnabled(false); }
void TouchInputHandler::UnPauseUI() { Engine::UIEvents::SetEnabled(true); }

}  // namespace QIV::Input
