// The base class of the components that make bubbles special.
#pragma once
#include "engine/base/state.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/contracts/i_bubble_component.h"
#include "game/gameplay/contracts/special_pfx.h"

namespace QIV::Gameplay::BubbleComponents {

/// The part of a component that doesn't depend on the type of its settings. Bubbles are reused, so their
/// components are initialized again for each use.
///
/// At the end of a turn, the rack lets the components act, field by field: it calls the listeners of each
/// bubble's OnResolveBubbleComponents. A listener that needs more time calls HaltEventPropagation. Then the
/// rack calls the listeners again in the next frame, so they must remember what they have already done.
///
/// A component can also delay the matches of a turn: it calls HitByEffectBubble of its field with a function,
/// and the rack waits until this function returns true.
class BubbleComponentBase : public Vexo::SceneBehaviour, public IBubbleComponentMarker {
 public:
  static void Describe(Engine::Description<BubbleComponentBase>& d) {
    d.Base<Vexo::SceneBehaviour>()
        .FieldsFromSameObject<&BubbleComponentBase::bubble>()
        .Fields<&BubbleComponentBase::isComponentActive>();
  }

  bool IsComponentActive() const override { return isComponentActive; }
  void SetIsComponentActive(bool active) override { isComponentActive = active; }
  /// Overrides must call this one first.
  void Created() override;

  /// Called with the animation that the bubble should play.
  EventList<AnimationRequest> OnNeedsAnimation{1};

 protected:
  /// Called for each use of the bubble; twice for a coloured bubble, before and after it gets its colour.
  virtual void Initialize() = 0;
  virtual void TakeData(const BubbleComponentDataList& dataOfComponents) = 0;

  /// The component's order in the bubble's OrderedEventLists, where the highest is called first. OrderOnBoss
  /// applies to bosses, and OrderOnCover to covers (big bubbles that hide others).
  virtual int OrderOnBoss() const { return -1; }
  virtual int OrderOnCover() const { return -1; }
  int GetEventOrder() const;
  /// Returns true every `period` turns while the bubble is on the screen, but never if `period` is below 1.
  bool IsTurnToAct(int period) const;
  /// Call this in a listener of OnResolveBubbleComponents that needs more time. The rack calls the listeners
  /// again in the next frame, and the turn waits.
  void ContinueInNextFrame() const { bubble->OnResolveBubbleComponents().HaltEventPropagation(); }
  /// The rack calls `isDone` in each frame until it returns true. Meanwhile, the turn waits.
  static void KeepTurnWaitingUntil(RackHexField& field, std::function<bool()> isDone);
  /// Lets the components of the bubble act. Returns false while they need more time.
  bool CallComponentResolvingOnParentHexField() const;
  /// Shows the effect where the bubble is.
  void ShowEffect(SpecialPFX kind) const;

  Engine::Ref<IBubble> bubble;  // by default the bubble on the same object
  bool isComponentActive = true;
  IGameplayServiceForBubbles* gameplayService = nullptr;
  IRackForBubbles* rack = nullptr;

 private:
  void BubbleInitialized(const BubbleComponentDataList& dataOfComponents, IGameplayServiceForBubbles* service,
                         IRackForBubbles* newRack);
};

/// T holds the component's settings. They come from the level if it has any for this bubble, otherwise from
/// the bubble's template, otherwise from the defaults of T.
template <std::derived_from<BubbleComponentData> T>
class BubbleComponent : public BubbleComponentBase {
 public:
  static void Describe(Engine::Description<BubbleComponent>& d) {
    d.template Base<BubbleComponentBase>().template Fields<&BubbleComponent::data>();
  }
  const T& Data() const { return dataOfThisBubble ? *dataOfThisBubble : data ? *data : DefaultData(); }

 protected:
  /// Uses the last entry of type T. The others are for other components of the bubble.
  void TakeData(const BubbleComponentDataList& dataOfComponents) override {
    dataOfThisBubble = nullptr;
    for (const auto& entry : dataOfComponents)
      if (T* dataOfType = dynamic_cast<T*>(entry.Get())) dataOfThisBubble = dataOfType;
  }

 private:
  static const T& DefaultData() {
    struct Default {
      Engine::Asset<T> data = Engine::MakeAsset<T>();
    };
    return *Engine::State::Get<Default>().data;
  }
  Engine::Asset<T> data;              // settings from the template; may be null
  Engine::Asset<T> dataOfThisBubble;  // settings from the level; may be null
};

/// For components that read or change the colour of their bubble.
template <std::derived_from<BubbleComponentData> T>
class ColoredBubbleComponent : public BubbleComponent<T> {
 public:
  static void Describe(Engine::Description<ColoredBubbleComponent>& d) {
    d.template Base<BubbleComponent<T>>()
        .template FieldsFromSameObject<&ColoredBubbleComponent::coloredBubble>();
  }

 protected:
  Engine::Ref<IColoredBubble> coloredBubble;
};

}  // namespace QIV::Gameplay::BubbleComponents
