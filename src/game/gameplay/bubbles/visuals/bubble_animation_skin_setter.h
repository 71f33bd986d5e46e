// Chooses the skin of a bubble's skeleton.
#pragma once
#include "engine/animate/skeleton.h"
#include "game/gameplay/contracts/bubble_type.h"
#include "game/gameplay/contracts/i_bubble.h"

namespace QIV::Gameplay {

/// Sets the skin each time the bubble is taken from its pool.
class BubbleAnimationSkinSetter : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<BubbleAnimationSkinSetter>& d);
  Engine::Skeleton& SkeletonAnimation() const { return *skeleton; }

  void Setup();
  /// Picks any skin but the first, which is the default.
  void SetRandomSkin();
  void SetSkin(std::string_view name);
  void SetDefaultSkin() { SetSkin("default"); }
  void ResetAnimation() { skeleton->Clear(); }

  void Created() override;

 private:
  std::string currentName = "default";
  bool random = false;
  Engine::Ref<Engine::Skeleton> skeleton;
};

/// The skin has the name of the bubble's colour: "red", "blue", "green", "yellow", "purple" or "orange".
class ColoredBubbleSkinSetter : public BubbleAnimationSkinSetter {
 public:
  static void Describe(Engine::Description<ColoredBubbleSkinSetter>& d) {
    d.Base<BubbleAnimationSkinSetter>();
  }
  void Created() override;

 private:
  void ColorSwitched(BubbleColor color);
};

/// Marks the object that shows how collectible bubbles look during a collection event. Each of these bubbles
/// shows a copy of this object.
class CollectibleBubbleSkin : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<CollectibleBubbleSkin>& d) { d.Base<Vexo::SceneBehaviour>(); }
};

}  // namespace QIV::Gameplay
