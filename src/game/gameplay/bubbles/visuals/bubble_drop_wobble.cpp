/*
 * Squashes the object briefly when its bubble drops, and ends the wobble at once when the bubble
 * is cleared.
 */
#include "game/gameplay/bubbles/visuals/bubble_drop_wobble.h"

#include "game/gameplay/contracts/i_bubble.h"

namespace QIV::Gameplay {

ENGINE_REGISTER(BubbleDropWobble);

void BubbleDropWobble::Created() {
  auto* bubble = Object().FindInSelfOrAncestors<IBubble>();
  Engine::Require(bubble, "BubbleDropWobble must be inside a bubble");
  bubble->OnDropped().RegisterListener(Engine::Listen<&BubbleDropWobble::Wobble>(this));
  bubble->OnClear().RegisterListener(Engine::Listen<&BubbleDropWobble::Settle>(this));
}

void BubbleDropWobble::Wobble() {
  constexpr float squash = 0.14f, seconds = 0.12f;
  // The x and y amounts have opposite signs, so the object widens while it flattens.
  wobble = Engine::Tween::PunchScale(Object(), {squash, -squash, 0}, seconds, /*vibrato=*/25);
}

}  // namespace QIV::Gameplay
