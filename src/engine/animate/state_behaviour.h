// Code that runs while a state of a machine plays.
#pragma once
#include "engine/describe/description.h"

namespace Engine {

class Animator;

/// A state as it is at this moment, by value.
struct AnimatorState {
  std::string_view name, clip, tag;  // live as long as the machine's asset
  float length = 1, speed = 1;       // seconds of one play
  bool loop = false;
  float normalisedTime = 0;  // whole plays so far, plus the fraction of the present one
};

/// Stands as +Class below its state or sub-machine. Each animator has its own, made before the first call and
/// kept until the animator goes. Enter may set parameters and play another state, or this one from another
/// point.
class StateBehaviour : public Tracked {
 public:
  static void Describe(Description<StateBehaviour>&) {}

  virtual void Made(Animator&) {}
  virtual void Enter(Animator&, const AnimatorState&) {}
  virtual void Update(Animator&, const AnimatorState&) {}
  virtual void Exit(Animator&, const AnimatorState&) {}
  /// These two are called once a frame while the state plays, when the frame's pose is set: one may move the
  /// object as a whole, then the other may bend its limbs towards something (inverse kinematics).
  virtual void Move(Animator&, const AnimatorState&) {}
  virtual void Reach(Animator&, const AnimatorState&) {}
  /// A transition has led to the sub-machine, which then chooses its state.
  virtual void EnterMachine(Animator&) {}
  virtual void Gone() {}

  std::string Where() const override;

 private:
  friend class Animator;
  friend class MachineReader;
  const ClassInfo* info = nullptr;
  Ref<Tracked> animator;
};

}  // namespace Engine
