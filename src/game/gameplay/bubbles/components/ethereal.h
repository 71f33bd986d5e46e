// Ethereal bubbles and ghosts: solid and see-through in turns.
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

/// Either record may be given to a ghost; its period comes with it.
class BubbleComponentGhostData : public BubbleComponentEtherealData {
 public:
  static void Describe(Engine::Description<BubbleComponentGhostData>& d) {
    d.Base<BubbleComponentEtherealData>();
  }
  int TurnsUntilFadeChange() const override {
    return GlobalBubbleComponentSettings::TurnAmountOfGhostBubbles();
  }
};

/// Every few turns it changes between solid and see-through. See-through it matches with no other, shots
/// pass, and one that comes to rest in its field takes its place. It still holds what hangs on it.
class BubbleComponentEthereal : public ColoredBubbleComponent<BubbleComponentEtherealData> {
 public:
  static void Describe(Engine::Description<BubbleComponentEthereal>& d);
  bool Transparent() const { return transparent; }
  void Created() override;

 protected:
  void Initialize() override { ChangeFadeStatus(Data().FadeAtStart(), true); }
  virtual void ResolveBubbleComponents(RackHexField* field);
  virtual void Clear();
  virtual void ChangeFadeStatus(bool transparent, bool onInit);
  virtual void ExecuteVisualChange(bool transparent);
  virtual void PlayChangeSound() const;

 private:
  void ColorSwitched(BubbleColor newColor);

  Engine::Ref<BubblePhysicsController> bubblePhysics;
  Engine::Ref<BubbleGraphics> graphics;  // while it is see-through
  BubbleStatus transparentBubbleStatus = BubbleStatus::FadedOut;
  bool transparent = false;
};

/// See-through it holds nothing either.
class BubbleComponentGhost : public BubbleComponentEthereal {
 public:
  static void Describe(Engine::Description<BubbleComponentGhost>& d) { d.Base<BubbleComponentEthereal>(); }

 protected:
  void ResolveBubbleComponents(RackHexField* field) override;
  void Clear() override;
  void ChangeFadeStatus(bool transparent, bool onInit) override;

 private:
  RackHexField* parentHexField = nullptr;  // known from its first end of a turn on
};

}  // namespace QIV::Gameplay::BubbleComponents
