// The list of the colliders inside a trigger.
#pragma once
#include "engine/physics/collider.h"
#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"

namespace Vexo::Physics {

/// Belongs on a trigger's object. With tagsToCheck, only colliders of objects with one of these tags count.
class TriggerContentList2D : public SceneBehaviour, public Engine::ITouchListener {
 public:
  static void Describe(Engine::Description<TriggerContentList2D>& d) {
    d.Base<SceneBehaviour>().Fields<&TriggerContentList2D::tagsToCheck>();
  }

  EventList<Engine::Collider*> ColliderEntered{4}, ColliderLeft{4};

  const std::vector<Engine::Collider*>& Contents() const { return contents; }
  Engine::Collider* Collider() const { return collider.Get(); }
  void ManuallyRemoveFromContentList(Engine::Collider& other) { TriggerLeft(other); }
  /// For objects that leave a pool: fills the list again.
  void OnSpawned();
  /// For objects that return to a pool: empties the list without calling listeners.
  void OnDespawned() { contents.clear(); }

  /// Finds the trigger, and logs an error if there is none.
  void Created() override;
  void TriggerEntered(Engine::Collider& other) override;
  void TriggerLeft(Engine::Collider& other) override;

 private:
  std::vector<std::string> tagsToCheck;
  std::vector<Engine::Collider*> contents;  // in the order of entry
  Engine::Ref<Engine::Collider> collider;
};

}  // namespace Vexo::Physics
