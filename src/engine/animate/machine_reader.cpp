#include "engine/animate/machine_reader.h"

namespace Engine {

namespace {

std::string InQuotes(std::string_view text) { return '"' + std::string(text) + '"'; }

std::string_view Name(const Tree::Line& line, const Tree& tree) {
  if (line.pairs.empty() || !line.pairs[0].key.empty()) tree.Fail(line.number, "expected a name");
  return line.pairs[0].value;
}

[[noreturn]] void Unknown(const Tree::Pair& pair, int line, const Tree& tree) {
  tree.Fail(line, "unknown keyword " + InQuotes(pair.key.empty() ? pair.value : pair.key));
}

bool IsNode(const Tree::Line& line) { return line.head == "state" || line.head == "machine"; }

}  // namespace

void MachineReader::Read(const Tree::Line& line) {
  bool keep = false;
  for (auto& pair : line.pairs) {
    if (!pair.key.empty() || pair.value != "keep") Unknown(pair, line.number, tree);
    keep = true;
  }
  for (auto& l : line.children) {
    if (l.head == "bool") ReadParameter(l, Machine::Kind::Bool);
    if (l.head == "int") ReadParameter(l, Machine::Kind::Int);
    if (l.head == "float") ReadParameter(l, Machine::Kind::Float);
    if (l.head == "trigger") ReadParameter(l, Machine::Kind::Trigger);
    if (l.head == "clip") machine.clips.ReadClip(l, tree);
  }
  machine.nodes.emplace_back().line = line.number;
  AddNodes(line.children, 0);
  ReadNodes(line.children, 0, {});
  for (auto& node : machine.nodes) {
    node.firstBehaviour = machine.behaviourCount;
    machine.behaviourCount += node.behaviours.size();
  }
  CheckClipsAreUsed();
  if (!keep) CheckStartSetsAll();
}

void MachineReader::ReadParameter(const Tree::Line& line, Machine::Kind kind) {
  Machine::Parameter parameter{std::string(Name(line, tree)), kind, 0, {}};
  if (machine.Find(parameter.name) >= 0)
    tree.Fail(line.number, "duplicate parameter " + InQuotes(parameter.name));
  parameter.id = ParameterName::Id(parameter.name);
  const ReadContext context{tree, line.number, nullptr};
  if (line.pairs.size() > 1) {
    const std::string_view text = line.pairs[1].value;
    bool flag = false;
    int whole = 0;
    if (kind == Machine::Kind::Trigger || line.pairs.size() > 2 || !line.pairs[1].key.empty())
      tree.Fail(line.number, "unexpected value after " + InQuotes(parameter.name));
    if (kind == Machine::Kind::Float) ReadValue(parameter.value, text, context);
    if (kind == Machine::Kind::Bool) ReadValue(flag, text, context), parameter.value = flag;
    if (kind == Machine::Kind::Int) ReadValue(whole, text, context), parameter.value = whole;
  }
  machine.parameters.push_back(std::move(parameter));
}

void MachineReader::AddNodes(const Lines& lines, std::size_t parent) {
  for (auto& line : lines) {
    if (!IsNode(line)) continue;
    const std::string_view name = Name(line, tree);
    if (machine.FindNode(name)) tree.Fail(line.number, "duplicate name " + InQuotes(name));
    const std::size_t place = machine.nodes.size();
    Machine::Node& node = machine.nodes.emplace_back();
    node.name = name;
    node.line = line.number;
    node.parent = parent;
    if (!machine.nodes[parent].first) machine.nodes[parent].first = place;
    if (line.head == "machine") AddNodes(line.children, place);
  }
  if (!machine.nodes[parent].first) tree.Fail(machine.nodes[parent].line, "a machine needs a state");
}

void MachineReader::ReadNodes(const Lines& lines, std::size_t parent, Transitions fromAll) {
  for (auto& line : lines) {
    if (line.head == "to") {
      fromAll.push_back(ReadTransition(line));
    } else if (parent && line.head == "enter") {
      const auto entry = ReadTransition(line);
      if (!IsWithin(entry.to, parent) || entry.exit >= 0 || entry.blend > 0)
        tree.Fail(line.number, "expected a state inside this machine, and no exit or blend");
      machine.nodes[parent].entries.push_back(entry);
    } else if (parent && line.head.starts_with('+')) {
      ReadBehaviour(machine.nodes[parent], line);
    } else if (!IsNode(line)) {
      constexpr std::string_view ofTheWhole[] = {"bool", "int", "float", "trigger", "clip"};
      if (parent || std::count(std::begin(ofTheWhole), std::end(ofTheWhole), line.head) == 0)
        tree.Fail(line.number,
                  "unknown keyword " + InQuotes(line.head.empty() ? line.pairs[0].key : line.head));
    }
  }
  for (auto& line : lines) {
    if (!IsNode(line)) continue;
    const std::size_t place = machine.FindNode(Name(line, tree));
    if (line.head == "state")
      ReadState(machine.nodes[place], line, fromAll);
    else if (line.pairs.size() > 1)
      Unknown(line.pairs[1], line.number, tree);
    else
      ReadNodes(line.children, place, fromAll);
  }
}

void MachineReader::ReadState(Machine::Node& state, const Tree::Line& line, const Transitions& fromAll) {
  const ReadContext context{tree, line.number, nullptr};
  for (std::size_t i = 1; i < line.pairs.size(); ++i) {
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
      Unknown(pair, line.number, tree);
    }
  }
  const auto self = static_cast<std::size_t>(&state - machine.nodes.data());
  for (auto& t : fromAll)
    if (t.to != self && !IsWithin(self, t.to)) state.transitions.push_back(t);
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
  const ClassInfo* info = FindClass(line.head.substr(1));
  if (!info || !info->make || !info->Is(ClassOf<StateBehaviour>()))
    tree.Fail(line.number, "unknown state behaviour " + InQuotes(line.head.substr(1)));
  std::unique_ptr<StateBehaviour> made(static_cast<StateBehaviour*>(info->make()));
  made->info = info;
  ReadFields(made.get(), *info, line.pairs, line.children, {tree, line.number, nullptr});
  node.behaviours.push_back(std::move(made));
}

Machine::Transition MachineReader::ReadTransition(const Tree::Line& line) {
  Machine::Transition t;
  t.line = line.number;
  t.to = machine.FindNode(Name(line, tree));
  if (!t.to) tree.Fail(line.number, "unknown state " + InQuotes(line.pairs[0].value));
  const ReadContext context{tree, line.number, nullptr};
  for (std::size_t i = 1; i < line.pairs.size(); ++i) {
    auto& pair = line.pairs[i];
    if (pair.key == "exit" || pair.key == "blend") {
      float& to = pair.key == "exit" ? t.exit : t.blend;
      ReadValue(to, pair.value, context);
      if (to < 0) context.Fail(std::string(pair.key) + " can't be below 0");
    } else if (pair.key == "when") {
      ForEachWord(pair.value,
                  [&](std::string_view word) { t.when.push_back(ReadCondition(word, line.number)); });
    } else {
      Unknown(pair, line.number, tree);
    }
  }
  if (t.when.empty() && t.exit < 0)
    context.Fail("expected a condition or an exit time, as in when=Open or exit=1");
  return t;
}

Machine::Condition MachineReader::ReadCondition(std::string_view text, int line) {
  const bool negated = text.starts_with('!');
  text.remove_prefix(negated);
  const auto sign = std::min(text.find_first_of("=<>"), text.size());
  const std::string name(text.substr(0, sign));
  const int place = machine.Find(name);
  if (place < 0) tree.Fail(line, "unknown parameter " + InQuotes(name));
  Machine::Condition condition{static_cast<std::size_t>(place), '=', 1, negated};
  const auto kind = machine.parameters[condition.parameter].kind;
  const bool number = kind == Machine::Kind::Int || kind == Machine::Kind::Float;
  if (number != (sign < text.size()))
    tree.Fail(line, number ? name + " is a number: compare it, as in " + name + "=1"
                           : name + " is on or off: write " + name + " or !" + name);
  if (number) {
    condition.test = text[sign];
    ReadValue(condition.value, text.substr(sign + 1), {tree, line, nullptr});
  }
  return condition;
}

void MachineReader::CheckClipsAreUsed() const {
  for (auto& clip : machine.clips.All())
    if (std::none_of(machine.nodes.begin(), machine.nodes.end(),
                     [&](auto& n) { return n.clip == clip.get(); }) &&
        std::ranges::none_of(machine.clips.All(), [&](auto& other) { return other->from == clip.get(); }))
      tree.Fail(clip->line, "no state plays the clip " + clip->name);
}

// When an animator is switched off and on, its machine starts again, but all animated values stay as they
// were. So each state in which the machine can start must set them all.
void MachineReader::CheckStartSetsAll() const {
  std::vector<const Machine::Node*> starts;
  CollectStarts(0, starts);
  const auto& values = machine.clips.Values();
  for (const auto* start : starts)
    for (auto& clip : machine.clips.All())
      for (auto& track : clip->tracks) {
        auto sets = [&](auto& own) { return values[own.value].Covers(values[track.value]); };
        if (start->clip && std::any_of(start->clip->tracks.begin(), start->clip->tracks.end(), sets))
          continue;
        tree.Fail(track.line, "the start state " + start->name + " needs a clip that sets " +
                                  values[track.value].path + ' ' + values[track.value].field +
                                  "; to keep the old value instead, write +Machine keep");
      }
}

void MachineReader::CollectStarts(std::size_t place, std::vector<const Machine::Node*>& to) const {
  const Machine::Node& node = machine.nodes[place];
  if (!node.IsMachine()) return to.push_back(&node);
  CollectStarts(node.first, to);
  for (auto& entry : node.entries) CollectStarts(entry.to, to);
}

bool MachineReader::IsWithin(std::size_t node, std::size_t outer) const {
  while (node && node != outer) node = machine.nodes[node].parent;
  return node == outer && node != 0;
}

}  // namespace Engine
