#include "engine/animate/check.h"

#include "engine/animate/animator.h"
#include "engine/animate/skeleton.h"
#include "engine/scene/content_check.h"

namespace Engine {

static const ContentCheck check(&CheckAnimation);

namespace {

void CheckClips(Clips& clips, SceneObject& object, const ClipBinding::Report& report) {
  ClipBinding binding;
  binding.Bind(clips, object, report);
  for (auto& clip : clips.All())
    for (auto& event : clip->events) binding.Call(event, report);
}

/// Whether this state's clip calls the operation. Also searches states that follow without a condition.
bool Calls(const Machine& machine, std::size_t place, std::string_view operation, std::size_t steps) {
  const Machine::Node& state = machine.Nodes()[machine.Start(place)];
  if (state.clip && state.speed > 0)
    for (auto& event : state.clip->events)
      if (event.operation == operation) return true;
  if (steps == 0) return false;
  return std::any_of(state.transitions.begin(), state.transitions.end(),
                     [&](auto& t) { return t.when.empty() && Calls(machine, t.to, operation, steps - 1); });
}

void CheckWaiting(const Machine& machine, const IWaitsForClips& waits, const std::string& who,
                  const ClipBinding::Report& report) {
  const auto& nodes = machine.Nodes();
  const int parameter = machine.Find(waits.DrivenParameter());
  if (parameter < 0)
    return report(machine.Clips().Place(nodes[0].line) + who + " sets the parameter \"" +
                  std::string(waits.DrivenParameter()) + "\", which this machine does not have");
  for (auto& node : nodes)
    for (auto& t : node.transitions) {
      const bool started = std::any_of(t.when.begin(), t.when.end(), [&](auto& c) {
        return c.parameter == static_cast<std::size_t>(parameter);
      });
      if (started && !Calls(machine, t.to, waits.EndOperation(), nodes.size()))
        report(machine.Clips().Place(t.line) + who + " waits for " + std::string(waits.EndOperation()) +
               ", but the state " + nodes[t.to].name + " never calls it");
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
    CheckClips(machine.Clips(), object, report);
    for (auto& other : object.Behaviours())
      if (auto* waits = dynamic_cast<IWaitsForClips*>(other.get()))
        CheckWaiting(machine, *waits, other->Where(), report);
  }
  for (auto& child : object.Children()) CheckAnimation(*child, report);
}

}  // namespace Engine
