// Runs a state machine that animates its object and those below it.
#pragma once
#include <optional>

#include "engine/animate/machine.h"
#include "engine/animate/playback.h"
#include "engine/scene/behaviour.h"

namespace Engine {

/// Steps once a frame, after the behaviours' Update and routines. When its object becomes inactive, state and
/// parameters are reset at once; when only the Animator is disabled, pose and state stay as they are.
class Animator : public Behaviour {
 public:
  static void Describe(Description<Animator>& d) { d.Base<Behaviour>().Fields<&Animator::machine>(); }

  /// Returns an id for Set and Get, which find a parameter faster by its id than by its name.
  static ParameterId Id(std::string_view name) { return ParameterName::Id(name); }

  /// These also work before the object is active. An unknown name changes nothing and is logged once.
  void Set(const ParameterName& name, bool value) { SetNumber(name, value, Machine::Kind::Bool); }
  void Set(const ParameterName& name, int value) { SetNumber(name, value, Machine::Kind::Int); }
  void Set(const ParameterName& name, float value) { SetNumber(name, double(value), Machine::Kind::Float); }
  template <class T>
  T Get(const ParameterName& name) const {
    return static_cast<T>(GetNumber(name));
  }
  /// Sets a trigger, which is a parameter that is 1 until a transition uses it. Has no effect while the
  /// object is inactive.
  void SetTrigger(const ParameterName& name);
  void ResetTrigger(const ParameterName& name);
  const std::vector<Machine::Parameter>& Parameters() const;

  bool Ready() const { return IsEnabled() && Object().Active(); }
  AnimatorState State() const;
  /// Enters the state in the next step. Its clip starts at `normalisedStart`: 0 is the beginning, 1 the end.
  void Play(std::string_view state, float normalisedStart = 0);

  /// The state behaviours of class T, in the same order as in content.
  template <class T>
  std::vector<T*> Behaviours() {
    std::vector<T*> all;
    MakeStateBehaviours();
    for (auto& b : behaviours)
      if (T* fitting = dynamic_cast<T*>(b.get())) all.push_back(fitting);
    return all;
  }

  const Asset<Machine>& GetMachine() const { return machine; }
  using Behaviour::Get;  // otherwise Get<T>(name) would hide Get<T>()

  void Created() override;
  void Enabled() override;
  void ObjectDeactivated() override;
  void Destroyed() override;

 private:
  friend class Animation;
  struct StateChange {
    std::size_t node = 0;       // the new state, or a sub-machine that has it; 0: none
    float normalisedStart = 0;  // where the clip starts: 0 is its beginning, 1 its end
    float blendLength = 0;      // seconds
  };

  struct DueTransition {
    const Machine::Transition* transition;  // null if none is due
    double secondsUntil;                    // the time that passes before it
  };
  /// Behaviours and clip events may reset or destroy the animator that calls them. The step then ends at
  /// once.
  enum Outcome { Completed, AnimatorWasReset };

  void Step(double seconds);
  bool WasResetSince(std::uint32_t oldResetCount) const { return !Alive() || resetCount != oldResetCount; }
  DueTransition FindDueTransition(double seconds) const;
  double NextPossibleTime(const Machine::Transition& transition) const;
  bool ConditionsHold(const Machine::Transition& transition) const;
  void ResetTriggers(const Machine::Transition& transition);
  Outcome AdvanceMachine(double seconds);
  Outcome PlayUntil(const DueTransition& due);
  Outcome AdvanceStates(double seconds, bool updateWithoutTime);
  Outcome AdvanceState(std::size_t node, ClipPlayback& clip, double seconds, bool callUpdate);
  Outcome FollowTransition(const Machine::Transition& transition);
  Outcome EnterRequestedState();
  Outcome EnterState(const StateChange& change);
  void ApplyStartTimeSetByEnter();
  std::optional<std::size_t> EnterMachines(std::size_t node);
  Outcome LeaveState(float secondsOfBlend);
  Outcome EndBlend();
  Outcome CallExit(std::size_t node, const ClipPlayback& clip);
  Outcome CallAfterPose(void (StateBehaviour::*callback)(Animator&, const AnimatorState&));
  template <class F>
  Outcome CallBehaviours(std::size_t node, F&& call);

  void ApplyPose();
  ClipPlayback PlaybackOfFirstState() const;
  AnimatorState SnapshotOf(std::size_t node, double time) const;
  void MakeStateBehaviours();
  std::vector<double>& MutableValues();
  double ValueOf(std::size_t parameter) const;
  int FindParameter(const ParameterName& name) const;
  void SetNumber(const ParameterName& name, double value, Machine::Kind kind);
  double GetNumber(const ParameterName& name) const;
  void WarnOfIgnoredTrigger(const ParameterName& name);
  void Warn(const std::string& fault) const;

  Asset<Machine> machine;
  std::vector<double> parameterValues;  // if empty, all are defaults
  std::vector<std::unique_ptr<StateBehaviour>> behaviours;
  ClipBinding binding;
  // Indices of nodes; 0 for none. After a transition with a blend, the old state plays on until the blend
  // ends.
  std::size_t state = 0, oldState = 0;
  ClipPlayback playback, oldPlayback;
  float blendLength = 0, timeInBlend = 0;  // in seconds
  StateChange requested;                   // by Play
  bool enteredStateInThisStep = false;
  bool isListed = false;  // in the list of Animation
  std::uint32_t resetCount = 0;
};

}  // namespace Engine
