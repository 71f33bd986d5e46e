// Keeps the lowest rows of the rack in view.
#pragma once
#include "engine/animate/tween.h"
#include "game/core/input/i_event_input.h"

namespace QIV::Gameplay {

class Rack;

/// Units a second, and how the movement begins and ends.
struct RackScrollSettings {
  static void Describe(Engine::Description<RackScrollSettings>& d);
  float scrollHeightPerSecond = 8, ingameScrollHeightPerSecond = 10, speededUpScrollHeightPerSecond = 30;
  Engine::Ease scrollEase = Engine::Ease::InOutSine, ingameScrollEase = Engine::Ease::InOutSine;
  float rowOffsetFromTop = 2.2f, uiRowOffsetFromTop = 2.2f;  // of the first row shown, below the upper edge
  float startMovementDelay = 0.5f;
};

class RackScroller : public Engine::Tracked {
 public:
  explicit RackScroller(Rack& rack) : rack(rack) {}

  bool RackIsMoving() const { return moving; }
  bool AtTarget() const;
  /// Where a level begins: above the screen, but for its first rows.
  void PlaceAtStart();
  /// The rack comes down after a moment. A tap makes it hurry.
  void StartIntro();
  /// The intro keeps its delay and its speed.
  void MoveToTarget();
  /// Leaves nothing running, however far it was.
  void Clear();

 private:
  void Move(float unitsPerSecond);
  void MoveIntro();
  void Done();
  void ListenToTaps();
  void StopListening();
  void Tapped(const Vexo::Input::IInputInformation& input);
  void ReleaseInputWhenSettled();
  void FollowView(float);
  float HeightOfView() const;
  float TargetHeight() const;

  Rack& rack;
  Engine::Tween glide;
  float speed = 0;  // of the glide
  bool moving = false, gameJustStarted = false, listening = false, waitingToRelease = false;
};

}  // namespace QIV::Gameplay
