// A theme's threat on an island, and the camera's flights to it.
#pragma once
#include "game/core/listeners/event_list.h"
#include "game/metagame/islands/camera_target.h"
#include "game/ui/ui_container.h"

namespace QIV::DailyChallenge {

/// The root of a template in content/models/threats/contents/, which holds spawners, a camera target and the
/// place of the threatened pet.
class DailyChallengeThreatContent : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<DailyChallengeThreatContent>& d);

  /// Called when the threats can be removed: after the outro, and after the toaster that may follow.
  EventList<> OnOutroThreatRemovalNeedsToHappen;

  Engine::SceneObject* SpawnpointsRoot() const { return spawnpointsRoot.Get(); }
  /// The first CameraTarget on cameraTargetRoot or its descendants.
  Metagame::CameraTarget& CameraTarget() const;
  /// Moves each child of SpawnpointsRoot to the child of `places` that has the same name. If there is none,
  /// deactivates the child.
  void MoveToPlaces(const Engine::SceneObject& places);

  /// Flies the camera to the arriving threats and back. Returns false and does nothing while the camera is on
  /// another flight.
  bool PlayIntroductionAnimation();
  /// Flies the camera to the leaving threats and back. Returns false and does nothing while the camera is on
  /// another flight.
  bool PlayOutroAnimation();
  void PlayArrivalSound() const;

  // These two functions are static, as they are also called for themes without a DailyChallengeThreatContent.

  /// Called when the player has seen the threat arrive. Starts the tutorial that introduces the challenge. If
  /// that tutorial has already begun, for example with the challenge's first theme, opens the welcome popup
  /// instead.
  static void FinishIntroduction();
  /// Called when the threats of a finished theme have left the island. Continues with the next theme or,
  /// after the last one, on the island that the player is building.
  static void ContinueAfterOutro();

  void Destroyed() override;

 private:
  using State = Metagame::CameraTarget::State;

  void TurnCameraWithThreat();
  bool FlyToThreat(float secondsBeforeReturn, const Engine::Listener<State>& onState);
  bool UpdateFlightState(State newState);
  void IntroductionHandler(State state);
  void OutroHandler(State state);
  void ShowOutroDialogue(const std::string& localizationPrefix);
  void OnOutroToasterClosed(Vexo::UIContainer* toaster);
  void FinishOutro();

  Engine::Ref<Engine::SceneObject> spawnpointsRoot, cameraTargetRoot;
  std::string arrivalSound, leavingSound;
  State flightState = State::Idle;
};

}  // namespace QIV::DailyChallenge
