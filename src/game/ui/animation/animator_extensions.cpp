#include "game/ui/animation/animator_extensions.h"

#include "engine/animate/skeleton.h"
#include "engine/scene/frame.h"

using Engine::Animator;

namespace {
constexpr float noWeight = -1;  // makes WaitForAnimation wait for a time of the clip instead of a weight

const Engine::Machine::Parameter* FindParameter(const Animator& animator, std::string_view name) {
  for (auto& parameter : animator.Parameters())
    if (parameter.name == name) return &parameter;
  return nullptr;
}

/// Whether the clip has reached `time`, or has stopped before that.
bool HasReachedTime(const Engine::Skeleton::ClipState& clip, float time) {
  return !clip.enabled || clip.normalisedTime >= time || clip.weight == 0 || clip.speed == 0;
}

/// Whether the clip has faded to `weight`. Clips fade out to weights below 0.5, and in to higher ones.
bool HasReachedWeight(const Engine::Skeleton::ClipState& clip, float weight) {
  const bool fadesOut = weight < 0.5f;
  const float finalWeight = std::clamp(weight, 0.f, 1.f);
  return fadesOut ? clip.weight <= finalWeight : clip.weight >= finalWeight;
}

/// An animator accepts parameters only once it is ready.
struct WhenReady {
  static Engine::Routine Fire(Engine::Ref<Animator> animator, std::string name) {
    co_await Engine::Until([&] { return !animator || animator->Ready(); });
    if (animator) animator->SetTrigger(name);
  }
  static Engine::Routine Set(Engine::Ref<Animator> animator, std::string name, float value) {
    co_await Engine::Until([&] { return !animator || animator->Ready(); });
    if (animator) animator->Set(name, value);
  }
};
}  // namespace

WaitForAnimation::WaitForAnimation(Engine::SceneObject* figure, std::string clip, float time, float weight)
    : figure(figure),
      name(std::move(clip)),
      time(std::clamp(time, 0.f, 1.f)),
      weight(weight),
      startFrame(Engine::Frame::Number()) {}

bool WaitForAnimation::operator()() const {
  if (Engine::Frame::Number() <= startFrame + 1) return false;  // the clip may not have started yet
  const auto* player = figure ? figure->Get<Engine::Skeleton>() : nullptr;
  if (!player) return true;  // the figure was destroyed, or has no Skeleton
  const auto clip = player->State(name);
  const bool waitsForTime = weight == noWeight;
  return waitsForTime ? HasReachedTime(clip, time) : HasReachedWeight(clip, weight);
}

namespace AnimatorExtensions {

bool HasParameter(const Animator& animator, std::string_view name) { return FindParameter(animator, name); }
bool HasParameterOfType(const Animator& animator, std::string_view name, Engine::Machine::Kind type) {
  const auto* parameter = FindParameter(animator, name);
  return parameter && parameter->kind == type;
}

void SetAnimationTriggerCachedIfNeeded(Engine::Behaviour& host, Animator& animator, std::string name) {
  if (animator.Ready())
    animator.SetTrigger(name);
  else
    host.StartRoutine(WhenReady::Fire(&animator, std::move(name)));
}
void SetAnimationFloatCachedIfNeeded(Engine::Behaviour& host, Animator& animator, std::string name,
                                     float value) {
  if (animator.Ready())
    animator.Set(name, value);
  else
    host.StartRoutine(WhenReady::Set(&animator, std::move(name), value));
}

::WaitForAnimation WaitForAnimation(Engine::SceneObject* figure, std::string clip, float time) {
  return {figure, std::move(clip), time, noWeight};
}
::WaitForAnimation WaitForAnimationWeight(Engine::SceneObject* figure, std::string clip, float weight) {
  return {figure, std::move(clip), /*time=*/0, weight};
}

}  // namespace AnimatorExtensions
