// Reads a state machine from content text, and checks it for mistakes.
#pragma once
#include "engine/animate/machine.h"

namespace Engine {

// Fills the caller's machine in place and holds both it and the tree by reference, so both must
// outlive the reader.
class MachineReader {
 public:
  MachineReader(Machine& machine, const Tree& tree) : machine(machine), tree(tree) {}
  void ReadMachine(const Tree::Line& line);

 private:
  using Lines = std::vector<Tree::Line>;
  using Transitions = std::vector<Machine::Transition>;

  void ReadParameterOrClip(const Tree::Line& line);
  void ReadParameter(const Tree::Line& line, Machine::Kind kind);
  void NumberBehaviours();
  void AddNodes(const Lines& lines, std::size_t parent);
  // `inherited` comes by value, so this call has a list of its own: transitions added to it don't
  // reach the caller's list.
  void ReadMachineLines(const Lines& lines, std::size_t machineIndex, Transitions inherited);
  void ReadMachineLine(const Tree::Line& line, std::size_t machineIndex);
  void ReadEntry(const Tree::Line& line, std::size_t machineIndex);
  void ReadNode(const Tree::Line& line, const Transitions& inherited);
  void ReadState(std::size_t index, const Tree::Line& line, const Transitions& inherited);
  void ReadBehaviour(Machine::Node& node, const Tree::Line& line);
  Machine::Transition ReadTransition(const Tree::Line& line);
  Machine::Condition ReadCondition(std::string_view text, int line);

  // const protects little here: `machine` is a reference, so the compiler wouldn't stop a check
  // from changing the machine through it.
  void CheckClipsAreUsed() const;
  void CheckStartStatesSetAllValues() const;
  bool SetsValue(const Machine::Node& state, const Clips::Value& value) const;
  // The results go into the caller's `states`. They are bare pointers, valid only while the nodes
  // stay where they are in memory.
  void CollectStartStates(std::size_t node, std::vector<const Machine::Node*>& states) const;
  bool IsWithin(std::size_t node, std::size_t outer) const;

  Machine& machine;
  const Tree& tree;
};

}  // namespace Engine
