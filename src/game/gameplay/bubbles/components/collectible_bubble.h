// The collectible bubble of a collection event, in the event's skin.
#pragma once
#include "game/gameplay/bubbles/visuals/bubble_animation_skin_setter.h"
#include "game/gameplay/contracts/i_bubble.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentCollectibleBubble : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<BubbleComponentCollectibleBubble>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&BubbleComponentCollectibleBubble::graphicsParent>();
  }
  /// The bubble wears a copy from now on, also in its later uses, until the next event brings another skin.
  void Init(const CollectibleBubbleSkin& original);
  void Created() override;

 private:
  void Initialized(const BubbleComponentDataList&, IGameplayServiceForBubbles* level, IRackForBubbles*);
  void LeftTheRack();
  void AboutToBeDestroyed(RackHexField*) { LeftTheRack(); }

  IGameplayServiceForBubbles* gameplayService = nullptr;
  Engine::Ref<Engine::SceneObject> graphicsParent;
  Engine::Ref<CollectibleBubbleSkin> skin;
  Engine::Ref<const CollectibleBubbleSkin> skinOriginal;
};

}  // namespace QIV::Gameplay::BubbleComponents
