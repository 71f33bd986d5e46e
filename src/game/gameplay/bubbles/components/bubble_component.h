// What makes a special bubble special: a component on its template, with settings that a level may give.
#pragma once
#include "engine/base/state.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/contracts/i_bubble_component.h"
#include "game/gameplay/contracts/special_pfx.h"

namespace QIV::Gameplay::BubbleComponents {

/// All that does not depend on the settings. Bubbles are pooled, so a component serves many uses of its
/// bubble.
///
/// At the end of each turn the rack lets the components act, field by field: a component that listens to
/// OnResolveBubbleComponents does its work there. Work that takes time halts that call, in each frame anew,
/// until it is done; the component remembers what it has already done in this turn. Work that must be done
/// before bubbles match is told to the field with HitByEffectBubble.
class BubbleComponentBase : public Vexo::SceneBehaviour, public IBubbleComponentMarker {
 public:
  static void Describe(Engine::Description<BubbleComponentBase>& d) {
    d.Base<Vexo::SceneBehaviour>()
        .Own<&BubbleComponentBase::bubble>()
        .Fields<&BubbleComponentBase::isComponentActive>();
  }

  bool IsComponentActive() const override { return isComponentActive; }
  void SetIsComponentActive(bool active) override { isComponentActive = active; }
  /// Kinds that override it call this one first.
  void Created() override;

  /// A component tells here which animation its bubble should play.
  EventList<AnimationRequest> OnNeedsAnimation{1};

 protected:
  /// Makes ready for this use of the bubble. A coloured bubble asks twice, before and after it gets its
  /// colour.
  virtual void Initialize() = 0;
  virtual void TakeData(const BubbleComponentDataList& records) = 0;

  /// For the lists of a bubble that ask for an order: the highest acts first. On a boss that is the staging
  /// (2), then the boss (1), then the spawner (0); on a cover the part that makes it big (2), then what it
  /// hides (1). These kinds say so here. All others stand behind them.
  virtual int OrderOnBoss() const { return -1; }
  virtual int OrderOnCover() const { return -1; }
  int GetEventOrder() const;
  /// Every so many turns, while the bubble is on the screen. A period below 1 never comes round.
  bool IsTurnToAct(int period) const;
  /// True when nothing is left to wait for.
  bool CallComponentResolvingOnParentHexField() const;
  /// Where the bubble is.
  void ShowEffect(SpecialPFX kind) const;

  Engine::Ref<IBubble> bubble;  // on the same object, unless content names another
  bool isComponentActive = true;
  IGameplayServiceForBubbles* gameplayService = nullptr;
  IRackForBubbles* rack = nullptr;

 private:
  void BubbleInitialized(const BubbleComponentDataList& records, IGameplayServiceForBubbles* service,
                         IRackForBubbles* newRack);
};

/// T is the record that a level may give for it. Without one the template's own counts, and without that the
/// record as it is made.
template <std::derived_from<BubbleComponentData> T>
class BubbleComponent : public BubbleComponentBase {
 public:
  static void Describe(Engine::Description<BubbleComponent>& d) {
    d.template Base<BubbleComponentBase>().template Fields<&BubbleComponent::data>();
  }
  const T& Data() const { return current ? *current : data ? *data : Standard(); }

 protected:
  /// The last one that fits.
  void TakeData(const BubbleComponentDataList& records) override {
    current = nullptr;
    for (const auto& record : records)
      if (T* fitting = dynamic_cast<T*>(record.Get())) current = fitting;
  }

 private:
  static const T& Standard() {
    struct Made {
      Engine::Asset<T> record = Engine::MakeAsset<T>();
    };
    return *Engine::State::Part<Made>().record;
  }
  Engine::Asset<T> data;     // the template's own
  Engine::Asset<T> current;  // the level's
};

/// For kinds that read or change the colour of their bubble.
template <std::derived_from<BubbleComponentData> T>
class ColoredBubbleComponent : public BubbleComponent<T> {
 public:
  static void Describe(Engine::Description<ColoredBubbleComponent>& d) {
    d.template Base<BubbleComponent<T>>().template Own<&ColoredBubbleComponent::coloredBubble>();
  }

 protected:
  Engine::Ref<IColoredBubble> coloredBubble;
};

}  // namespace QIV::Gameplay::BubbleComponents
