// A state machine, which plays the clips of an object. In content, it looks like this:
//
//   +Machine
//     bool Open no                      or: int Stage 0, float Rate 1, trigger Hit
//     to Dying when=Stage>2             from every other state
//     state Hidden clip=In speed=0      the machine starts in its first state
//       to Showing when=Open
//     state Showing clip=In tag=visible
//       to Idles exit=1 blend=0.1       when the clip ends or, in a loop, starts again.
//                                       Both states play on for 0.1 s, and are blended
//       to Hiding when=[!Open Hits>3]   all conditions must hold
//     machine Idles                     a sub-machine, which also starts in its first state
//       +RandomIdleBehaviour numberOfStates=2
//       enter Look when=IdleIndex=1     starts in Look instead if IdleIndex is 1
//       state Breathe clip=Breathe
//       …
//     clip In length=0.3                see clip.h
//
// The clip of the first state must set every value that other clips change. With "+Machine keep", this isn't
// checked.
#pragma once
#include "engine/animate/clip.h"
#include "engine/animate/state_behaviour.h"
#include "engine/assets/asset.h"

namespace Engine {

/// Stands for the name of a parameter. A name has the same id in all state machines.
struct ParameterId {
  int number = -1;
};

/// A parameter by its name or, faster, by its id.
class ParameterName {
 public:
  template <std::convertible_to<std::string_view> T>
  ParameterName(const T& text) : text(text) {}
  ParameterName(ParameterId id) : id(id) {}
  static ParameterId Id(std::string_view name);
  std::string_view Text() const;

 private:
  friend class Machine;
  std::string_view text;
  ParameterId id;
};

class Machine : public Resource {
 public:
  static void Describe(Description<Machine>& d) { d.Base<Resource>(); }

  enum class Kind { Bool, Int, Float, Trigger };
  struct Parameter {
    std::string name;
    Kind kind = Kind::Bool;
    double defaultValue = 0;
    ParameterId id;
    mutable bool hasWarnedOfLoss = false;  // that this trigger was set while its object was inactive
  };
  struct Condition {
    std::size_t parameter;
    char comparison;  // = < >
    double value;
    bool negated;
  };
  struct Transition {
    std::size_t to;       // index of a node
    float exitTime = -1;  // normalised time; below 0: at any time
    float blend = 0;      // seconds
    std::vector<Condition> when;
    int line = 0;
  };
  /// A state or a sub-machine.
  struct Node {
    std::string name;
    std::vector<std::unique_ptr<StateBehaviour>> behaviours;  // each animator has copies
    std::size_t firstBehaviour = 0;                           // index among all behaviours of this Machine
    std::size_t parent = 0;
    int line = 0;
    // For states only. Begins with the transitions of the machines that contain the state.
    std::vector<Transition> transitions;
    const Clip* clip = nullptr;
    std::string tag;
    float speed = 1;
    float Length() const { return clip ? clip->length : 1; }
    bool Loops() const { return clip && clip->loop; }
    // For machines only. If this node is a state, `firstNode` is 0.
    bool IsMachine() const { return firstNode != 0; }
    std::size_t firstNode = 0;  // entered if no condition in `entries` is met
    std::vector<Transition> entries;
  };

  const std::vector<Parameter>& Parameters() const { return parameters; }
  /// Returns -1 for an unknown name.
  int FindParameter(const ParameterName& name) const;
  /// The whole machine, followed by its states and sub-machines in the order of the file.
  const std::vector<Node>& Nodes() const { return nodes; }
  /// Returns 0 for an unknown name.
  std::size_t FindNode(std::string_view name) const;
  /// Returns the state in which a machine or sub-machine starts by default.
  std::size_t StartState(std::size_t node = 0) const;
  std::size_t BehaviourCount() const { return behaviourCount; }
  Engine::Clips& Clips() const { return clips; }

  /// Logs a warning about `user`, which runs this state machine. The same fault is logged only once.
  void Warn(const Tracked& user, const std::string& fault) const;

 protected:
  void ReadLine(const Tree::Line& line, const ReadContext& context) override;

 private:
  friend class MachineReader;
  std::vector<Parameter> parameters;
  std::vector<Node> nodes;
  std::size_t behaviourCount = 0;
  mutable Engine::Clips clips;  // mutable, as ClipBinding sets the types of its values
  mutable std::vector<std::string> warnings;
};

}  // namespace Engine
