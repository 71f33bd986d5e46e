// Keeps the lowest rows of the rack in view.
#pragma once
#include "engine/animate/tween.h"
#include "game/core/input/i_event_input.h"

namespace QIV::Gameplay {

class IGameplayUI;
class Rack;

/// Speeds are in units per second, offsets in units, the delay in seconds.
struct RackScrollSettings {
  static void Describe(Engine::Description<RackScrollSettings>& d);
  float scrollHeightPerSecond = 8, ingameScrollHeightPerSecond = 10, speededUpScrollHeightPerSecond = 30;
  Engine::Ease scrollEase = Engine::Ease::InOutSine, ingameScrollEase = Engine::Ease::InOutSine;
  float rowOffsetFromTop = 2.2f, uiRowOffsetFromTop = 2.2f;  // from the top of the screen to the first row
  float startMovementDelay = 0.5f;
};

class RackScroller : public Engine::Tracked {
 public:
  explicit RackScroller(Rack& rack) : rack(rack) {}

  bool RackIsMoving() const { return movement.IsRunning(); }
  bool AtTarget() const;
  /// Shows the top rows, as at the start of a level.
  void PlaceAtStart();
  /// Scrolls to the lowest rows after startMovementDelay. A tap speeds it up.
  void StartIntro();
  /// Scrolls to the lowest rows. While the intro runs, its delay and speed apply.
  void ScrollToLowestRows();
  /// Stops all movement and shows the top rows again.
  void Clear();

 private:
  void ScrollAtSpeed(float unitsPerSecond);
  void ScrollIntro();
  void FinishScrolling();
  void EndIntro();
  void ListenToTaps();
  void StopListeningToTaps();
  void SpeedUpIntro(const Vexo::Input::IInputInformation& tap);
  void ReleaseInputWhenSettled();
  bool ChargeBarIsFilling() const;
  bool LastShotWaitsForObjective() const;
  const IGameplayUI* LevelUI() const;  // may be null
  void AdjustToWindow(float);
  float TopOfView() const;
  float TargetY() const;

  Rack& rack;
  Engine::Tween movement;
  float speed = 0;  // of the movement
  // gameJustStarted is true until the intro has ended.
  bool gameJustStarted = false, listeningToTaps = false;
};

}  // namespace QIV::Gameplay
