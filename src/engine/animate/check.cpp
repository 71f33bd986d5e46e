/*
 * Walks an object tree from the top down and tests the clips of each skeleton and state machine
 * against the object that holds them. For a machine, it also follows the transitions that a
 * waiting behaviour can set off, to see whether they lead to the event that ends the wait.
 * Findings go to the caller's `report`, and the walk continues after them.
 */
#include "engine/animate/check.h"

#include "engine/animate/animator.h"
#include "engine/animate/skeleton.h"
#include "engine/scene/content_check.h"

namespace Engine {

static const ContentCheck animationCheck(&CheckAnimation);

namespace {

void CheckClips(Clips& clips, SceneObject& object, const ClipBinding::Report& report) {
  // A binding of its own for each set of clips keeps the check apart from the one with which an
  // Animator plays.
  ClipBinding binding;
  binding.Bind(clips, object, report);
  for (auto& clip : clips.All())
    for (auto& event : clip->events) binding.CallEvent(event, report);
}

/// Whether the clip of a state calls the operation. Also searches the states that follow without a condition,
/// over at most `maxTransitions`.
bool CallsOperation(const Machine& machine, std::size_t node, std::string_view operation,
                    std::size_t maxTransitions) {
  // A transition may lead to a sub-machine, so the search looks at the state in which that starts.
  const Machine::Node& state = machine.Nodes()[machine.StartState(node)];
  // At speed 0 a clip stands still and calls none of its events, so they don't count.
  if (state.clip && state.speed > 0)
    for (auto& event : state.clip->events)
      if (event.operation == operation) return true;
  // Also ends the search in a cycle: with a limit of 2, A to B to A stops at the second A.
  if (maxTransitions == 0) return false;
  return std::any_of(state.transitions.begin(), state.transitions.end(), [&](auto& t) {
    // A transition with conditions may never be followed, so it can't be relied on to end the
    // wait.
    return t.when.empty() && CallsOperation(machine, t.to, operation, maxTransitions - 1);
  });
}

/// Checks that each clip that a behaviour starts also calls the operation for which the behaviour waits.
void CheckAwaitedCalls(const Machine& machine, const IWaitsForClips& waiting, const std::string& waitingName,
                       const ClipBinding::Report& report) {
  const auto& nodes = machine.Nodes();
  const int parameter = machine.FindParameter(waiting.DrivenParameter());
  if (parameter < 0)
    return report(machine.Clips().Location(nodes[0].line) + waitingName + " sets the parameter \"" +
                  std::string(waiting.DrivenParameter()) + "\", which this machine does not have");
  for (auto& node : nodes)
    for (auto& transition : node.transitions) {
      // The comparison and a "!" don't matter here: "Stage>2" and "!Stage" both depend on Stage.
      const bool dependsOnParameter = std::any_of(
          transition.when.begin(), transition.when.end(),
          [&](auto& condition) { return condition.parameter == static_cast<std::size_t>(parameter); });
      // A path that visits no node twice has fewer transitions than there are nodes, so this limit
      // cuts off no reachable state.
      if (dependsOnParameter &&
          !CallsOperation(machine, transition.to, waiting.EndOperation(), /*maxTransitions=*/nodes.size()))
        report(machine.Clips().Location(transition.line) + waitingName + " waits for " +
               std::string(waiting.EndOperation()) + ", but the state " + nodes[transition.to].name +
               " never calls it");
    }
}

}  // namespace

void CheckAnimation(SceneObject& object, const ClipBinding::Report& report) {
  for (auto& b : object.Behaviours()) {
    if (auto* skeleton = dynamic_cast<Skeleton*>(b.get()); skeleton && skeleton->GetClips()) {
      CheckClips(skeleton->GetClips()->Clips(), object, report);
      CheckClips(skeleton->GetClips()->Skins(), object, report);
    }
    auto* animator = dynamic_cast<Animator*>(b.get());
    if (!animator || !animator->GetMachine()) continue;
    const Machine& machine = *animator->GetMachine();
    // Only behaviours on the Animator's own object are compared with its machine, not those of
    // parents or children.
    CheckClips(machine.Clips(), object, report);
    // These behaviours start a clip, and wait until an event in the clip calls a certain function.
    for (auto& other : object.Behaviours())
      if (auto* waiting = dynamic_cast<IWaitsForClips*>(other.get()))
        CheckAwaitedCalls(machine, *waiting, other->LogName(), report);
  }
  for (auto& child : object.Children()) CheckAnimation(*child, report);
}

}  // namespace Engine
