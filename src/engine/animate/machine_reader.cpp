#include "engine/animate/machine_reader.h"

namespace Engine {

namespace {

constexpr std::size_t wholeMachine = 0;  // the index of the node around all others

std::string InQuotes(std::string_view text) { return '"' + std::string(text) + '"'; }

/// Returns the name that follows the line's first word.
std::string_view NameIn(const Tree::Line& line, const Tree& tree) {
  if (line.pairs.empty() || !line.pairs[0].key.empty()) tree.Fail(line.number, "expected a name");
  return line.pairs[0].value;
}

[[noreturn]] void FailUnknownKeyword(const Tree::Pair& pair, int line, const Tree& tree) {
  tree.Fail(line, "unknown keyword " + InQuotes(pair.key.empty() ? pair.value : pair.key));
}

bool IsParameterOrClip(const Tree::Line& line) {
  constexpr std::string_view keywords[] = {"bool", "int", "float", "trigger", "clip"};
  return std::ranges::count(keywords, line.head) > 0;
}

bool DefinesNode(const Tree::Line& line) { return line.head == "state" || line.head == "machine"; }

}  // namespace

void MachineReader::ReadMachine(const Tree::Line& line) {
  // The line "+Machine keep" allows start states that leave some animated values as they are.
  bool mustSetAllValues = true;
  for (auto& pair : line.pairs) {
    if (!pair.key.empty() || pair.value != "keep") FailUnknownKeyword(pair, line.number, tree);
    mustSetAllValues = false;
  }
  for (auto& child : line.children) ReadParameterOrClip(child);
  machine.nodes.emplace_back().line = line.number;  // the node `wholeMachine`
  // Adds the names of all states first, so that transitions can lead to later ones.
  AddNodes(line.children, /*parent=*/wholeMachine);
  ReadMachineLines(line.children, wholeMachine, /*inherited=*/{});
  NumberBehaviours();
  CheckClipsAreUsed();
  if (mustSetAllValues) CheckStartStatesSetAllValues();
}

/// Reads a line such as "bool Open no" or "clip In length=0.3". Skips all other lines.
void MachineReader::ReadParameterOrClip(const Tree::Line& line) {
  if (line.head == "bool") ReadParameter(line, Machine::Kind::Bool);
  if (line.head == "int") ReadParameter(line, Machine::Kind::Int);
  if (line.head == "float") ReadParameter(line, Machine::Kind::Float);
  if (line.head == "trigger") ReadParameter(line, Machine::Kind::Trigger);
  if (line.head == "clip") machine.clips.ReadClip(line, tree);
}

/// Gives each node its range in the list of all behaviours, which each animator copies.
void MachineReader::NumberBehaviours() {
  for (auto& node : machine.nodes) {
    node.firstBehaviour = machine.behaviourCount;
    machine.behaviourCount += node.behaviours.size();
  }
}

void MachineReader::ReadParameter(const Tree::Line& line, Machine::Kind kind) {
  Machine::Parameter parameter{std::string(NameIn(line, tree)), kind, /*defaultValue=*/0, /*id=*/{}};
  if (machine.FindParameter(parameter.name) >= 0)
    tree.Fail(line.number, "duplicate parameter " + InQuotes(parameter.name));
  parameter.id = ParameterName::Id(parameter.name);
  const ReadContext context{tree, line.number};
  if (line.pairs.size() > 1) {
    const std::string_view valueText = line.pairs[1].value;
    if (kind == Machine::Kind::Trigger || line.pairs.size() > 2 || !line.pairs[1].key.empty())
      tree.Fail(line.number, "unexpected value after " + InQuotes(parameter.name));
    if (kind == Machine::Kind::Float) {
      ReadValue(parameter.defaultValue, valueText, context);
    } else if (kind == Machine::Kind::Int) {
      int number = 0;
      ReadValue(number, valueText, context);
      parameter.defaultValue = number;
    } else {
      bool isOn = false;
      ReadValue(isOn, valueText, context);
      parameter.defaultValue = isOn;
    }
  }
  machine.parameters.push_back(std::move(parameter));
}

/// Adds all states and sub-machines by name, so that transitions can lead to later ones. ReadMachineLines
/// then reads the rest.
void MachineReader::AddNodes(const Lines& lines, std::size_t parent) {
  for (auto& line : lines) {
    if (!DefinesNode(line)) continue;
    const std::string_view name = NameIn(line, tree);
    if (machine.FindNode(name)) tree.Fail(line.number, "duplicate name " + InQuotes(name));
    const std::size_t index = machine.nodes.size();
    Machine::Node& node = machine.nodes.emplace_back();
    node.name = name;
    node.line = line.number;
    node.parent = parent;
    // By default, a machine starts in its first node.
    if (!machine.nodes[parent].firstNode) machine.nodes[parent].firstNode = index;
    if (line.head == "machine") AddNodes(line.children, index);
  }
  if (!machine.nodes[parent].firstNode) tree.Fail(machine.nodes[parent].line, "a machine needs a state");
}

/// Reads the lines of a machine or sub-machine. `inherited` are the transitions that the machines around it
/// define for all their states.
void MachineReader::ReadMachineLines(const Lines& lines, std::size_t machineIndex, Transitions inherited) {
  // First the machine's own lines, as all its states inherit the transitions among them.
  for (auto& line : lines) {
    if (line.head == "to")
      inherited.push_back(ReadTransition(line));
    else if (!DefinesNode(line))
      ReadMachineLine(line, machineIndex);
  }
  for (auto& line : lines)
    if (DefinesNode(line)) ReadNode(line, inherited);
}

/// Reads a line that is neither a state, a sub-machine nor a "to". Sub-machines can have entries and
/// behaviours, and only the whole machine has parameters and clips.
void MachineReader::ReadMachineLine(const Tree::Line& line, std::size_t machineIndex) {
  if (machineIndex == wholeMachine) {
    if (IsParameterOrClip(line)) return;  // ReadMachine has already read this line
  } else {
    if (line.head == "enter") return ReadEntry(line, machineIndex);
    if (line.head.starts_with('+')) return ReadBehaviour(machine.nodes[machineIndex], line);
  }
  const bool startsWithPair = line.head.empty();  // such as speed=2
  tree.Fail(line.number, "unknown keyword " + InQuotes(startsWithPair ? line.pairs[0].key : line.head));
}

/// Reads a line such as "enter Look when=IdleIndex=1", which says in which state a sub-machine starts.
void MachineReader::ReadEntry(const Tree::Line& line, std::size_t machineIndex) {
  const Machine::Transition entry = ReadTransition(line);
  const bool hasExitOrBlend = entry.exitTime >= 0 || entry.blend > 0;
  if (!IsWithin(entry.to, machineIndex) || hasExitOrBlend)
    tree.Fail(line.number, "expected a state inside this machine, and no exit or blend");
  machine.nodes[machineIndex].entries.push_back(entry);
}

/// Reads a state or sub-machine, which AddNodes has already added by its name.
void MachineReader::ReadNode(const Tree::Line& line, const Transitions& inherited) {
  const std::size_t index = machine.FindNode(NameIn(line, tree));
  if (line.head == "state") return ReadState(index, line, inherited);
  if (line.pairs.size() > 1) FailUnknownKeyword(line.pairs[1], line.number, tree);
  ReadMachineLines(line.children, index, inherited);
}

/// Reads the clip, transitions and behaviours of a state. `inherited` are the transitions that the machines
/// around it define for all their states.
void MachineReader::ReadState(std::size_t index, const Tree::Line& line, const Transitions& inherited) {
  Machine::Node& state = machine.nodes[index];
  const ReadContext context{tree, line.number};
  for (std::size_t i = 1; i < line.pairs.size(); ++i) {  // after the state's name
    auto& pair = line.pairs[i];
    if (pair.key == "clip") {
      state.clip = machine.clips.Find(pair.value);
      if (!state.clip) tree.Fail(line.number, "unknown clip " + InQuotes(pair.value));
    } else if (pair.key == "speed") {
      ReadValue(state.speed, pair.value, context);
      if (state.speed < 0) tree.Fail(line.number, "a speed can't be below 0");
    } else if (pair.key == "tag") {
      state.tag = pair.value;
    } else {
      FailUnknownKeyword(pair, line.number, tree);
    }
  }
  for (auto& transition : inherited) {
    // Skips transitions to this state or to a machine around it. Otherwise, the state would be entered again
    // and again while their conditions hold.
    const bool leadsBack = IsWithin(index, transition.to);
    if (!leadsBack) state.transitions.push_back(transition);
  }
  for (auto& child : line.children) {
    if (child.head == "to")
      state.transitions.push_back(ReadTransition(child));
    else if (child.head.starts_with('+'))
      ReadBehaviour(state, child);
    else
      tree.Fail(child.number, "expected \"to\" or a state behaviour");
  }
}

void MachineReader::ReadBehaviour(Machine::Node& node, const Tree::Line& line) {
  const std::string_view className = line.head.substr(1);  // without the +
  const ClassInfo* info = FindClass(className);
  if (!info || !info->make || !info->Is(ClassOf<StateBehaviour>()))
    tree.Fail(line.number, "unknown state behaviour " + InQuotes(className));
  std::unique_ptr<StateBehaviour> behaviour(static_cast<StateBehaviour*>(info->make()));
  behaviour->info = info;
  ReadFields(behaviour.get(), *info, line.pairs, line.children, {tree, line.number});
  node.behaviours.push_back(std::move(behaviour));
}

/// Reads a line such as "to Idles exit=1 blend=0.1" or "enter Look when=IdleIndex=1".
Machine::Transition MachineReader::ReadTransition(const Tree::Line& line) {
  Machine::Transition transition;
  transition.line = line.number;
  transition.to = machine.FindNode(NameIn(line, tree));
  if (!transition.to) tree.Fail(line.number, "unknown state " + InQuotes(line.pairs[0].value));
  const ReadContext context{tree, line.number};
  for (std::size_t i = 1; i < line.pairs.size(); ++i) {  // after the name of the target
    auto& pair = line.pairs[i];
    if (pair.key == "exit" || pair.key == "blend") {
      float& time = pair.key == "exit" ? transition.exitTime : transition.blend;
      ReadValue(time, pair.value, context);
      if (time < 0) context.Fail(std::string(pair.key) + " can't be below 0");
    } else if (pair.key == "when") {
      ForEachWord(pair.value, [&](std::string_view condition) {
        transition.when.push_back(ReadCondition(condition, line.number));
      });
    } else {
      FailUnknownKeyword(pair, line.number, tree);
    }
  }
  if (transition.when.empty() && transition.exitTime < 0)
    context.Fail("expected a condition or an exit time, as in when=Open or exit=1");
  return transition;
}

/// Reads a condition such as Open, !Open or Stage>2.
Machine::Condition MachineReader::ReadCondition(std::string_view text, int line) {
  const bool negated = text.starts_with('!');
  if (negated) text.remove_prefix(1);
  const auto nameLength = std::min(text.find_first_of("=<>"), text.size());
  const std::string name(text.substr(0, nameLength));
  const int parameter = machine.FindParameter(name);
  if (parameter < 0) tree.Fail(line, "unknown parameter " + InQuotes(name));
  // A parameter that is on or off is compared with 1.
  Machine::Condition condition{static_cast<std::size_t>(parameter), '=', 1, negated};
  const auto kind = machine.parameters[condition.parameter].kind;
  const bool isNumber = kind == Machine::Kind::Int || kind == Machine::Kind::Float;
  const bool hasComparison = nameLength < text.size();
  if (isNumber != hasComparison)
    tree.Fail(line, isNumber ? name + " is a number: compare it, as in " + name + "=1"
                             : name + " is on or off: write " + name + " or !" + name);
  if (isNumber) {
    condition.comparison = text[nameLength];
    ReadValue(condition.value, text.substr(nameLength + 1), {tree, line});
  }
  return condition;
}

/// A clip is used if a state plays it, or another clip inherits its tracks.
void MachineReader::CheckClipsAreUsed() const {
  for (auto& clip : machine.clips.All()) {
    auto playsClip = [&](auto& node) { return node.clip == clip.get(); };
    auto inheritsFromClip = [&](auto& other) { return other->baseClip == clip.get(); };
    if (std::ranges::none_of(machine.nodes, playsClip) &&
        std::ranges::none_of(machine.clips.All(), inheritsFromClip))
      tree.Fail(clip->line, "no state plays the clip " + clip->name);
  }
}

// When an animator is switched off and on, its machine starts again, but all animated values stay as they
// were. So each state in which the machine can start must set them all. ReadMachine skips this check if
// content says "+Machine keep".
void MachineReader::CheckStartStatesSetAllValues() const {
  std::vector<const Machine::Node*> startStates;
  CollectStartStates(wholeMachine, startStates);
  for (const auto* start : startStates)
    for (auto& clip : machine.clips.All())
      for (auto& track : clip->tracks) {
        const Clips::Value& value = machine.clips.Values()[track.valueIndex];
        if (SetsValue(*start, value)) continue;
        tree.Fail(track.line, "the start state " + start->name + " needs a clip that sets " + value.path +
                                  ' ' + value.field + "; to keep the old value instead, write +Machine keep");
      }
}

/// Whether the state's clip has a track for this value.
bool MachineReader::SetsValue(const Machine::Node& state, const Clips::Value& value) const {
  if (!state.clip) return false;
  return std::ranges::any_of(state.clip->tracks, [&](const Clip::Track& track) {
    return machine.clips.Values()[track.valueIndex].Covers(value);
  });
}

/// Adds all states in which the node can start. If it is a state itself, adds only this one.
void MachineReader::CollectStartStates(std::size_t index, std::vector<const Machine::Node*>& states) const {
  const Machine::Node& node = machine.nodes[index];
  if (!node.IsMachine()) return states.push_back(&node);
  CollectStartStates(node.firstNode, states);
  for (auto& entry : node.entries) CollectStartStates(entry.to, states);
}

/// Whether `outer` is the node itself or a machine around it. False if `outer` is the whole machine.
bool MachineReader::IsWithin(std::size_t node, std::size_t outer) const {
  while (node != wholeMachine && node != outer) node = machine.nodes[node].parent;
  return node == outer && node != wholeMachine;
}

}  // namespace Engine
