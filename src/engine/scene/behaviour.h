// What an object does. Game code derives from Behaviour and overrides what it needs.
#pragma once
#include "engine/base/listener.h"
#include "engine/describe/description.h"
#include "engine/scene/routine.h"

namespace Engine {

class SceneObject;
class Transform;

/// Calls come in this order: Created and Enabled inside the call that makes the object active, Started before
/// the behaviour is first updated or drawn, then the updates. An exception is logged, and ends only the
/// callback that threw it.
class Behaviour : public Tracked {
 public:
  using IsBehaviour = Behaviour;
  static void Describe(Description<Behaviour>& d) {
    d.Fields<&Behaviour::enabled>().Changed<&Behaviour::UpdateEnabled>();
  }

  virtual void Created() {}  // once, when the object first becomes active, even if the behaviour is disabled
  virtual void Enabled() {}  // each time the behaviour becomes active and enabled
  virtual void Started() {}  // once, before the first update
  virtual void Update() {}
  virtual void LateUpdate() {}
  virtual void PhysicsStep() {}  // before each step of 1/60 s
  virtual void Disabled() {}
  virtual void Destroyed() {}  // only if Created was called
  /// Called when the object becomes inactive, even for a disabled behaviour. Comes before all calls of
  /// Disabled(), and may only reset the behaviour's own values.
  virtual void ObjectDeactivated() {}

  SceneObject& Object() const { return *object; }
  Transform& GetTransform() const;
  const ClassInfo& Class() const { return *info; }

  void SetEnabled(bool value);
  bool IsEnabled() const { return enabled; }
  bool ActiveAndEnabled() const { return activeAndEnabled; }
  bool HasStarted() const { return started; }

  /// Returns a behaviour of the same object, or null. T may be an interface.
  template <class T>
  T* Get() const;

  /// Runs the routine up to its first wait before returning. If the object is inactive, only logs an error.
  RoutineHandle StartRoutine(Routine routine);
  void StopRoutine(RoutineHandle handle);
  void StopRoutines();
  /// Runs `call` after the updates of the frame in which `seconds` have passed; 0 means this frame or the
  /// next, never immediately. Repeats the call every `repeatInterval` seconds, unless that is 0. Inactive
  /// objects are called too, destroyed ones aren't.
  void CallLater(const Listener<>& call, float seconds, float repeatInterval = 0);
  void CancelDelayedCalls(const Listener<>& call);
  void CancelDelayedCalls();

  std::string LogName() const override;

 protected:
  /// Called when the behaviour is added to an object, even outside a scene. Only the engine overrides this.
  virtual void Attached() {}

 private:
  friend class SceneObject;
  friend class World;
  /// Updates ActiveAndEnabled(). If it has changed, calls Enabled() or Disabled(). Started() follows before
  /// the next update.
  void UpdateEnabled();

  const ClassInfo* info = nullptr;
  SceneObject* object = nullptr;
  bool enabled = true, activeAndEnabled = false, created = false, started = false;
  bool isWaitingToStart = false;  // is in World::waitingToStart
  bool hasRoutines = false;       // has started a routine, which may still run
};

}  // namespace Engine

#include "engine/scene/scene_object.h"  // IWYU pragma: export
