// Code that runs while a state machine is in a certain state.
#pragma once
#include "engine/describe/description.h"

namespace Engine {

class Animator;

/// A snapshot of a state.
struct AnimatorState {
  std::string_view name, clip, tag;  // valid while the Machine asset is loaded
  float length = 1, speed = 1;       // length of the clip, in seconds
  bool loop = false;
  float normalisedTime = 0;  // finished rounds of the clip, plus the fraction of the present one
};

/// In content, a state behaviour is a line +Class below its state or sub-machine. Each animator has its own
/// copy, which lives as long as the animator. A behaviour may set parameters and call Animator::Play, even
/// for the state that is just being entered.
class StateBehaviour : public Tracked {
 public:
  static void Describe(Description<StateBehaviour>&) {}

  virtual void Created(Animator&) {}
  virtual void Enter(Animator&, const AnimatorState&) {}
  virtual void Update(Animator&, const AnimatorState&) {}
  virtual void Exit(Animator&, const AnimatorState&) {}
  /// These two are called once a frame while the state plays, after the pose is set: Move may move the whole
  /// object, then Reach may bend its limbs towards a target (inverse kinematics).
  virtual void Move(Animator&, const AnimatorState&) {}
  virtual void Reach(Animator&, const AnimatorState&) {}
  /// Called before the sub-machine chooses which of its states to enter.
  virtual void EnterMachine(Animator&) {}
  virtual void Destroyed() {}

  std::string LogName() const override;

 private:
  friend class Animator;
  friend class MachineReader;
  const ClassInfo* info = nullptr;
  Ref<Tracked> animator;
};

}  // namespace Engine
