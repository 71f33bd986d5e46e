#include "game/core/physics/trigger_content_list_3d.h"

#include "engine/base/log.h"

namespace Vexo::Physics {

ENGINE_REGISTER(TriggerContentList);

void TriggerContentList::Created() { ResetAndFindTrigger(); }

void TriggerContentList::OnSpawned() {
  if (ActiveAndEnabled()) ResetAndFindTrigger();
}

void TriggerContentList::OnDespawned() { ForgetContents(); }

void TriggerContentList::ForgetContents() {
  contents.clear();
  volumesInside.clear();
}

void TriggerContentList::ResetAndFindTrigger() {
  ForgetContents();
  collider = Get<Engine::Volume>();
  if (!collider)
    Engine::Log::Error("No Collider attached to " + LogName());
  else if (!collider->trigger)
    Engine::Log::Error("Collider attached to " + LogName() + " is not set as Trigger");
}

bool TriggerContentList::IsInside(const Engine::Volume& other) const {
  const bool hasTag = tagsToCheck.empty() || std::ranges::count(tagsToCheck, other.Object().Tag()) > 0;
  const bool layersCollide = Engine::Layers::CollisionMask(Object().Layer()) >> other.Object().Layer() & 1;
  return &other.Object() != &Object() && hasTag && layersCollide && collider->Overlaps(other);
}

// Compares the volumes inside the trigger with those of the previous step. Comparing them with `contents`
// would be wrong: a volume that was manually removed from `contents` would enter again without having left.
void TriggerContentList::PhysicsStep() {
  std::swap(volumesInside,
            volumesInsideBefore);  // until now, `volumesInside` was the result of the previous step
  FindVolumesInside();
  RemoveVolumesThatLeft();
  AddVolumesThatEntered();
}

void TriggerContentList::FindVolumesInside() {
  volumesInside.clear();
  if (!collider || !collider->ActiveAndEnabled()) return;
  for (Engine::Volume* other : Engine::Volume::All())
    if (IsInside(*other)) volumesInside.emplace_back(other);
}

void TriggerContentList::RemoveVolumesThatLeft() {
  std::erase_if(contents, [](const auto& volume) { return !volume; });  // destroyed volumes
  for (const auto& volume : volumesInsideBefore)
    if (volume && std::ranges::count(volumesInside, volume) == 0) RemoveFromContents(*volume);
}

void TriggerContentList::AddVolumesThatEntered() {
  // A listener may destroy a volume, which is then null, or clear `volumesInside` by despawning this list.
  for (std::size_t i = 0; i < volumesInside.size(); ++i) {
    if (!volumesInside[i] || std::ranges::count(volumesInsideBefore, volumesInside[i]) > 0) continue;
    contents.push_back(volumesInside[i]);
    ColliderEntered.CallListeners(volumesInside[i].Get());
  }
}

void TriggerContentList::ManuallyRemoveFromContentList(Engine::Volume& other) { RemoveFromContents(other); }

void TriggerContentList::RemoveFromContents(Engine::Volume& volume) {
  const bool wasInContents = std::erase(contents, Engine::Ref<Engine::Volume>(&volume)) > 0;
  if (wasInContents) ColliderLeft.CallListeners(&volume);
}

}  // namespace Vexo::Physics
