#include "game/core/physics/trigger_content_list_3d.h"

#include "engine/base/log.h"

namespace Vexo::Physics {

ENGINE_REGISTER(TriggerContentList);

void TriggerContentList::Created() {
  OnDespawned();  // empties the lists: OnSpawned calls this function again
  collider = Get<Engine::Volume>();
  if (!collider)
    Engine::Log::Error("No Collider attached to " + LogName());
  else if (!collider->trigger)
    Engine::Log::Error("Collider attached to " + LogName() + " is not set as Trigger");
}

void TriggerContentList::OnSpawned() {
  if (ActiveAndEnabled()) Created();
}

void TriggerContentList::OnDespawned() {
  contents.clear();
  inside.clear();
}

bool TriggerContentList::IsInside(const Engine::Volume& other) const {
  const bool hasTag = tagsToCheck.empty() || std::ranges::count(tagsToCheck, other.Object().Tag()) > 0;
  const bool layersCollide = Engine::Layers::CollisionMask(Object().Layer()) >> other.Object().Layer() & 1;
  return &other.Object() != &Object() && hasTag && layersCollide && collider->Overlaps(other);
}

void TriggerContentList::PhysicsStep() {
  std::swap(inside, insideBefore);  // what was inside until now is inside before this step
  inside.clear();
  if (collider && collider->ActiveAndEnabled())
    for (Engine::Volume* other : Engine::Volume::All())
      if (IsInside(*other)) inside.emplace_back(other);

  std::erase_if(contents, [](const auto& volume) { return !volume; });  // destroyed volumes
  // Remove the volumes that have left the trigger, and call the listeners of ColliderLeft.
  for (const auto& volume : insideBefore)
    if (volume && std::ranges::count(inside, volume) == 0) ManuallyRemoveFromContentList(*volume);
  // A listener may destroy a volume, which is then null, or clear `inside` by despawning this list.
  for (std::size_t i = 0; i < inside.size(); ++i) {
    if (!inside[i] || std::ranges::count(insideBefore, inside[i]) > 0) continue;
    contents.push_back(inside[i]);
    ColliderEntered.CallListeners(inside[i].Get());
  }
}

void TriggerContentList::ManuallyRemoveFromContentList(Engine::Volume& other) {
  if (std::erase(contents, Engine::Ref<Engine::Volume>(&other))) ColliderLeft.CallListeners(&other);
}

}  // namespace Vexo::Physics
