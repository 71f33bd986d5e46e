#include "game/gameplay/bubbles/visuals/bubble_animation_trigger.h"

#include "engine/base/random.h"
#include "game/core/pools/pool_item.h"
#include "game/gameplay/bubbles/components/bubble_component.h"
#include "game/gameplay/contracts/bubble_type_extension.h"

namespace QIV::Gameplay {

using Engine::Listen;
ENGINE_REGISTER(BubbleAnimationTrigger);

void BubbleAnimationTrigger::Created() {
  bubble = Object().FindInSelfOrAncestors<IBubble>();
  Engine::Require(bubble && animator,
                  "BubbleAnimationTrigger must be inside a bubble, and needs an animator");
  animator->SetClearWhenOff(true);
  bubble->OnInitialized().RegisterListener(Listen<&BubbleAnimationTrigger::BubbleInitialized>(this));
}

void BubbleAnimationTrigger::SetupEvents() {
  if (std::exchange(initialized, true)) return;
  auto& item = dynamic_cast<Vexo::PoolSystem::IPoolItem&>(*bubble);
  item.OnSpawn().RegisterListener(Listen<&BubbleAnimationTrigger::Happened>(this, BubbleEvent::OnSpawn));
  item.OnDespawned().RegisterListener(Listen<&BubbleAnimationTrigger::Despawned>(this));

  // Animals and the first two kinds of wood play OnDestroy when they start to fall, other bubbles when they
  // have left the screen. Bosses play it when they are defeated.
  const BubbleType type = bubble->Type();
  const auto destroyed = Listen<&BubbleAnimationTrigger::Happened>(this, BubbleEvent::OnDestroy);
  if (BubbleTypeExtension::IsAnimalRescue(type) || type == BubbleType::WoodBubbleLevel1 ||
      type == BubbleType::WoodBubbleLevel2)
    bubble->OnDropped().RegisterListener(destroyed);
  else if (!BubbleTypeExtension::IsBossBubble(type))
    bubble->OnDroppedOutOfScreen().RegisterListener(destroyed);

  std::vector<BubbleComponents::BubbleComponentBase*> components;
  bubble->BubbleObject().FindAllInSubtree(components, true);
  for (auto* component : components)
    component->OnNeedsAnimation.RegisterListener(Listen<&BubbleAnimationTrigger::Show>(this));
  Happened(BubbleEvent::OnSpawn);  // the bubble spawned before the listener above was registered
}

void BubbleAnimationTrigger::Show(AnimationRequest request) {
  const auto [event, atStart] = request;
  for (List list = 0; list < pairs.size(); ++list) {
    if (pairs[list].initialEvent != event) continue;
    StopPlaying();
    switch (event) {
      case BubbleEvent::OnSpawnerSpawns:
      case BubbleEvent::OnBossBeeSpawns:
        Count(Kind::Spawn);
        PlayList(list, false, [this] { Release(Kind::Spawn); });
        break;
      case BubbleEvent::OnDynamicBlockerChangedStateToColored:
      case BubbleEvent::OnDynamicBlockerChangedStateToBlocker:
        if (!atStart) Count(Kind::ActiveBlocker);
        currentQueue =
            StartRoutine(ProcessAnimationQueue(list, atStart, [this] { Release(Kind::ActiveBlocker); }));
        break;
      case BubbleEvent::OnGhostMaterializes:
      case BubbleEvent::OnGhostDematerializes:
        currentQueue = StartRoutine(ProcessAnimationQueue(list, atStart, nullptr));
        break;
      case BubbleEvent::OnSpawn:
      case BubbleEvent::OnHitByBubble:
      case BubbleEvent::OnDestroy:
      case BubbleEvent::OnRotatorRotates:
      case BubbleEvent::OnWoodbubbleGetsDamaged:
      case BubbleEvent::OnHurtBossBee: PlayList(list, event == BubbleEvent::OnSpawn); break;
    }
  }
}

void BubbleAnimationTrigger::PlayList(List list, bool skipWaitingTime, std::function<void()> onDone) {
  const auto& animations = pairs[list].animations;
  if (animations.empty() || bubble->CurrentState() == BubbleState::Destroyed || !ActiveAndEnabled()) {
    if (onDone) onDone();
    return;
  }
  const AnimationSettings& only = animations[0];
  if (animations.size() > 1)
    currentQueue = StartRoutine(ScheduleWeightbasedAnimations(list, skipWaitingTime));
  else if (only.loop)
    currentlyScheduledIdle = StartRoutine(ScheduleRepeatingAnimation(
        only.name, only.speed, only.minTimeInBetweenLoops, only.maxTimeInBetweenLoops));
  else
    currentlyScheduledIdle =
        StartRoutine(PlayOffsetAnimation(only.name, only.offset, only.speed, std::move(onDone), true));
}

void BubbleAnimationTrigger::TriggerIdle() {
  for (List list = 0; list < pairs.size(); ++list)
    if (pairs[list].isIdle && bubble->CurrentState() != BubbleState::Destroyed)
      currentQueue = StartRoutine(ScheduleWeightbasedAnimations(list, true));
}

/// Plays the transition clips once each, then the looping ones.
Engine::Routine BubbleAnimationTrigger::ProcessAnimationQueue(List list, bool skipNonloopables,
                                                              std::function<void()> onDone) {
  for (std::size_t i = 0; !skipNonloopables && i < pairs[list].animations.size(); ++i) {
    const AnimationSettings& clip = pairs[list].animations[i];
    if (clip.loop) continue;
    currentlyScheduledIdle = StartRoutine(PlayOffsetAnimation(clip.name, clip.offset, clip.speed, onDone));
    co_await Engine::Ended(currentlyScheduledIdle);
  }
  currentQueue = StartRoutine(ScheduleWeightbasedAnimations(list, true));
}

Engine::Routine BubbleAnimationTrigger::ScheduleWeightbasedAnimations(List list, bool skipWaitingTime) {
  for (;; skipWaitingTime = false) {
    const auto& animations = pairs[list].animations;
    const int total = GetSummedPropability(animations);
    const int target =
        total > 0 ? Engine::Random::Visuals().Int(0, total) : -1;  // -1: the first looping clip
    const AnimationSettings* clip = GetElementWithThatProbability(animations, target);
    if (!clip) co_return;
    if (skipWaitingTime)
      co_await Engine::NextFrame();
    else
      co_await Engine::Seconds(
          Engine::Random::Visuals().Float(clip->minTimeInBetweenLoops, clip->maxTimeInBetweenLoops));
    animator->SetTimeScale(clip->speed);
    animator->Play(clip->name);
  }
}

int BubbleAnimationTrigger::GetSummedPropability(const std::vector<AnimationSettings>& of) {
  int sum = 0;
  for (const AnimationSettings& clip : of) sum += clip.loop ? clip.weighting : 0;
  return sum;
}

const AnimationSettings* BubbleAnimationTrigger::GetElementWithThatProbability(
    const std::vector<AnimationSettings>& from, int targetWeight) {
  int sum = 0;
  for (const AnimationSettings& clip : from)
    if (clip.loop && (sum += clip.weighting) > targetWeight) return &clip;
  return nullptr;
}

void BubbleAnimationTrigger::StopPlaying() {
  StopRoutine(currentQueue);
  StopRoutine(currentlyScheduledIdle);
  Release(Kind::Spawn);
  Release(Kind::ActiveBlocker);
}

void BubbleAnimationTrigger::Despawned() {
  StopPlaying();
  animator->Clear();
}

void BubbleAnimationTrigger::Count(Kind kind) {
  if (!std::exchange(counted[static_cast<std::size_t>(kind)], true)) RunningAnimations::Began(kind);
}
void BubbleAnimationTrigger::Release(Kind kind) {
  if (std::exchange(counted[static_cast<std::size_t>(kind)], false)) RunningAnimations::Ended(kind);
}

}  // namespace QIV::Gameplay
