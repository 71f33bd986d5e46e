// What one theme brings to an island, and the camera's flights to it.
#pragma once
#include "game/core/listeners/event_list.h"
#include "game/metagame/islands/camera_target.h"
#include "game/ui/ui_container.h"

namespace QIV::DailyChallenge {

/// The root of a template in content/models/threats/contents/, with spawners, a camera target and the place
/// of the threatened pet below it.
class DailyChallengeThreatContent : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<DailyChallengeThreatContent>& d);

  /// The outro is over, and its toaster has closed. The last theme's has none: the overview has said it.
  EventList<> OnOutroThreatRemovalNeedsToHappen;

  Engine::SceneObject* SpawnpointsRoot() const { return spawnpointsRoot.Get(); }
  /// On cameraTargetRoot, else the first one below it.
  Metagame::CameraTarget& CameraTarget() const;
  /// Each child of SpawnpointsRoot goes to the child of `places` that has its name, or is switched off.
  void MoveToPlaces(const Engine::SceneObject& places);

  /// Both answer false, and nothing happens, while the camera is away; the welcome chain asks again.
  bool PlayIntroductionAnimation();
  bool PlayOutroAnimation();
  void PlayArrivalSound() const;

  /// What follows the two flights, also on an island that has no threat to fly to.
  static void FinishIntroduction();
  static void GoOnAfterOutro();

  void Destroyed() override;

 private:
  using State = Metagame::CameraTarget::State;

  bool FlyIn(float secondsBeforeReturn, const Engine::Listener<State>& handler);
  bool HasFlownBack(State state);
  void IntroductionHandler(State state);
  void OutroHandler(State state);
  void OnOutroToasterClosed(Vexo::UIContainer* toaster);
  void FinishOutro();

  Engine::Ref<Engine::SceneObject> spawnpointsRoot, cameraTargetRoot;
  std::string arrivalSound, leavingSound;
  State flightState = State::Idle;
};

}  // namespace QIV::DailyChallenge
