// The list of the volumes inside a trigger in space.
#pragma once
#include "engine/ui/volume.h"
#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"

namespace Vexo::Physics {

/// Stands beside a Volume that is a trigger, and looks at each physics step which volumes have entered and
/// left; those that were inside from the start enter at the first one. With tags, only volumes of objects
/// that carry one of them count.
class TriggerContentList : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<TriggerContentList>& d) {
    d.Base<SceneBehaviour>().Fields<&TriggerContentList::tagsToCheck>();
  }

  EventList<Engine::Volume*> ColliderEntered{4}, ColliderLeft{4};

  /// In the order of entry. One that is destroyed reads as none until the next step, and leaves without a
  /// word.
  const std::vector<Engine::Ref<Engine::Volume>>& Contents() const { return contents; }
  Engine::Volume* Collider() const { return collider.Get(); }
  /// As if it had left; it enters again only after it really has.
  void ManuallyRemoveFromContentList(Engine::Volume& other);
  /// For what comes out of a pool and goes back: calls no listener.
  void OnSpawned();
  void OnDespawned();

  void Created() override;
  void PhysicsStep() override;

 private:
  bool Holds(const Engine::Volume& other) const;

  std::vector<std::string> tagsToCheck;
  Engine::Ref<Engine::Volume> collider;
  std::vector<Engine::Ref<Engine::Volume>> contents;
  std::vector<Engine::Ref<Engine::Volume>> inside, before;  // at this step and the last, removed ones too
};

}  // namespace Vexo::Physics
