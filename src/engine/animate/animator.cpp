#include "engine/animate/animator.h"

#include "engine/animate/animation.h"
#include "engine/base/log.h"

namespace Engine {

ENGINE_REGISTER(Animator);

std::string StateBehaviour::Where() const {
  const Tracked* host = animator.Get();
  return (host ? host->Where() + ' ' : std::string()) + std::string(info ? info->name : "");
}

void Animator::Created() {
  if (!machine) return;
  binding.Bind(machine->Clips(), Object());
  StateBehaviours();
}

// Sets the first pose at once, as the object may be drawn before the next step.
void Animator::Enabled() {
  if (!machine) return;
  Animation::Add(*this);
  if (!state) Pose();
}

void Animator::SwitchedOff() {
  ++revision;
  state = old = 0;
  wanted = {};
  values.clear();
}

void Animator::Destroyed() {
  for (auto& b : behaviours) {
    Guarded(b.get(), [&] { b->Gone(); });
    b->Retire();
  }
}

std::vector<std::unique_ptr<StateBehaviour>>& Animator::StateBehaviours() {
  if (!machine || behaviours.size() == machine->BehaviourCount()) return behaviours;
  static const CopyMap none;
  for (auto& node : machine->Nodes())
    for (auto& original : node.behaviours) {
      const ClassInfo& info = *original->info;
      auto& copy = behaviours.emplace_back(static_cast<StateBehaviour*>(info.make()));
      copy->info = &info;
      copy->animator = this;
      for (auto& f : info.fields) f.type->copy(f.at(copy.get()), f.at(original.get()), none);
    }
  for (auto& b : behaviours) Guarded(b.get(), [&] { b->Made(*this); });
  return behaviours;
}

template <class F>
bool Animator::Tell(std::size_t node, F&& call) {
  const std::uint32_t mine = revision;
  const auto& told = machine->Nodes()[node];
  for (std::size_t i = 0; i < told.behaviours.size(); ++i) {
    StateBehaviour& b = *behaviours[told.firstBehaviour + i];
    Guarded(&b, [&] { call(b); });
    if (!Alive() || revision != mine) return false;
  }
  return true;
}

// If a parameter causes a transition, the new state advances by the full length of the frame.
void Animator::Step(double seconds) {
  bool entered = !state;
  if (!state) {
    seconds = 0;  // the first state starts now
    if (!Enter(std::exchange(wanted, {}))) return;
  }
  constexpr int mostInstantTransitions = 16;  // this many without a pause count as an endless loop
  int atOnce = 0;
  while (atOnce < mostInstantTransitions) {
    if (wanted.to) {
      if (!Enter(std::exchange(wanted, {}))) return;
      entered = true;
      ++atOnce;
      continue;
    }
    double passed = seconds;
    const Machine::Transition* next = NextTransition(passed);
    if (!GoOn(passed, !next && !entered)) return;
    seconds -= passed;
    atOnce = passed > 0 ? 0 : atOnce + 1;
    if (wanted.to) continue;
    if (!next) break;
    if (!Holds(*next)) continue;  // GoOn may have changed a parameter
    Use(*next);
    if (!Enter({next->to, 0, next->blend})) return;
    entered = true;
  }
  if (atOnce == mostInstantTransitions)
    machine->Warn(*this,
                  "endless loop of transitions through the state \"" + machine->Nodes()[state].name + '"');
  Pose();
  if (AfterPose(&StateBehaviour::Move)) AfterPose(&StateBehaviour::Reach);
}

const Machine::Transition* Animator::NextTransition(double& seconds) const {
  const Machine::Node& node = machine->Nodes()[state];
  const double speed = static_cast<double>(node.speed), length = static_cast<double>(node.Length());
  double at = play.time + seconds * speed;
  const Machine::Transition* next = nullptr;
  for (auto& t : node.transitions) {
    double moment = play.time;
    if (t.exit >= 0) {
      const double exit = static_cast<double>(t.exit);
      const bool eachRound = node.Loops() && exit <= 1;
      const double round = eachRound ? std::max(0., std::ceil(play.time / length - exit)) : 0;
      moment = std::max(moment, (round + exit) * length);
    }
    if (moment > at || (next && moment == at) || !Holds(t)) continue;
    next = &t;
    at = moment;
  }
  if (next) seconds = speed > 0 ? (at - play.time) / speed : 0;
  return next;
}

bool Animator::Holds(const Machine::Transition& transition) const {
  for (auto& c : transition.when) {
    const double value = values.empty() ? machine->Parameters()[c.parameter].value : values[c.parameter];
    const bool holds = c.test == '=' ? value == c.value : c.test == '<' ? value < c.value : value > c.value;
    if (holds == c.negated) return false;
  }
  return true;
}

void Animator::Use(const Machine::Transition& transition) {
  for (auto& c : transition.when)
    if (machine->Parameters()[c.parameter].kind == Machine::Kind::Trigger) Values()[c.parameter] = 0;
}

bool Animator::GoOn(double seconds, bool stays) {
  if (old && seconds > 0) {
    const double left = std::min(seconds, static_cast<double>(blend - blended));
    blended += static_cast<float>(left);
    if (!GoOn(old, oldPlay, left, true)) return false;
    if (blended >= blend && !Leave(std::exchange(old, 0), oldPlay)) return false;
  }
  return GoOn(state, play, seconds, seconds > 0 || stays);
}

bool Animator::GoOn(std::size_t node, ClipPlay& clip, double seconds, bool update) {
  // At speed 0 a clip stands still, and calls none of its events.
  const double speed = static_cast<double>(machine->Nodes()[node].speed);
  if (speed > 0 && !clip.Advance(clip.time + seconds * speed, binding, *this, revision)) return false;
  return !update || Tell(node, [&](auto& b) { b.Update(*this, StateOf(node, clip.time)); });
}

bool Animator::Leave(std::size_t node, const ClipPlay& clip) {
  return Tell(node, [&](auto& b) { b.Exit(*this, StateOf(node, clip.time)); });
}

bool Animator::Enter(Change change) {
  if (old && !Leave(std::exchange(old, 0), oldPlay)) return false;
  if (state && change.blend > 0) {
    old = state;
    oldPlay = play;
    blend = change.blend;
    blended = 0;
    binding.Remember();
  } else if (state && !Leave(state, play)) {
    return false;
  }
  const auto& nodes = machine->Nodes();
  std::size_t to = change.to;
  while (nodes[to].IsMachine()) {
    if (!Tell(to, [this](auto& b) { b.EnterMachine(*this); })) return false;
    const auto& entries = nodes[to].entries;
    const auto entry = std::find_if(entries.begin(), entries.end(), [this](auto& e) { return Holds(e); });
    if (entry != entries.end()) Use(*entry);
    to = entry == entries.end() ? nodes[to].first : entry->to;
  }
  state = to;
  play = {nodes[to].clip, nodes[to].Loops(), static_cast<double>(change.from * nodes[to].Length())};
  binding.Forget();
  if (!Tell(to, [this](auto& b) { b.Enter(*this, State()); })) return false;
  if (wanted.to == to) {  // a behaviour has called Play with another start time
    play.time = static_cast<double>(wanted.from * nodes[to].Length());
    wanted = {};
  }
  return true;
}

void Animator::Pose() {
  ClipPlay shown = play;
  if (!state) {
    const Machine::Node& first = machine->Nodes()[machine->Start(wanted.to)];
    shown = {first.clip, first.Loops(), static_cast<double>(wanted.from * first.Length())};
  }
  if (shown.clip) binding.Pose(*shown.clip, shown.TimeInClip(), old ? blended / blend : 1);
}

bool Animator::AfterPose(void (StateBehaviour::*pass)(Animator&, const AnimatorState&)) {
  const auto tell = [&](std::size_t node, const ClipPlay& clip) {
    return Tell(node, [&](auto& b) { (b.*pass)(*this, StateOf(node, clip.time)); });
  };
  return (!old || tell(old, oldPlay)) && tell(state, play);
}

AnimatorState Animator::StateOf(std::size_t place, double time) const {
  const Machine::Node& node = machine->Nodes()[place];
  const float plays = static_cast<float>(time / static_cast<double>(node.Length()));
  return {node.name,  node.clip ? std::string_view(node.clip->name) : std::string_view(),
          node.tag,   node.Length(),
          node.speed, node.Loops(),
          plays};
}

AnimatorState Animator::State() const {
  if (!machine) return {};
  if (state) return StateOf(state, play.time);
  AnimatorState first = StateOf(machine->Start(wanted.to), 0);
  first.normalisedTime = wanted.from;
  return first;
}

void Animator::Play(std::string_view name, float from) {
  const std::size_t to = machine ? machine->FindNode(name) : 0;
  if (to)
    wanted = {to, from, 0};
  else
    Warn("unknown state \"" + std::string(name) + '"');
}

const std::vector<Machine::Parameter>& Animator::Parameters() const {
  static const std::vector<Machine::Parameter> none;
  return machine ? machine->Parameters() : none;
}

std::vector<double>& Animator::Values() {
  if (values.empty())
    for (auto& p : machine->Parameters()) values.push_back(p.value);
  return values;
}

int Animator::Find(const ParameterName& name) const {
  const int place = machine ? machine->Find(name) : -1;
  if (place < 0) Warn("unknown parameter \"" + std::string(name.Text()) + '"');
  return place;
}

void Animator::SetNumber(const ParameterName& name, double value, Machine::Kind kind) {
  const int place = Find(name);
  if (place < 0) return;
  const auto known = machine->Parameters()[static_cast<std::size_t>(place)].kind;
  const bool fits = known == kind || (known == Machine::Kind::Float && kind == Machine::Kind::Int);
  if (!fits) return Warn("wrong type for the parameter \"" + std::string(name.Text()) + '"');
  Values()[static_cast<std::size_t>(place)] = value;
}

double Animator::Number(const ParameterName& name) const {
  const int place = Find(name);
  if (place < 0) return 0;
  const auto i = static_cast<std::size_t>(place);
  return values.empty() ? machine->Parameters()[i].value : values[i];
}

void Animator::Fire(const ParameterName& name) {
  if (!machine || Object().Active()) return SetNumber(name, 1, Machine::Kind::Trigger);
  const int place = Find(name);
  if (place >= 0 && !std::exchange(machine->Parameters()[static_cast<std::size_t>(place)].lost, true))
    Warn("ignored the trigger \"" + std::string(name.Text()) + "\", as the object is inactive");
}

void Animator::Unfire(const ParameterName& name) { SetNumber(name, 0, Machine::Kind::Trigger); }

void Animator::Warn(const std::string& fault) const {
  if (machine)
    machine->Warn(*this, fault);
  else
    Log::Warning(Where() + ": no machine");
}

}  // namespace Engine
