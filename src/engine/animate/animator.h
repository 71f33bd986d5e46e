// Runs a state machine that animates its object and those below it.
#pragma once
#include "engine/animate/machine.h"
#include "engine/animate/play.h"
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
    return static_cast<T>(Number(name));
  }
  /// Sets a trigger. The transition that uses it resets it. Has no effect while the object is inactive.
  void Fire(const ParameterName& name);
  void Unfire(const ParameterName& name);
  const std::vector<Machine::Parameter>& Parameters() const;

  bool Ready() const { return IsEnabled() && Object().Active(); }
  AnimatorState State() const;
  /// Enters the state in the next step, at the normalised time `from`.
  void Play(std::string_view state, float from = 0);

  /// The state behaviours of class T, in the same order as in content.
  template <class T>
  std::vector<T*> Behaviours() {
    std::vector<T*> all;
    for (auto& b : StateBehaviours())
      if (T* fitting = dynamic_cast<T*>(b.get())) all.push_back(fitting);
    return all;
  }

  const Asset<Machine>& GetMachine() const { return machine; }
  using Behaviour::Get;  // otherwise Get<T>(name) would hide Get<T>()

  void Created() override;
  void Enabled() override;
  void SwitchedOff() override;
  void Destroyed() override;

 private:
  friend class Animation;
  struct Change {
    std::size_t to = 0;  // 0: none
    float from = 0, blend = 0;
  };

  void Step(double seconds);
  /// Returns the first transition that is due within `seconds`, and sets `seconds` to the time that passes
  /// before it.
  const Machine::Transition* NextTransition(double& seconds) const;
  bool Holds(const Machine::Transition& transition) const;
  void Use(const Machine::Transition& transition);
  // These return false when code that they call has reset or destroyed this animator.
  bool GoOn(double seconds, bool stays);
  bool GoOn(std::size_t node, ClipPlay& clip, double seconds, bool update);
  bool Enter(Change change);
  bool Leave(std::size_t node, const ClipPlay& clip);
  template <class F>
  bool Tell(std::size_t node, F&& call);

  void Pose();
  /// Calls the function `pass` of the behaviours of all playing states. Returns false if a behaviour has
  /// reset or destroyed this animator.
  bool AfterPose(void (StateBehaviour::*pass)(Animator&, const AnimatorState&));
  AnimatorState StateOf(std::size_t node, double time) const;
  std::vector<std::unique_ptr<StateBehaviour>>& StateBehaviours();
  std::vector<double>& Values();
  int Find(const ParameterName& name) const;
  void SetNumber(const ParameterName& name, double value, Machine::Kind kind);
  double Number(const ParameterName& name) const;
  void Warn(const std::string& fault) const;

  Asset<Machine> machine;
  std::vector<double> values;  // of the parameters; if empty, all are defaults
  std::vector<std::unique_ptr<StateBehaviour>> behaviours;
  ClipBinding binding;
  std::size_t state = 0, old = 0;  // indices of nodes; 0 for none. The old state plays until the blend ends
  ClipPlay play, oldPlay;
  float blend = 0, blended = 0;  // seconds
  Change wanted;
  bool listed = false;
  std::uint32_t revision = 0;  // changes at every reset
};

}  // namespace Engine
