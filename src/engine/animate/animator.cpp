#include "engine/animate/animator.h"

#include "engine/animate/animation.h"
#include "engine/base/log.h"

namespace Engine {

ENGINE_REGISTER(Animator);

namespace {
/// Compares a parameter's value as in "Stage>2". Ignores a "!" before the condition.
bool ComparisonHolds(double value, const Machine::Condition& condition) {
  if (condition.comparison == '=') return value == condition.value;
  if (condition.comparison == '<') return value < condition.value;
  return value > condition.value;
}

ClipPlayback PlaybackFrom(float normalisedStart, const Machine::Node& state) {
  return {state.clip, state.Loops(), static_cast<double>(normalisedStart * state.Length())};
}
}  // namespace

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
  ++resetCount;  // ends a Step that is running: one of its behaviours may have deactivated the object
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

/// Calls `call` for each behaviour of the node, until one of them resets or destroys this animator.
template <class F>
Animator::Outcome Animator::CallBehaviours(std::size_t node, F&& call) {
  const std::uint32_t oldResetCount = resetCount;
  const Machine::Node& calledNode = machine->Nodes()[node];
  for (std::size_t i = 0; i < calledNode.behaviours.size(); ++i) {
    StateBehaviour& b = *behaviours[calledNode.firstBehaviour + i];
    CatchAndLog(&b, [&] { call(b); });
    if (WasResetSince(oldResetCount)) return AnimatorWasReset;
  }
  return Completed;
}

void Animator::Step(double seconds) {
  enteredStateInThisStep = false;
  const bool isFirstStep = !state;
  if (isFirstStep) {
    if (EnterRequestedState() == AnimatorWasReset) return;
    seconds = 0;  // the state starts now, so no time has passed in it
  }
  if (AdvanceMachine(seconds) == AnimatorWasReset) return;
  ApplyPose();
  // First the behaviours may move the whole object, and then its limbs.
  if (CallAfterPose(&StateBehaviour::Move) == AnimatorWasReset) return;
  CallAfterPose(&StateBehaviour::Reach);
}

/// Advances the machine by `seconds`: plays the present state up to its next transition, then the new state
/// up to its next one, and so on until the time is used up.
Animator::Outcome Animator::AdvanceMachine(double seconds) {
  constexpr int maxRoundsWithoutTime = 16;  // this many in a row count as an endless loop of transitions
  int roundsWithoutTime = 0;
  bool isStepDone = false;
  while (!isStepDone && roundsWithoutTime < maxRoundsWithoutTime) {
    double secondsPlayed = 0;
    if (requested.node) {  // code has called Play
      if (EnterRequestedState() == AnimatorWasReset) return AnimatorWasReset;
    } else {
      const DueTransition due = FindDueTransition(seconds);
      if (PlayUntil(due) == AnimatorWasReset) return AnimatorWasReset;
      secondsPlayed = due.secondsUntil;
      // If a behaviour has called Play, the next round enters the requested state.
      isStepDone = !due.transition && !requested.node;
    }
    seconds -= secondsPlayed;
    roundsWithoutTime = secondsPlayed > 0 ? 0 : roundsWithoutTime + 1;
  }
  if (!isStepDone)
    machine->Warn(*this,
                  "endless loop of transitions through the state \"" + machine->Nodes()[state].name + '"');
  return Completed;
}

/// Plays the present state until the transition is due, and then follows the transition. If none is due,
/// plays the state for the rest of the step.
Animator::Outcome Animator::PlayUntil(const DueTransition& due) {
  // Behaviours get an Update in each step, even if the game's time stands still. Only a state that has just
  // been entered, or is left at once, needs none.
  const bool staysInState = !due.transition && !enteredStateInThisStep;
  if (AdvanceStates(due.secondsUntil, /*updateWithoutTime=*/staysInState) == AnimatorWasReset)
    return AnimatorWasReset;
  // AdvanceStates has called behaviours and events. They may have called Play, which replaces the transition,
  // or changed a parameter on which it depends.
  const bool isStillDue = due.transition && !requested.node && ConditionsHold(*due.transition);
  return isStillDue ? FollowTransition(*due.transition) : Completed;
}

/// Returns the first transition that is due within `seconds`. If none is due, `secondsUntil` is all of this
/// time.
Animator::DueTransition Animator::FindDueTransition(double seconds) const {
  const Machine::Node& node = machine->Nodes()[state];
  const double speed = static_cast<double>(node.speed);
  const double endOfStep = playback.time + seconds * speed;
  const Machine::Transition* earliest = nullptr;
  double earliestTime = 0;
  for (auto& transition : node.transitions) {
    const double time = NextPossibleTime(transition);  // now or later, never in the past
    const bool isEarliestSoFar = earliest ? time < earliestTime : time <= endOfStep;
    if (!isEarliestSoFar || !ConditionsHold(transition)) continue;
    earliest = &transition;
    earliestTime = time;
  }
  if (!earliest) return {nullptr, seconds};
  // At speed 0, the clip stands still, so only a transition at its present time can be due.
  return {earliest, speed > 0 ? (earliestTime - playback.time) / speed : 0};
}

/// Returns the next playback time at which the transition is possible: the present time or a later one. In a
/// loop, an exit time up to 1 is reached again in each round.
double Animator::NextPossibleTime(const Machine::Transition& transition) const {
  const bool isAlwaysPossible = transition.exitTime < 0;
  if (isAlwaysPossible) return playback.time;
  const Machine::Node& node = machine->Nodes()[state];
  // An exit time of 1 is the end of the clip.
  const double exitTime = static_cast<double>(transition.exitTime),
               length = static_cast<double>(node.Length());
  double roundOfExit = 0;  // counted from 0
  const bool isInEachRound = node.Loops() && exitTime <= 1;
  if (isInEachRound) {
    const double roundsPlayed = playback.time / length;  // such as 2.3 in the round number 2
    roundOfExit =
        std::max(0., std::ceil(roundsPlayed - exitTime));  // the first one whose exit isn't over yet
  }
  return std::max(playback.time, (roundOfExit + exitTime) * length);
}

bool Animator::ConditionsHold(const Machine::Transition& transition) const {
  for (auto& condition : transition.when) {
    const bool isTrue = ComparisonHolds(ValueOf(condition.parameter), condition);
    const bool mustBeTrue = !condition.negated;  // with a "!", it must be false
    if (isTrue != mustBeTrue) return false;
  }
  return true;
}

Animator::Outcome Animator::FollowTransition(const Machine::Transition& transition) {
  ResetTriggers(transition);
  return EnterState({.node = transition.to, .blendLength = transition.blend});
}

/// Resets the triggers that have caused the transition.
void Animator::ResetTriggers(const Machine::Transition& transition) {
  for (auto& condition : transition.when)
    if (machine->Parameters()[condition.parameter].kind == Machine::Kind::Trigger)
      MutableValues()[condition.parameter] = 0;
}

/// Advances the present state and, during a blend, the old one, and calls Update of their behaviours. If
/// `seconds` is 0, calls Update only for the present state, and only with `updateWithoutTime`.
Animator::Outcome Animator::AdvanceStates(double seconds, bool updateWithoutTime) {
  if (oldState && seconds > 0) {
    const double secondsInBlend = std::min(seconds, static_cast<double>(blendLength - timeInBlend));
    timeInBlend += static_cast<float>(secondsInBlend);
    if (AdvanceState(oldState, oldPlayback, secondsInBlend, /*callUpdate=*/true) == AnimatorWasReset)
      return AnimatorWasReset;
    if (timeInBlend >= blendLength && EndBlend() == AnimatorWasReset) return AnimatorWasReset;
  }
  return AdvanceState(state, playback, seconds, /*callUpdate=*/seconds > 0 || updateWithoutTime);
}

Animator::Outcome Animator::AdvanceState(std::size_t node, ClipPlayback& clip, double seconds,
                                         bool callUpdate) {
  // At speed 0 a clip stands still, and calls none of its events.
  const double speed = static_cast<double>(machine->Nodes()[node].speed);
  const auto isStillPlaying = [this, oldResetCount = resetCount] { return !WasResetSince(oldResetCount); };
  if (speed > 0 && !clip.Advance(clip.time + seconds * speed, binding, isStillPlaying))
    return AnimatorWasReset;
  if (!callUpdate) return Completed;
  return CallBehaviours(node, [&](auto& b) { b.Update(*this, SnapshotOf(node, clip.time)); });
}

/// Ends the blend, and with it the old state.
Animator::Outcome Animator::EndBlend() {
  const std::size_t endedState = oldState;
  oldState = 0;
  return CallExit(endedState, oldPlayback);
}

Animator::Outcome Animator::CallExit(std::size_t node, const ClipPlayback& clip) {
  return CallBehaviours(node, [&](auto& b) { b.Exit(*this, SnapshotOf(node, clip.time)); });
}

/// Enters the state that Play has requested or, without a request, the machine's first state.
Animator::Outcome Animator::EnterRequestedState() {
  const StateChange change = requested;
  requested = {};
  return EnterState(change);
}

/// Leaves the present state, and enters the new one. If `change` names a sub-machine, enters the state in
/// which that starts.
Animator::Outcome Animator::EnterState(const StateChange& change) {
  if (LeaveState(change.blendLength) == AnimatorWasReset) return AnimatorWasReset;
  const std::optional<std::size_t> newState = EnterMachines(change.node);
  if (!newState) return AnimatorWasReset;  // by a behaviour of a machine
  state = *newState;
  enteredStateInThisStep = true;
  playback = PlaybackFrom(change.normalisedStart, machine->Nodes()[state]);
  binding.WriteAllInNextPose();  // as other code may have changed some values
  if (CallBehaviours(state, [this](auto& b) { b.Enter(*this, State()); }) == AnimatorWasReset)
    return AnimatorWasReset;
  ApplyStartTimeSetByEnter();
  return Completed;
}

/// To start the clip at another time, a behaviour's Enter calls Play for the state that is being entered. So
/// this call of Play doesn't enter the state again.
void Animator::ApplyStartTimeSetByEnter() {
  if (requested.node != state) return;
  playback = PlaybackFrom(requested.normalisedStart, machine->Nodes()[state]);
  requested = {};
}

/// Ends the present state or, with a blend, lets it play on as `oldState` until the blend ends.
Animator::Outcome Animator::LeaveState(float secondsOfBlend) {
  const bool isStillBlending = oldState != 0;
  if (isStillBlending && EndBlend() == AnimatorWasReset) return AnimatorWasReset;
  if (!state) return Completed;  // the machine has only just started
  if (secondsOfBlend <= 0) return CallExit(state, playback);
  oldState = state;
  oldPlayback = playback;
  blendLength = secondsOfBlend;
  timeInBlend = 0;
  binding.StoreBlendStart();  // the present values, from which the blend starts
  return Completed;
}

/// If `node` is a machine, enters it and its sub-machines, and returns the state that they lead to. Returns
/// nothing if a behaviour has reset or destroyed this animator.
std::optional<std::size_t> Animator::EnterMachines(std::size_t node) {
  const auto& nodes = machine->Nodes();
  while (nodes[node].IsMachine()) {
    if (CallBehaviours(node, [this](auto& b) { b.EnterMachine(*this); }) == AnimatorWasReset) return {};
    // Continues with the target of the first entry whose conditions hold, or else with the machine's first
    // node.
    const auto& entries = nodes[node].entries;
    const auto entry =
        std::find_if(entries.begin(), entries.end(), [this](auto& e) { return ConditionsHold(e); });
    if (entry != entries.end()) ResetTriggers(*entry);
    node = entry == entries.end() ? nodes[node].firstNode : entry->to;
  }
  return node;
}

/// Writes the clip's present values to the objects. Before the first step, these are the values with which
/// the first state will start.
void Animator::ApplyPose() {
  const ClipPlayback shown = state ? playback : PlaybackOfFirstState();
  if (!shown.clip) return;
  // During a blend, `binding` mixes the new clip with the pose that LeaveState has stored in it.
  const float shareOfNewClip = oldState ? timeInBlend / blendLength : 1;
  binding.ApplyPose(*shown.clip, shown.TimeInClip(), shareOfNewClip);
}

/// Returns the clip and the start time of the state that the first step will enter.
ClipPlayback Animator::PlaybackOfFirstState() const {
  const std::size_t firstState = machine->StartState(requested.node);
  return PlaybackFrom(requested.normalisedStart, machine->Nodes()[firstState]);
}

/// Calls Move or Reach of the behaviours of all playing states.
Animator::Outcome Animator::CallAfterPose(void (StateBehaviour::*callback)(Animator&, const AnimatorState&)) {
  const auto callState = [&](std::size_t node, const ClipPlayback& clip) {
    return CallBehaviours(node, [&](auto& b) { (b.*callback)(*this, SnapshotOf(node, clip.time)); });
  };
  if (oldState && callState(oldState, oldPlayback) == AnimatorWasReset) return AnimatorWasReset;
  return callState(state, playback);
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
  first.normalisedTime = requested.normalisedStart;
  return first;
}

void Animator::Play(std::string_view name, float normalisedStart) {
  const std::size_t node = machine ? machine->FindNode(name) : 0;
  if (node)
    requested = {.node = node, .normalisedStart = normalisedStart};
  else
    Warn("unknown state \"" + std::string(name) + '"');
}

const std::vector<Machine::Parameter>& Animator::Parameters() const {
  static const std::vector<Machine::Parameter> none;
  return machine ? machine->Parameters() : none;
}

/// Returns the parameters' values, and first copies the defaults if none was changed yet.
std::vector<double>& Animator::MutableValues() {
  if (parameterValues.empty())
    for (auto& p : machine->Parameters()) parameterValues.push_back(p.defaultValue);
  return parameterValues;
}

double Animator::ValueOf(std::size_t parameter) const {
  return parameterValues.empty() ? machine->Parameters()[parameter].defaultValue : parameterValues[parameter];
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
  MutableValues()[parameter] = value;
}

double Animator::GetNumber(const ParameterName& name) const {
  const int index = FindParameter(name);
  return index < 0 ? 0 : ValueOf(static_cast<std::size_t>(index));
}

void Animator::SetTrigger(const ParameterName& name) {
  const bool isIgnored = machine && !Object().Active();
  if (isIgnored)
    WarnOfIgnoredTrigger(name);
  else
    SetNumber(name, 1, Machine::Kind::Trigger);
}

/// Logs a warning once for each trigger, even if several animators use the same machine.
void Animator::WarnOfIgnoredTrigger(const ParameterName& name) {
  const int index = FindParameter(name);
  if (index < 0) return;
  const Machine::Parameter& trigger = machine->Parameters()[static_cast<std::size_t>(index)];
  if (trigger.hasWarnedOfLoss) return;
  trigger.hasWarnedOfLoss = true;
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
