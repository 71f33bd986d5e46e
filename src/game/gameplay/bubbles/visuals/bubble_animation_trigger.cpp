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

/// Listens to all events for which the bubble may have clips. Only the first call has an effect.
void BubbleAnimationTrigger::SetupEvents() {
  if (initialized) return;
  initialized = true;
  auto& item = dynamic_cast<Vexo::PoolSystem::IPoolItem&>(*bubble);
  item.OnSpawn().RegisterListener(
      Listen<&BubbleAnimationTrigger::PlayClipsOfEvent>(this, BubbleEvent::OnSpawn));
  item.OnDespawned().RegisterListener(Listen<&BubbleAnimationTrigger::Despawned>(this));
  RegisterForDrop();
  // All other clips are requested by the bubble's components.
  std::vector<BubbleComponents::BubbleComponentBase*> components;
  bubble->BubbleObject().FindAllInSubtree(components, /*inactiveToo=*/true);
  for (auto* component : components)
    component->OnNeedsAnimation.RegisterListener(Listen<&BubbleAnimationTrigger::PlayClipsOf>(this));
  PlayClipsOfEvent(BubbleEvent::OnSpawn);  // the bubble spawned before the listener above was registered
}

/// A bubble that drops plays its clips of OnDestroy.
void BubbleAnimationTrigger::RegisterForDrop() {
  const BubbleType type = bubble->Type();
  if (BubbleTypeExtension::IsBossBubble(type)) return;  // BubbleComponentBoss requests these clips
  const auto playDestroyClips =
      Listen<&BubbleAnimationTrigger::PlayClipsOfEvent>(this, BubbleEvent::OnDestroy);
  const bool playsWhileFalling = BubbleTypeExtension::IsAnimalRescue(type) ||
                                 type == BubbleType::WoodBubbleLevel1 || type == BubbleType::WoodBubbleLevel2;
  if (playsWhileFalling)
    bubble->OnDropped().RegisterListener(playDestroyClips);
  else
    bubble->OnDroppedOutOfScreen().RegisterListener(playDestroyClips);
}

/// Plays the clips that the template lists for the event.
void BubbleAnimationTrigger::PlayClipsOf(AnimationRequest request) {
  for (ClipsIndex clipsIndex = 0; clipsIndex < pairs.size(); ++clipsIndex)
    if (pairs[clipsIndex].initialEvent == request.event) PlayInsteadOfCurrentClip(clipsIndex, request);
}

/// Plays the clips that the bubble has for the requested event. If the event changes the bubble's state, a
/// transition comes first. The next shot waits for clips that are counted as running.
void BubbleAnimationTrigger::PlayInsteadOfCurrentClip(ClipsIndex clipsIndex, AnimationRequest request) {
  StopPlaying();
  if (request.skipTransition) return RepeatLoopingClips(clipsIndex);
  switch (request.event) {
    case BubbleEvent::OnSpawnerSpawns:
    case BubbleEvent::OnBossBeeSpawns:
      CountAsRunning(Kind::Spawn);
      PlayClips(clipsIndex, /*skipWaitingTime=*/false, [this] { StopCounting(Kind::Spawn); });
      break;
    case BubbleEvent::OnDynamicBlockerChangedStateToColored:
    case BubbleEvent::OnDynamicBlockerChangedStateToBlocker:
      CountAsRunning(Kind::ActiveBlocker);
      PlayTransitionAndLoop(clipsIndex, [this] { StopCounting(Kind::ActiveBlocker); });
      break;
    case BubbleEvent::OnGhostMaterializes:
    case BubbleEvent::OnGhostDematerializes: PlayTransitionAndLoop(clipsIndex); break;
    case BubbleEvent::OnSpawn:
    case BubbleEvent::OnHitByBubble:
    case BubbleEvent::OnDestroy:
    case BubbleEvent::OnRotatorRotates:
    case BubbleEvent::OnWoodbubbleGetsDamaged:
    case BubbleEvent::OnHurtBossBee:
      // If a new bubble has several idle clips, the first one begins without the usual pause.
      PlayClips(clipsIndex, /*skipWaitingTime=*/request.event == BubbleEvent::OnSpawn);
      break;
  }
}

/// Plays several clips in random order for ever, or a single clip once or in a loop. Calls `onDone` after a
/// clip that plays once, or immediately if the bubble can't play any.
void BubbleAnimationTrigger::PlayClips(ClipsIndex clipsIndex, bool skipWaitingTime,
                                       std::function<void()> onDone) {
  const auto& animations = pairs[clipsIndex].animations;
  if (animations.empty() || bubble->CurrentState() == BubbleState::Destroyed || !ActiveAndEnabled()) {
    if (onDone) onDone();
    return;
  }
  const AnimationSettings& firstClip = animations[0];
  if (animations.size() > 1)
    currentLoop = StartRoutine(ScheduleWeightbasedAnimations(clipsIndex, skipWaitingTime));
  else if (firstClip.loop)
    currentlyScheduledIdle = StartRoutine(ScheduleRepeatingAnimation(
        firstClip.name, firstClip.speed, firstClip.minTimeInBetweenLoops, firstClip.maxTimeInBetweenLoops));
  else
    currentlyScheduledIdle =
        StartRoutine(PlayOffsetAnimation(firstClip.name, firstClip.offset, firstClip.speed, std::move(onDone),
                                         /*playIdleAfter=*/true));
}

void BubbleAnimationTrigger::TriggerIdle() {
  for (ClipsIndex clipsIndex = 0; clipsIndex < pairs.size(); ++clipsIndex)
    if (pairs[clipsIndex].isIdle && bubble->CurrentState() != BubbleState::Destroyed)
      RepeatLoopingClips(clipsIndex);
}

/// Shows how the bubble changes into a new state, and then plays the clips that loop in this state.
void BubbleAnimationTrigger::PlayTransitionAndLoop(ClipsIndex clipsIndex, std::function<void()> onDone) {
  currentQueue = StartRoutine(ProcessAnimationQueue(clipsIndex, std::move(onDone)));
}

/// Plays the transition clips once each, then the looping ones.
Engine::Routine BubbleAnimationTrigger::ProcessAnimationQueue(ClipsIndex clipsIndex,
                                                              std::function<void()> onDone) {
  for (std::size_t i = 0; i < pairs[clipsIndex].animations.size(); ++i) {
    const AnimationSettings& clip = pairs[clipsIndex].animations[i];
    if (clip.loop) continue;
    currentlyScheduledIdle = StartRoutine(PlayOffsetAnimation(clip.name, clip.offset, clip.speed, onDone));
    co_await Engine::Ended(currentlyScheduledIdle);
  }
  RepeatLoopingClips(clipsIndex);
}

void BubbleAnimationTrigger::RepeatLoopingClips(ClipsIndex clipsIndex) {
  currentLoop = StartRoutine(ScheduleWeightbasedAnimations(clipsIndex, /*skipWaitingTime=*/true));
}

/// Plays looping clips for ever. Each time, chooses the next one at random, by weight.
Engine::Routine BubbleAnimationTrigger::ScheduleWeightbasedAnimations(ClipsIndex clipsIndex,
                                                                      bool skipWaitingTime) {
  while (true) {
    const auto& animations = pairs[clipsIndex].animations;
    const int totalWeight = GetSummedPropability(animations);
    const int targetWeight = totalWeight > 0 ? Engine::Random::Visuals().Int(0, totalWeight)
                                             : -1;  // -1 selects the first looping clip
    const AnimationSettings* clip = GetElementWithThatProbability(animations, targetWeight);
    if (!clip) co_return;
    if (skipWaitingTime)
      co_await Engine::NextFrame();
    else
      co_await Engine::Seconds(
          Engine::Random::Visuals().Float(clip->minTimeInBetweenLoops, clip->maxTimeInBetweenLoops));
    skipWaitingTime = false;  // only the first clip begins immediately
    animator->SetTimeScale(clip->speed);
    animator->Play(clip->name);
  }
}

int BubbleAnimationTrigger::GetSummedPropability(const std::vector<AnimationSettings>& clips) {
  int sum = 0;
  for (const AnimationSettings& clip : clips) sum += clip.loop ? clip.weighting : 0;
  return sum;
}

const AnimationSettings* BubbleAnimationTrigger::GetElementWithThatProbability(
    const std::vector<AnimationSettings>& clips, int targetWeight) {
  int sum = 0;
  for (const AnimationSettings& clip : clips) {
    if (!clip.loop) continue;
    sum += clip.weighting;
    if (sum > targetWeight) return &clip;
  }
  return nullptr;
}

void BubbleAnimationTrigger::StopPlaying() {
  StopRoutine(currentQueue);
  StopRoutine(currentLoop);
  StopRoutine(currentlyScheduledIdle);
  StopCounting(Kind::Spawn);
  StopCounting(Kind::ActiveBlocker);
}

void BubbleAnimationTrigger::Despawned() {
  StopPlaying();
  animator->Clear();
}

void BubbleAnimationTrigger::CountAsRunning(Kind kind) {
  bool& isCounted = counted[static_cast<std::size_t>(kind)];
  if (!isCounted) RunningAnimations::Began(kind);
  isCounted = true;
}

void BubbleAnimationTrigger::StopCounting(Kind kind) {
  bool& isCounted = counted[static_cast<std::size_t>(kind)];
  if (isCounted) RunningAnimations::Ended(kind);
  isCounted = false;
}

}  // namespace QIV::Gameplay
