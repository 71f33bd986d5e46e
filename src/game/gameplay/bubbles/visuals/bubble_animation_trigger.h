// Plays the clips of a bubble's skeleton: for its events, and idle ones between.
#pragma once
#include "game/gameplay/bubbles/running_animations.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/contracts/i_bubble_component.h"
#include "game/ui/animation/bone_animation_trigger.h"

namespace QIV::Gameplay {

/// Stands anywhere on the bubble's template. What looping clips a list has are drawn by their weights, again
/// and again; a list with one clip alone plays that.
class BubbleAnimationTrigger : public BoneAnimationTrigger {
 public:
  /// Which clips answer an event. An idle list also comes back after a clip that played once.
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

  /// The looping clip at this place of all weights laid end to end; none beyond them.
  static const AnimationSettings* GetElementWithThatProbability(const std::vector<AnimationSettings>& from,
                                                                int targetWeight);
  static int GetSummedPropability(const std::vector<AnimationSettings>& of);

 protected:
  void SetupEvents() override;
  void TriggerIdle() override;

 private:
  using Kind = RunningAnimations::Kind;
  using List = std::size_t;  // of `pairs`: routines keep no pointers into it

  void BubbleInitialized(const BubbleComponentDataList&, IGameplayServiceForBubbles*, IRackForBubbles*) {
    SetupEvents();
  }
  void Show(AnimationRequest request);
  void Happened(BubbleEvent event) { Show({event}); }
  void PlayList(List list, bool skipWaitingTime, std::function<void()> onDone = nullptr);
  Engine::Routine ProcessAnimationQueue(List list, bool skipNonloopables, std::function<void()> onDone);
  Engine::Routine ScheduleWeightbasedAnimations(List list, bool skipWaitingTime);
  void StopPlaying();
  void Despawned();

  /// The next shot waits for what is counted.
  void Count(Kind kind);
  void Release(Kind kind);

  std::vector<BubbleEventPair> pairs;
  IBubble* bubble = nullptr;  // above
  Engine::RoutineHandle currentQueue;
  bool initialized = false;
  std::array<bool, 2> counted{};  // by kind
};

}  // namespace QIV::Gameplay
