// A place that a tutorial's arrow can point at. It is a child of the button, and as large as the button:
//
//   Play from=ui/MainButton
//     new Arrow at=fill +UIArrowHolder id=MetagameUIPlayButton targetButton=.. parentUIContainer=/
#pragma once
#include "game/core/ids/arrow_id.h"
#include "game/core/input/i_event_input.h"
#include "game/tutorial/ui_arrow.h"
#include "game/ui/ui_container.h"

namespace Vexo::FTUE {

using QIV::FTUE::ArrowID;

/// While an arrow points at `targetButton`, a cover button receives the taps instead.
class UIArrowHolder : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<UIArrowHolder>& d);

  EventList<ArrowID, Engine::Button*> OnArrowDespawning{1};
  EventList<ArrowID> OnArrowDespawned{1};  // not called after DespawnArrowImmediately
  EventList<ArrowID, Engine::Button*> OnArrowHolderDeactivated{1};  // only called if the holder had an arrow

  ArrowID ID() const { return id; }
  /// Has no effect while HoldsAnArrow() is true.
  void SetID(ArrowID value);
  /// Returns `areaToMask` or, if content doesn't set it, the arrow's mask.
  UIMask* AreaToMask() const;
  Engine::Button* TargetButton() const { return targetButton.Get(); }
  UICoverButton* CoverButton() const { return currentCoverButton.Get(); }
  /// Returns `parentUIContainer` or, if content doesn't set it, the screen that contains this object.
  UIContainer* ParentUIContainer() const;
  bool HoldsAnArrow() const { return assignedArrow && assignedArrow->Active(); }
  bool UIPositionIsOnCoveredButton(const Input::IInputInformation& info) const;

  void SpawnArrow(UIArrowPool& arrowPool, UICoverButtonPool& coverButtonPool);
  void DespawnArrow();
  void DespawnArrowImmediately();

  void Enabled() override;
  void Disabled() override;
  void Destroyed() override;

 private:
  void CoverTargetButton(UICoverButtonPool& coverButtonPool);
  void ArrowDespawned(UIArrow* arrow);
  void ReleaseCoverButton();
  void PopupOpenedOnTopOfParentUIContainer(UIContainer* parent, UIContainer* popup);
  void PopupOpenedOnTopClosed(UIContainer* popup);

  ArrowID id = ArrowID::None;
  Engine::Ref<Engine::Button> targetButton;
  Engine::Ref<UIContainer> parentUIContainer;
  Engine::Ref<UIMask> areaToMask;
  Engine::Vec2 arrowSide{0, 0};  // side of the button at which the arrow stands; 0,0: automatic

  Engine::Ref<UIArrow> assignedArrow;
  Engine::Ref<UICoverButton> currentCoverButton;
};

}  // namespace Vexo::FTUE
