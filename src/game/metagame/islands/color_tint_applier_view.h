// Lets the player recolour an upgrade: a long press on it opens the colour picker.
#pragma once
#include "engine/render/renderer.h"
#include "engine/ui/volume.h"
#include "game/core/input/i_event_input.h"
#include "game/metagame/islands/color_picker_dialog_view.h"
#include "game/metagame/islands/i_island_service.h"

namespace QIV::Metagame {
class IslandUpgrade;
}

namespace com::kvib::qiv::view {

/// Belongs on the object that an upgrade shows once it is built. Enables the object's colliders only during a
/// press, as they would block taps on pets.
class ColorTintApplierView : public Vexo::SceneBehaviour {
 public:
  static constexpr float PROGRESS_BAR_INITIAL_WAIT_TIME_MS = 0.1f,
                         PROGRESS_BAR_ANIMATION_TIME_MS = 0.4f;  // seconds, despite the names
  static constexpr float TOUCH_MOVE_THRESHOLD = 7;               // pixels
  static void Describe(Engine::Description<ColorTintApplierView>& d);

  /// Begins to listen to presses. After a long press on this upgrade, the player can choose its colour.
  void Init();
  /// Ends what Init has begun.
  void Reset();
  void ApplySavedColor(QIV::Metagame::IIslandService& island);
  /// Returns false, without calling `onClosed`, on an island without colours.
  bool OpenColorPickerDialog(ColorPickerDialogView::Callback onClosed, ColorPickerDialogMode mode);
  void ApplyColor(Engine::Colour color, bool keepAsCurrent);
  Engine::Colour CurrentTintColor() const { return currentTintColor; }
  void ActivateColliders(bool on);
  /// Shows a random colour without saving it.
  void CheatApplyRandomTintColor();

  void Created() override;
  void Enabled() override { Init(); }
  void Disabled() override { Reset(); }

 private:
  using Press = Vexo::Input::IInputInformation;
  /// A long press on this upgrade goes through these states.
  enum class PressState {
    Idle,              // no finger is on this upgrade
    Pressed,           // the finger hasn't rested long enough yet
    HitTestRequested,  // the next frame shows whether another upgrade is in front of this one
    BarShown,          // the progress bar fills until the colour picker opens
  };

  void OnInputBegan(const Press& press);
  void OnTapAndHold(const Press& press);
  void OnTapAndHoldReleased(const Press&) { EndPress(); }
  void OnProgressbarDone(bool success);
  void EndPress();
  bool IsUpgradeAt(Engine::Vec2 screenPosition);
  bool IsInterrupted(const Press& press) const;
  void RequestHitTestAfterWait();
  void ShowProgressBarIfInFront(const Press& press);
  void ShowProgressBar();
  bool IsTopmostHit(const std::vector<Engine::UIHit>& results) const;
  void FireTriggersOfFirstPress();

  Engine::Colour ColorAt(int index) const;
  void OnColorPickerDialogClosed(int index);
  void SetHighlight(bool on);

  Engine::Ref<QIV::Metagame::IslandUpgrade> islandUpgrade;
  std::vector<Engine::Ref<Engine::Volume>> colliders;
  std::vector<Engine::Ref<Engine::Renderer>> tintableMeshes;

  Engine::Colour currentTintColor;
  int currentTintColorIndex = -1;  // -1: none is stored
  PressState pressState = PressState::Idle;
  double touchStartTime = 0;
  Engine::Vec3 touchStartPosition{0};
  std::vector<Engine::UIHit> hits;
};

}  // namespace com::kvib::qiv::view

namespace QIV {
using com::kvib::qiv::view::ColorTintApplierView;
}
