// What an object does. Game code derives from Behaviour and overrides what it needs.
#pragma once
#include "engine/base/listener.h"
#include "engine/describe/description.h"
#include "engine/scene/routine.h"

namespace Engine {

class SceneObject;
class Transform;

/// Calls come in this order: Created and Enabled inside the call that makes the object active, Started before
/// the first update or picture, then the updates. What a callback throws is logged and ends that callback
/// alone.
class Behaviour : public Tracked {
 public:
  using IsBehaviour = Behaviour;
  static void Describe(Description<Behaviour>& d) {
    d.Fields<&Behaviour::enabled>().Changed<&Behaviour::Refresh>();
  }

  virtual void Created() {}  // once, at the first activation, also while switched off
  virtual void Enabled() {}  // each time it becomes active and enabled
  virtual void Started() {}  // once
  virtual void Update() {}
  virtual void LateUpdate() {}
  virtual void PhysicsStep() {}  // before each step of 1/60 s
  virtual void Disabled() {}
  virtual void Destroyed() {}  // only after Created
  /// The object has become inactive, also while this was disabled. Comes before any Disabled; must call
  /// nothing.
  virtual void SwitchedOff() {}

  SceneObject& Object() const { return *object; }
  Transform& GetTransform() const;
  const ClassInfo& Class() const { return *info; }

  void SetEnabled(bool value);
  bool IsEnabled() const { return enabled; }
  bool ActiveAndEnabled() const { return on; }
  bool HasStarted() const { return started; }

  /// On the same object; T may be an interface.
  template <class T>
  T* Get() const;

  /// The first step runs inside this call. On an inactive object nothing starts, with an error in the log.
  RoutineHandle StartRoutine(Routine routine);
  void StopRoutine(RoutineHandle handle);
  void StopRoutines();
  /// After the updates of the frame in which the time is up; 0 means this frame or the next, never at once.
  /// Goes on while the object is off and ends with it.
  void CallLater(const Listener<>& call, float seconds, float every = 0);
  void CancelCalls(const Listener<>& call);
  void CancelCalls();

  std::string Where() const override;

 protected:
  /// For the engine's own parts: it has its object from here on, also outside every scene.
  virtual void Attached() {}

 private:
  friend class SceneObject;
  friend class World;
  void Refresh();  // calls Enabled or Disabled when "object active and flag set" has changed

  const ClassInfo* info = nullptr;
  SceneObject* object = nullptr;
  bool enabled = true, on = false, created = false, started = false;
  bool aboutToStart = false;
  bool hosting = false;  // may have routines
};

}  // namespace Engine

#include "engine/scene/scene_object.h"  // IWYU pragma: export
