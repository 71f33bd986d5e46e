// The celebration of a won level: fireworks, and each remaining bubble flies up with them.
#pragma once
#include "engine/render/particle_system.h"
#include "game/collections/dictionary.h"
#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"
#include "game/core/time/duration.h"
#include "game/gameplay/contracts/bubble_type.h"

namespace QIV::Gameplay {

/// The celebration after a won level. It begins with StartCelebration, and ends by itself.
class EndLevelCelebration : public Vexo::SceneBehaviour {
 public:
  enum class State { Idle, WaitingForAllBubblesToDrop, Celebrating };
  static void Describe(Engine::Description<EndLevelCelebration>& d);

  EventList<> OnCelebrationStarted{1};
  EventList<> OnCelebrationFinished{1};
  EventList<> OnCelebrationBubblesLaunched{1};  // called when the launcher can be hidden

  void Celebrate(int remainingBubbles, const std::vector<BubbleColor>& colorsOfLevel);
  void StartCelebration();
  void EndEffects(bool callListeners);
  void Clear();

  State CurrentState() const { return currentState; }

  void Update() override;

 private:
  template <class F>
  void ForEachEffect(F&& call) const;
  void LaunchBubbles();
  bool WaitsForLoopingEffects() const;
  bool OneShotEffectsArePlaying() const;

  // ---- set up by content; durations of 0 are ignored
  Vexo::DurationAnimation maxDuration{3}, minDuration{2}, hideLauncherTimer{0.25f};
  bool keepLoopingPFXInBackground = true;  // if false, looping effects extend the celebration to maxDuration
  std::vector<Engine::Ref<Engine::ParticleSystem>> loopingPFX, oneShotPFX;
  Vexo::GCFree::Dictionary<BubbleColor, Engine::Ref<Engine::ParticleSystem>> celebrationBubblesPfxPerColor;

  State currentState = State::Idle;
  int remainingHopperSize = 0;
  std::vector<BubbleColor> colorsInThisLevel;
};

}  // namespace QIV::Gameplay
