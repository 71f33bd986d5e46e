// The list of the volumes inside a 3D trigger.
#pragma once
#include "engine/ui/volume.h"
#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"

namespace Vexo::Physics {

/// Belongs on the same object as a trigger Volume. Each physics step checks which volumes have entered or
/// left the trigger. Volumes that are inside from the start enter at the first step. With tagsToCheck, only
/// volumes of objects with one of these tags count.
class TriggerContentList : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<TriggerContentList>& d) {
    d.Base<SceneBehaviour>().Fields<&TriggerContentList::tagsToCheck>();
  }

  EventList<Engine::Volume*> ColliderEntered{4}, ColliderLeft{4};

  /// In the order of entry. A destroyed volume is null until the next step, which removes it without calling
  /// ColliderLeft.
  const std::vector<Engine::Ref<Engine::Volume>>& Contents() const { return contents; }
  Engine::Volume* Collider() const { return collider.Get(); }
  /// Acts as if the volume had left. It can enter again only after it really has left.
  void ManuallyRemoveFromContentList(Engine::Volume& other);
  /// For objects that leave a pool and return to it. Both functions empty the list without calling listeners.
  void OnSpawned();
  void OnDespawned();

  void Created() override;
  void PhysicsStep() override;

 private:
  void ResetAndFindTrigger();
  void ForgetContents();
  /// Whether the volume overlaps the trigger, and has a tag and a layer that count.
  bool IsInside(const Engine::Volume& other) const;
  void FindVolumesInside();
  void RemoveVolumesThatLeft();
  void AddVolumesThatEntered();
  /// Calls the listeners of ColliderLeft, unless the volume was already removed.
  void RemoveFromContents(Engine::Volume& volume);

  std::vector<std::string> tagsToCheck;
  Engine::Ref<Engine::Volume> collider;
  std::vector<Engine::Ref<Engine::Volume>> contents;
  /// The volumes inside the trigger in the current physics step, and in the step before. Both lists also
  /// contain volumes that were manually removed from `contents`.
  std::vector<Engine::Ref<Engine::Volume>> volumesInside, volumesInsideBefore;
};

}  // namespace Vexo::Physics
