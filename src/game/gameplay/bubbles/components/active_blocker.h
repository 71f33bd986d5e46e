// The active blocker: a coloured bubble that turns into a blocker now and then.
#pragma once
#include "game/gameplay/bubbles/bubble_graphics.h"
#include "game/gameplay/bubbles/components/bubble_component.h"
#include "game/gameplay/bubbles/components/global_bubble_component_settings.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentActiveBlockerData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentActiveBlockerData>& d) {
    d.Base<BubbleComponentData>().Fields<&BubbleComponentActiveBlockerData::a>();
  }
  static int TurnsUntilActiveChange() { return GlobalBubbleComponentSettings::ActiveBlockerTurnAmount(); }
  bool ActiveAtStart() const { return a; }

 private:
  bool a = false;
};

/// Every few turns, changes between a normal coloured bubble and a blocker, which matches nothing.
class BubbleComponentActiveBlocker : public ColoredBubbleComponent<BubbleComponentActiveBlockerData> {
 public:
  static void Describe(Engine::Description<BubbleComponentActiveBlocker>& d);
  void Created() override;

 private:
  void Initialize() override { ChangeActiveStatus(Data().ActiveAtStart(), /*onInit=*/true); }
  void ResolveBubbleComponents(RackHexField* field);
  void ChangeActiveStatus(bool active, bool onInit);
  void ShowInColor(BubbleColor newColor);
  void Clear();

  Engine::Ref<BubbleGraphics> graphics;  // shown while the bubble is a blocker
  BubbleStatus activeBlockerBubbleStatus = BubbleStatus::Blocker;
  bool active = false;  // true while the bubble is a blocker
};

}  // namespace QIV::Gameplay::BubbleComponents
