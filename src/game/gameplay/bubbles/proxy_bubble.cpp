/*
 * Passes calls on a proxy to its actual bubble, which each call looks up again through
 * ActualBubble. If that bubble is gone, the lookup despawns the proxy, and the caller gets a
 * fallback such as null or BubbleColor::None. Clear detaches the proxy from its bubble. The
 * coloured proxy also redirects its colour event list whenever the bubble is assigned.
 */
#include "game/gameplay/bubbles/proxy_bubble.h"

namespace QIV::Gameplay {

void ColoredProxyBubble::Describe(Engine::Description<ColoredProxyBubble>& d) { d.Base<ProxyBubble>(); }

void ProxyBubblePool::Describe(Engine::Description<ProxyBubblePool>& d) { d.Base<ScenePool>(); }

void ColoredProxyBubblePool::Describe(Engine::Description<ColoredProxyBubblePool>& d) { d.Base<ScenePool>(); }

ENGINE_REGISTER(ProxyBubble, ColoredProxyBubble, ProxyBubblePool, ColoredProxyBubblePool);

// Even a const getter such as Color can despawn the proxy through this call.
IBubble* ProxyBubble::ActualBubble() const {
  IBubble* bubble = actualBubble.Get();
  if (!bubble) const_cast<ProxyBubble*>(this)->Despawn();  // without its bubble, a proxy returns to its pool
  return bubble;
}

void ProxyBubble::AssignActualBubble(IBubble* bubble) {
  actualBubble = bubble;
  FollowEventsOf(bubble);
}

IBubble* ProxyBubble::Destroyed(RackHexField*& parent, bool triggerMatchedParticles) {
  IBubble* bubble = ActualBubble();
  return bubble ? bubble->Destroyed(parent, triggerMatchedParticles) : nullptr;
}

Engine::SceneObject& ProxyBubble::ComponentObject() const {
  const IBubble* bubble = ActualBubble();
  return bubble ? bubble->ComponentObject() : Object();
}

void ProxyBubble::Spawned() {
  // Lets Despawn work again after the proxy has been reused.
  currentState = State::Initialized;
  Object().SetActive(true);
}

void ProxyBubble::Despawn() {
  // The state changes before the base call, so a repeated or nested Despawn does nothing.
  if (std::exchange(currentState, State::Despawned) != State::Despawned) ScenePoolItem::Despawn();
}

void ProxyBubble::Clear() {
  affectedByHazards.clear();
  // This call is virtual, so a coloured proxy also lets go of the colour event list.
  AssignActualBubble(nullptr);
}

// ---- with a colour

void ColoredProxyBubble::AssignActualBubble(IBubble* bubble) {
  ProxyBubble::AssignActualBubble(bubble);
  // The cast gives null for a null bubble as well as for one without a colour.
  auto* coloured = dynamic_cast<IColoredBubble*>(bubble);
  onColorSwitched.AssignActualEventList(coloured ? &coloured->OnColorSwitched() : nullptr);
}

BubbleColor ColoredProxyBubble::Color() const {
  const IColoredBubble* bubble = ActualColoredBubble();
  return bubble ? bubble->Color() : BubbleColor::None;
}

void ColoredProxyBubble::Initialize(BubbleData* data, IGameplayServiceForBubbles* gameplayService,
                                    IRackForBubbles* rack, BubbleColor color,
                                    RackHexField* parentIfDirectlyPlacedOnRack) {
  // Unlike the overload in ProxyBubble, this initializes the actual bubble and leaves the proxy's
  // own state alone.
  if (IColoredBubble* bubble = ActualColoredBubble())
    bubble->Initialize(data, gameplayService, rack, color, parentIfDirectlyPlacedOnRack);
}

void ColoredProxyBubble::ShowVisuals(bool show) {
  if (IColoredBubble* bubble = ActualColoredBubble()) bubble->ShowVisuals(show);
}
void ColoredProxyBubble::SwitchColor(BubbleColor color, BubbleType type) {
  if (IColoredBubble* bubble = ActualColoredBubble()) bubble->SwitchColor(color, type);
}
void ColoredProxyBubble::SwitchColor(BubbleColor color) {
  if (IColoredBubble* bubble = ActualColoredBubble()) bubble->SwitchColor(color);
}

}  // namespace QIV::Gameplay
