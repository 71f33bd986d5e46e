// The collectible bubble of a collection event, in the event's skin.
#pragma once
#include "game/gameplay/bubbles/visuals/bubble_animation_skin_setter.h"
#include "game/gameplay/contracts/i_bubble.h"

namespace QIV::Gameplay::BubbleComponents {

/// Shows a copy of a collection event's skin (the original). Makes a new copy only when another skin is
/// needed.
class CollectibleSkinCopy {
 public:
  /// Adds a copy of the skin as a child of `parent`. Returns false if there already is one.
  bool CopyFrom(const CollectibleBubbleSkin& newOriginal, Engine::SceneObject& parent);
  void SetVisible(bool visible);
  const CollectibleBubbleSkin* Original() const { return original.Get(); }

 private:
  Engine::Ref<CollectibleBubbleSkin> copy;
  Engine::Ref<const CollectibleBubbleSkin> original;
};

class BubbleComponentCollectibleBubble : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<BubbleComponentCollectibleBubble>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&BubbleComponentCollectibleBubble::graphicsParent>();
  }
  void Init(const CollectibleBubbleSkin& original);
  void Created() override;

 private:
  void Initialized(const BubbleComponentDataList&, IGameplayServiceForBubbles* level, IRackForBubbles*);
  void ShowCollectibleRising();
  void BubbleIsDestroyed(RackHexField*) { ShowCollectibleRising(); }

  IGameplayServiceForBubbles* gameplayService = nullptr;
  Engine::Ref<Engine::SceneObject> graphicsParent;
  CollectibleSkinCopy skinCopy;
};

/// Shows the collectible rising out of its bubble. Belongs on the effect CollectionHazardHit.
class FoundCollectible : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<FoundCollectible>& d) {
    using Self = FoundCollectible;
    d.Base<Vexo::SceneBehaviour>().Fields<&Self::graphicsParent, &Self::words, &Self::wordsReach>();
  }
  void Show(const CollectibleBubbleSkin& original);

 private:
  bool OverlapsOtherWords() const;

  Engine::Ref<Engine::SceneObject> graphicsParent, words;
  float wordsReach = 5;  // how far from the screen's centre the words can be without being cut off
  CollectibleSkinCopy skinCopy;
};

}  // namespace QIV::Gameplay::BubbleComponents
