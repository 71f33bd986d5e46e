// A place on the launcher where a bubble waits.
#pragma once
#include "engine/base/curve.h"
#include "game/core/i_gameplay_component.h"
#include "game/core/time/duration.h"
#include "game/gameplay/contracts/i_bubble.h"

namespace QIV::Gameplay::LauncherComponents {

/// All slots share one timer, so a new bubble in one slot restarts the flight of every bubble to its slot.
class LauncherBubbleSlot : public IGameplayComponent {
 public:
  static void Describe(Engine::Description<LauncherBubbleSlot>& d) {
    // These four come from the content. The fields not listed here get their values while the game
    // runs.
    d.Fields<&LauncherBubbleSlot::bubbleTransform, &LauncherBubbleSlot::alternativePosition,
             &LauncherBubbleSlot::slotVisuals, &LauncherBubbleSlot::bubbleScale>();
  }

  // The slots share the timer, so it comes as a changeable reference, while the curve is
  // read-only. Both objects must outlive the slot's use of them.
  void Inject(Vexo::DurationGamePlay& exchangeDuration, const Engine::Curve& exchangeAnimationCurve);
  void Initialize();
  void Clear() override;
  void Update();

  // Null while the slot is empty.
  ILaunchableBubble* Bubble() const { return bubble; }
  void SetBubble(ILaunchableBubble* newBubble);
  bool IsEmpty() const { return !bubble; }
  bool IsShotOfThree() const { return shotOfThree; }
  void Hold(ILaunchableBubble* newBubble, bool isShotOfThree) {
    SetBubble(newBubble);
    // Set after SetBubble, so the flag given here is the one that stays.
    shotOfThree = isShotOfThree;
  }
  // Leaves `other` as it is, so both slots point to the same bubble until one of them gets another
  // or is emptied.
  void CopyBubbleOf(const LauncherBubbleSlot& other) { Hold(other.bubble, other.shotOfThree); }
  // Goes through SetBubble with null, so SetBubble has to accept null.
  void MakeEmpty() { Hold(nullptr, /*isShotOfThree=*/false); }

  void ShowVisuals(bool show);
  void HandleBubbleReplace();
  Engine::Vec3 BubblePosition() const { return bubblePosition; }
  Engine::Vec3 TargetPosition() const;
  void PlaceBetweenLayouts(float progress, bool towardsAlternative);
  Engine::SceneObject* Anchor() const { return bubbleTransform.Get(); }

 private:
  Engine::Ref<Engine::SceneObject> bubbleTransform, alternativePosition, slotVisuals;
  Engine::Vec3 bubbleScale{1};

  ILaunchableBubble* bubble = nullptr;
  Engine::Vec3 bubblePosition{0};  // the slot's normal position
  Engine::Vec3 originalBubbleTransformPosition{0};
  bool useAlternativePosition = false, shotOfThree = false, initialized = false;
  // Both pointers are null until the slot has been injected.
  Vexo::DurationGamePlay* exchangeDuration = nullptr;
  const Engine::Curve* exchangeAnimationCurve = nullptr;
  Engine::Vec3 positionBeforeExchange{0}, scaleBeforeExchange{0};
};

}  // namespace QIV::Gameplay::LauncherComponents
