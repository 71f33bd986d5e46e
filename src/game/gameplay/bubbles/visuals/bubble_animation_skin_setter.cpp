/*
 * Applies a skin to the skeleton when a pooled bubble spawns or a coloured bubble changes colour.
 * The base class runs Setup on each spawn, while the coloured class replaces Created and listens
 * for colours instead. Both end in SetSkin, which also clears the skeleton.
 */
#include "game/gameplay/bubbles/visuals/bubble_animation_skin_setter.h"

#include "engine/base/random.h"
#include "game/core/pools/pool_item.h"

namespace QIV::Gameplay {

void BubbleAnimationSkinSetter::Describe(Engine::Description<BubbleAnimationSkinSetter>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&BubbleAnimationSkinSetter::currentName, &BubbleAnimationSkinSetter::random>()
      .FieldsFromSameObject<&BubbleAnimationSkinSetter::skeleton>();
}

ENGINE_REGISTER(BubbleAnimationSkinSetter, ColoredBubbleSkinSetter, CollectibleBubbleSkin);

void BubbleAnimationSkinSetter::Created() {
  // If no bubble is found or it isn't a pool item, the cast gives null and nothing is registered.
  if (auto* item = dynamic_cast<Vexo::PoolSystem::IPoolItem*>(Object().FindInSelfOrAncestors<IBubble>()))
    item->OnSpawn().RegisterListener(Engine::Listen<&BubbleAnimationSkinSetter::Setup>(this));
}

void BubbleAnimationSkinSetter::Setup() {
  if (random)
    SetRandomSkin();
  else
    SetSkin(currentName);
}

void BubbleAnimationSkinSetter::SetRandomSkin() {
  const int count = static_cast<int>(skeleton->SkinCount());
  // With fewer than two skins, there is none besides the default to pick.
  if (count < 2) return SetDefaultSkin();
  SetSkin(skeleton->SkinName(static_cast<std::size_t>(Engine::Random::Visuals().Int(1, count))));
}

void BubbleAnimationSkinSetter::SetSkin(std::string_view name) {
  skeleton->SetSkin(name);
  ResetAnimation();
}

void ColoredBubbleSkinSetter::Created() {
  auto* bubble = Object().FindInSelfOrAncestors<IColoredBubble>();
  Engine::Require(bubble, "ColoredBubbleSkinSetter must be inside a coloured bubble");
  bubble->OnColorSwitched().RegisterListener(Engine::Listen<&ColoredBubbleSkinSetter::ColorSwitched>(this));
}

void ColoredBubbleSkinSetter::ColorSwitched(BubbleColor color) {
  static constexpr const char* names[] = {"red", "blue", "green", "yellow", "purple", "orange"};
  // The names follow the colour values from 1: value 1 gives index 0, "red", and 6 gives "orange".
  // Other values keep the current skin.
  const int index = static_cast<int>(color) - 1;
  if (index >= 0 && index < 6) SetSkin(names[index]);
}

}  // namespace QIV::Gameplay
