/*
 * Keeps the list of colliders inside a trigger up to date and tells listeners about the changes.
 * Touch callbacks add and remove single colliders, while OnSpawned rebuilds the list from what
 * overlaps the trigger at that moment. Both use TriggerEntered, so the tag filter and the
 * duplicate check apply either way.
 */
#include "game/core/physics/trigger_content_list.h"

namespace Vexo::Physics {

ENGINE_REGISTER(TriggerContentList2D);

void TriggerContentList2D::Created() {
  contents.reserve(20);
  collider = Get<Engine::Collider>();
  if (!collider)
    Engine::Log::Error("No Collider attached to " + LogName());
  else if (!collider->IsTrigger())
    Engine::Log::Error("Collider attached to " + LogName() + " is not set as Trigger");
}

void TriggerContentList2D::OnSpawned() {
  if (!ActiveAndEnabled()) return;
  Created();  // finds the trigger again
  if (!collider) return;
  contents.clear();
  // A copy, as the listeners that TriggerEntered calls may destroy or disable colliders.
  const std::vector<Engine::Ref<Engine::Collider>> inside(collider->Overlapping().begin(),
                                                          collider->Overlapping().end());
  for (const auto& other : inside)
    if (other && other->ActiveAndEnabled()) TriggerEntered(*other);
}

void TriggerContentList2D::TriggerEntered(Engine::Collider& other) {
  const auto otherHasTag = [&](const std::string& tag) { return other.Object().Tag() == tag; };
  if (!tagsToCheck.empty() && std::none_of(tagsToCheck.begin(), tagsToCheck.end(), otherHasTag)) return;
  // Without this check, a collider that OnSpawned has added would be listed twice if its touch is
  // reported as well.
  const bool isListed = std::find(contents.begin(), contents.end(), &other) != contents.end();
  if (isListed) return;
  contents.push_back(&other);
  ColliderEntered.CallListeners(&other);
}

void TriggerContentList2D::TriggerLeft(Engine::Collider& other) {
  if (std::erase(contents, &other)) ColliderLeft.CallListeners(&other);
}

}  // namespace Vexo::Physics
