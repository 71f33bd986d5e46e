// Ethereal bubbles and ghosts, which alternate between solid and see-through.
#pragma once
#include "game/gameplay/bubbles/bubble_graphics.h"
#include "game/gameplay/bubbles/bubble_physics_controller.h"
#include "game/gameplay/bubbles/components/bubble_component.h"
#include "game/gameplay/bubbles/components/global_bubble_component_settings.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentEtherealData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentEtherealData>& d) {
    d.Base<BubbleComponentData>().Fields<&BubbleComponentEtherealData::f>();
  }
  virtual int TurnsUntilFadeChange() const {
    return GlobalBubbleComponentSettings::TurnAmountOfEtherealBubbles();
  }
  bool FadeAtStart() const { return f; }

 private:
  bool f = false;
};

class BubbleComponentGhostData : public BubbleComponentEtherealData {
 public:
  static void Describe(Engine::Description<BubbleComponentGhostData>& d) {
    d.Base<BubbleComponentEtherealData>();
  }
  int TurnsUntilFadeChange() const override {
    return GlobalBubbleComponentSettings::TurnAmountOfGhostBubbles();
  }
};

/// Changes between solid and see-through every few turns. A see-through bubble matches nothing, but it still
/// holds the bubbles connected to it. A shot may fly through it, or settle in its field and replace it.
class BubbleComponentEthereal : public ColoredBubbleComponent<BubbleComponentEtherealData> {
 public:
  static void Describe(Engine::Description<BubbleComponentEthereal>& d);
  bool Transparent() const { return transparent; }
  void Created() override;

 protected:
  void Initialize() override { ChangeFadeStatus(Data().FadeAtStart(), /*onInit=*/true); }
  virtual void ResolveBubbleComponents(RackHexField* field);
  virtual void Clear();
  virtual void ChangeFadeStatus(bool transparent, bool onInit);
  virtual void ExecuteVisualChange(bool transparent);
  virtual void PlayChangeSound() const;

 private:
  void ColorSwitched(BubbleColor newColor);

  Engine::Ref<BubblePhysicsController> bubblePhysics;
  Engine::Ref<BubbleGraphics> graphics;  // shown while the bubble is see-through
  BubbleStatus transparentBubbleStatus = BubbleStatus::FadedOut;
  bool transparent = false;
};

/// A see-through ghost doesn't hold the solid bubbles connected to it.
class BubbleComponentGhost : public BubbleComponentEthereal {
 public:
  static void Describe(Engine::Description<BubbleComponentGhost>& d) { d.Base<BubbleComponentEthereal>(); }

 protected:
  void ResolveBubbleComponents(RackHexField* field) override;
  void Clear() override;
  void ChangeFadeStatus(bool transparent, bool onInit) override;

 private:
  RackHexField* parentHexField = nullptr;  // null until the ghost's first turn ends
};

}  // namespace QIV::Gameplay::BubbleComponents
