// Plays the clips of a bubble's skeleton: those for its events, and idle ones in between.
#pragma once
#include "game/gameplay/bubbles/running_animations.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/contracts/i_bubble_component.h"
#include "game/ui/animation/bone_animation_trigger.h"

namespace QIV::Gameplay {

/// Plays a clip when something happens to the bubble. If a BubbleEvent has several looping clips, plays one
/// after another. Each time, it chooses the next clip at random, by weight.
class BubbleAnimationTrigger : public BoneAnimationTrigger {
 public:
  /// The clips for a BubbleEvent. If isIdle is true, they also play when another clip has ended.
  struct BubbleEventPair {
    static void Describe(Engine::Description<BubbleEventPair>& d) {
      d.Fields<&BubbleEventPair::initialEvent, &BubbleEventPair::isIdle, &BubbleEventPair::animations>();
    }
    BubbleEvent initialEvent = BubbleEvent::OnSpawn;
    bool isIdle = false;
    std::vector<AnimationSettings> animations;
  };

  static void Describe(Engine::Description<BubbleAnimationTrigger>& d) {
    d.Base<BoneAnimationTrigger>().Fields<&BubbleAnimationTrigger::pairs>();
  }
  void Created() override;

  /// Adds up the weights of the looping clips until the sum exceeds `targetWeight`. Returns the clip that was
  /// added last, or null if the sum stays too small.
  static const AnimationSettings* GetElementWithThatProbability(const std::vector<AnimationSettings>& clips,
                                                                int targetWeight);
  static int GetSummedPropability(const std::vector<AnimationSettings>& clips);

 protected:
  void SetupEvents() override;
  void TriggerIdle() override;

 private:
  using Kind = RunningAnimations::Kind;
  using ClipsIndex = std::size_t;  // of an event's clips in `pairs`; a pointer could dangle in a routine

  void BubbleInitialized(const BubbleComponentDataList&, IGameplayServiceForBubbles*, IRackForBubbles*) {
    SetupEvents();
  }
  void RegisterForDrop();
  void PlayClipsOf(AnimationRequest request);
  void PlayClipsOfEvent(BubbleEvent event) { PlayClipsOf({event}); }
  void PlayInsteadOfCurrentClip(ClipsIndex clipsIndex, AnimationRequest request);
  void PlayClips(ClipsIndex clipsIndex, bool skipWaitingTime, std::function<void()> onDone = nullptr);
  void PlayTransitionAndLoop(ClipsIndex clipsIndex, std::function<void()> onDone = nullptr);
  Engine::Routine ProcessAnimationQueue(ClipsIndex clipsIndex, std::function<void()> onDone);
  void RepeatLoopingClips(ClipsIndex clipsIndex);
  Engine::Routine ScheduleWeightbasedAnimations(ClipsIndex clipsIndex, bool skipWaitingTime);
  void StopPlaying();
  void Despawned();

  /// Adds this bubble to the RunningAnimations, for which the next shot waits.
  void CountAsRunning(Kind kind);
  void StopCounting(Kind kind);

  std::vector<BubbleEventPair> pairs;
  IBubble* bubble = nullptr;  // on this object or one of its parents
  Engine::RoutineHandle currentQueue, currentLoop;
  bool initialized = false;
  std::array<bool, 2> counted{};  // for each Kind, whether RunningAnimations counts this bubble
};

}  // namespace QIV::Gameplay
