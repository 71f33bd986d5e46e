#include "engine/animate/animator.h"

#include "engine/animate/animation.h"
#include "engine/base/log.h"

namespace Engine {

ENGINE_REGISTER(Animator);

std::string StateBehaviour::LogName() const {
  const Tracked* host = animator.Get();
  return (host ? host->LogName() + ' ' : std::string()) + std::string(info ? info->name : "");
}

void Animator::Created() {
  if (!machine) return;
  binding.Bind(machine->Clips(), Object());
  MakeStateBehaviours();
}

// Sets the first pose at once, as the object may be drawn before the next step.
void Animator::Enabled() {
  if (!machine) return;
  Animation::Add(*this);
  if (!state) ApplyPose();
}

void Animator::ObjectDeactivated() {
  ++revision;  // ends the step that may have caused this call
  state = oldState = 0;
  requested = {};
  parameterValues.clear();
}

void Animator::Destroyed() {
  for (auto& b : behaviours) {
    CatchAndLog(b.get(), [&] { b->Destroyed(); });
    b->MarkDestroyed();
  }
}

/// Copies the machine's state behaviours for this animator, unless that was done before.
void Animator::MakeStateBehaviours() {
  if (!machine || behaviours.size() == machine->BehaviourCount()) return;
  static const CopyMap noReferences;  // references in the fields keep their targets
  for (auto& node : machine->Nodes())
    for (auto& original : node.behaviours) {
      const ClassInfo& info = *original->info;
      auto& copy = behaviours.emplace_back(static_cast<StateBehaviour*>(info.make()));
      copy->info = &info;
      copy->animator = this;
      for (auto& f : info.fields) f.type->copy(f.at(copy.get()), f.at(original.get()), noReferences);
    }
  for (auto& b : behaviours) CatchAndLog(b.get(), [&] { b->Created(*this); });
}

/// Calls `call` for each behaviour of the node. Returns false if a behaviour has reset or destroyed this
/// animator.
template <class F>
bool Animator::CallBehaviours(std::size_t node, F&& call) {
  const std::uint32_t oldRevision = revision;
  const Machine::Node& called = machine->Nodes()[node];
  for (std::size_t i = 0; i < called.behaviours.size(); ++i) {
    StateBehaviour& b = *behaviours[called.firstBehaviour + i];
    CatchAndLog(&b, [&] { call(b); });
    if (!Alive() || revision != oldRevision) return false;
  }
  return true;
}

void Animator::Step(double seconds) {
  const bool isFirstStep = !state;
  // Enters the state that Play has asked for, or else the machine's first.
  if (isFirstStep && !EnterRequestedState()) return;
  // The first state starts now, so no time has passed in it.
  if (!PassTime(isFirstStep ? 0 : seconds, /*hasEnteredState=*/isFirstStep)) return;
  ApplyPose();
  // First the behaviours may move the whole object, and then its limbs.
  if (CallAfterPose(&StateBehaviour::Move)) CallAfterPose(&StateBehaviour::Reach);
}

/// Advances the machine by `seconds`: plays the present state up to its next transition, enters the new
/// state, plays that for the rest of the time, and so on. `hasEnteredState` tells whether this step has
/// already entered a state.
bool Animator::PassTime(double seconds, bool hasEnteredState) {
  constexpr int maxInstantTransitions = 16;  // this many without a pause count as an endless loop
  int instantTransitions = 0;
  while (instantTransitions < maxInstantTransitions) {
    if (requested.node) {  // code has called Play
      if (!EnterRequestedState()) return false;
      hasEnteredState = true;
      ++instantTransitions;
      continue;
    }
    double secondsInState = seconds;  // FindNextTransition shortens this, if a transition is due
    const Machine::Transition* next = FindNextTransition(secondsInState);
    // A state that goes on is updated in each step, even if the game's time stands still.
    const bool staysInState = !next && !hasEnteredState;
    if (!AdvanceStates(secondsInState, /*updateWithoutTime=*/staysInState)) return false;
    seconds -= secondsInState;
    instantTransitions = secondsInState > 0 ? 0 : instantTransitions + 1;
    if (requested.node) continue;  // during AdvanceStates, code has called Play
    if (!next) break;
    if (!ConditionsHold(*next)) continue;  // AdvanceStates may have changed a parameter
    ResetTriggers(*next);
    if (!EnterState({.node = next->to, .blendSeconds = next->blend})) return false;
    hasEnteredState = true;
  }
  if (instantTransitions == maxInstantTransitions)
    machine->Warn(*this,
                  "endless loop of transitions through the state \"" + machine->Nodes()[state].name + '"');
  return true;
}

/// Returns the first transition that is due within `seconds`, and reduces `seconds` to the time that passes
/// before it. If none is due, returns null and leaves `seconds` as it is.
const Machine::Transition* Animator::FindNextTransition(double& seconds) const {
  const Machine::Node& node = machine->Nodes()[state];
  const double speed = static_cast<double>(node.speed);
  double latestTime = playback.time + seconds * speed;
  const Machine::Transition* next = nullptr;
  for (auto& transition : node.transitions) {
    const double time = EarliestTime(transition);
    if (time > latestTime || (next && time == latestTime) || !ConditionsHold(transition)) continue;
    next = &transition;
    latestTime = time;  // from now on, only an earlier transition counts
  }
  if (next) seconds = speed > 0 ? (latestTime - playback.time) / speed : 0;
  return next;
}

/// Returns the playback time from which the transition is possible. A transition without an exit time is
/// always possible. In a loop, an exit time up to 1 is reached again in each round.
double Animator::EarliestTime(const Machine::Transition& transition) const {
  if (transition.exit < 0) return playback.time;
  const Machine::Node& node = machine->Nodes()[state];
  // An exit time of 1 is the end of the clip.
  const double exit = static_cast<double>(transition.exit), length = static_cast<double>(node.Length());
  const bool isInEachRound = node.Loops() && exit <= 1;
  // The first round whose exit time isn't over yet, counted from 0.
  const double round = isInEachRound ? std::max(0., std::ceil(playback.time / length - exit)) : 0;
  return std::max(playback.time, (round + exit) * length);
}

bool Animator::ConditionsHold(const Machine::Transition& transition) const {
  for (auto& condition : transition.when) {
    const double value = ValueOf(condition.parameter);
    const bool holds = condition.test == '='   ? value == condition.value
                       : condition.test == '<' ? value < condition.value
                                               : value > condition.value;
    if (holds == condition.negated) return false;  // with a "!", the condition must not hold
  }
  return true;
}

/// Resets the triggers that have caused the transition.
void Animator::ResetTriggers(const Machine::Transition& transition) {
  for (auto& condition : transition.when)
    if (machine->Parameters()[condition.parameter].kind == Machine::Kind::Trigger)
      ValuesToChange()[condition.parameter] = 0;
}

/// Advances the present state and, during a blend, the old one, and calls Update of their behaviours. If
/// `seconds` is 0, calls Update only for the present state, and only with `updateWithoutTime`.
bool Animator::AdvanceStates(double seconds, bool updateWithoutTime) {
  if (oldState && seconds > 0) {
    const double secondsInBlend = std::min(seconds, static_cast<double>(blendSeconds - blendedSeconds));
    blendedSeconds += static_cast<float>(secondsInBlend);
    if (!AdvanceState(oldState, oldPlayback, secondsInBlend, /*callUpdate=*/true)) return false;
    if (blendedSeconds >= blendSeconds && !LeaveOldState()) return false;
  }
  return AdvanceState(state, playback, seconds, /*callUpdate=*/seconds > 0 || updateWithoutTime);
}

bool Animator::AdvanceState(std::size_t node, ClipPlayback& clip, double seconds, bool callUpdate) {
  // At speed 0 a clip stands still, and calls none of its events.
  const double speed = static_cast<double>(machine->Nodes()[node].speed);
  if (speed > 0 && !clip.Advance(clip.time + seconds * speed, binding, *this, revision)) return false;
  return !callUpdate || CallBehaviours(node, [&](auto& b) { b.Update(*this, SnapshotOf(node, clip.time)); });
}

/// Ends the blend.
bool Animator::LeaveOldState() {
  const std::size_t left = oldState;
  oldState = 0;
  return CallExit(left, oldPlayback);
}

bool Animator::CallExit(std::size_t node, const ClipPlayback& clip) {
  return CallBehaviours(node, [&](auto& b) { b.Exit(*this, SnapshotOf(node, clip.time)); });
}

/// Enters the state that Play has requested or, without a request, the machine's first state.
bool Animator::EnterRequestedState() {
  const StateChange change = requested;
  requested = {};
  return EnterState(change);
}

/// Enters the new state or, if `change` names a sub-machine, the state in which that starts. The present
/// state ends now or, with a blend, plays on until the blend ends. Returns false if a behaviour has reset or
/// destroyed this animator.
bool Animator::EnterState(StateChange change) {
  if (oldState && !LeaveOldState()) return false;  // ends an earlier blend
  if (state && change.blendSeconds > 0) {
    oldState = state;
    oldPlayback = playback;
    blendSeconds = change.blendSeconds;
    blendedSeconds = 0;
    binding.RememberForBlend();  // the present values, from which the blend starts
  } else if (state && !CallExit(state, playback)) {
    return false;
  }
  std::size_t newState = change.node;
  if (!EnterMachines(newState)) return false;  // replaces a sub-machine by the state in which it starts
  state = newState;
  const Machine::Node& node = machine->Nodes()[state];
  playback = {node.clip, node.Loops(), static_cast<double>(change.startTime * node.Length())};
  binding.ForgetWritten();  // so that the first pose sets all values
  if (!CallBehaviours(newState, [this](auto& b) { b.Enter(*this, State()); })) return false;
  // A behaviour may have called Play for this state, with another start time. PassTime follows requests for
  // other states.
  if (requested.node == newState) {
    playback.time = static_cast<double>(requested.startTime * node.Length());
    requested = {};
  }
  return true;
}

/// If `node` is a machine, enters it and its sub-machines, and sets `node` to the state that they lead to.
/// Returns false if a behaviour has reset or destroyed this animator.
bool Animator::EnterMachines(std::size_t& node) {
  const auto& nodes = machine->Nodes();
  while (nodes[node].IsMachine()) {
    if (!CallBehaviours(node, [this](auto& b) { b.EnterMachine(*this); })) return false;
    // Continues with the target of the first entry whose conditions hold, or else with the machine's first
    // node.
    const auto& entries = nodes[node].entries;
    const auto entry =
        std::find_if(entries.begin(), entries.end(), [this](auto& e) { return ConditionsHold(e); });
    if (entry != entries.end()) ResetTriggers(*entry);
    node = entry == entries.end() ? nodes[node].first : entry->to;
  }
  return true;
}

/// Writes the clip's present values to the objects. Before the first step, these are the values with which
/// the first state will start.
void Animator::ApplyPose() {
  ClipPlayback shown = playback;
  if (!state) {
    const Machine::Node& first = machine->Nodes()[machine->StartState(requested.node)];
    shown = {first.clip, first.Loops(), static_cast<double>(requested.startTime * first.Length())};
  }
  const float blend = oldState ? blendedSeconds / blendSeconds : 1;
  if (shown.clip) binding.ApplyPose(*shown.clip, shown.TimeInClip(), blend);
}

/// Calls Move or Reach of the behaviours of all playing states.
bool Animator::CallAfterPose(void (StateBehaviour::*callback)(Animator&, const AnimatorState&)) {
  const auto callState = [&](std::size_t node, const ClipPlayback& clip) {
    return CallBehaviours(node, [&](auto& b) { (b.*callback)(*this, SnapshotOf(node, clip.time)); });
  };
  return (!oldState || callState(oldState, oldPlayback)) && callState(state, playback);
}

AnimatorState Animator::SnapshotOf(std::size_t node, double time) const {
  const Machine::Node& state = machine->Nodes()[node];
  return {.name = state.name,
          .clip = state.clip ? std::string_view(state.clip->name) : std::string_view(),
          .tag = state.tag,
          .length = state.Length(),
          .speed = state.speed,
          .loop = state.Loops(),
          .normalisedTime = static_cast<float>(time / static_cast<double>(state.Length()))};
}

AnimatorState Animator::State() const {
  if (!machine) return {};
  if (state) return SnapshotOf(state, playback.time);
  AnimatorState first = SnapshotOf(machine->StartState(requested.node), 0);
  first.normalisedTime = requested.startTime;
  return first;
}

void Animator::Play(std::string_view name, float from) {
  const std::size_t node = machine ? machine->FindNode(name) : 0;
  if (node)
    requested = {.node = node, .startTime = from};
  else
    Warn("unknown state \"" + std::string(name) + '"');
}

const std::vector<Machine::Parameter>& Animator::Parameters() const {
  static const std::vector<Machine::Parameter> none;
  return machine ? machine->Parameters() : none;
}

/// Returns the parameters' values, and first copies the defaults if none was changed yet.
std::vector<double>& Animator::ValuesToChange() {
  if (parameterValues.empty())
    for (auto& p : machine->Parameters()) parameterValues.push_back(p.value);
  return parameterValues;
}

double Animator::ValueOf(std::size_t parameter) const {
  return parameterValues.empty() ? machine->Parameters()[parameter].value : parameterValues[parameter];
}

/// Returns the parameter's index. If the name is unknown, logs a warning and returns -1.
int Animator::FindParameter(const ParameterName& name) const {
  const int index = machine ? machine->FindParameter(name) : -1;
  if (index < 0) Warn("unknown parameter \"" + std::string(name.Text()) + '"');
  return index;
}

void Animator::SetNumber(const ParameterName& name, double value, Machine::Kind kind) {
  const int index = FindParameter(name);
  if (index < 0) return;
  const auto parameter = static_cast<std::size_t>(index);
  const auto knownKind = machine->Parameters()[parameter].kind;
  // A parameter of the kind Float also takes an int.
  const bool fits = knownKind == kind || (knownKind == Machine::Kind::Float && kind == Machine::Kind::Int);
  if (!fits) return Warn("wrong type for the parameter \"" + std::string(name.Text()) + '"');
  ValuesToChange()[parameter] = value;
}

double Animator::GetNumber(const ParameterName& name) const {
  const int index = FindParameter(name);
  return index < 0 ? 0 : ValueOf(static_cast<std::size_t>(index));
}

void Animator::SetTrigger(const ParameterName& name) {
  // Without a machine, SetNumber only logs a warning.
  if (!machine || Object().Active()) return SetNumber(name, 1, Machine::Kind::Trigger);
  const int index = FindParameter(name);
  if (index < 0) return;
  const Machine::Parameter& parameter = machine->Parameters()[static_cast<std::size_t>(index)];
  if (parameter.hasWarnedOfLoss) return;
  parameter.hasWarnedOfLoss = true;
  Warn("ignored the trigger \"" + std::string(name.Text()) + "\", as the object is inactive");
}

void Animator::ResetTrigger(const ParameterName& name) { SetNumber(name, 0, Machine::Kind::Trigger); }

void Animator::Warn(const std::string& fault) const {
  if (machine)
    machine->Warn(*this, fault);
  else
    Log::Warning(LogName() + ": no machine");
}

}  // namespace Engine
