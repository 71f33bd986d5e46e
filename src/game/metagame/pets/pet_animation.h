// Animates pets: the state machine's parameters, weighted tables in content, and the timing of idle motions.
#pragma once
#include "engine/animate/animator.h"
#include "game/core/ids/animation_parameter.h"
#include "game/util/probability_range.h"

namespace QIV::Metagame {

/// Loaded from content/game/pets/PetAnimationSettings.tree. Times are in seconds.
class PetAnimationSettings : public Engine::Resource {
 public:
  using PetAnimationProbabilityRange = Vexo::ProbabilityRange<GenericAnimationParameter>;
  using PetAnimationProbabilityRangeElement = PetAnimationProbabilityRange::Element;
  static void Describe(Engine::Description<PetAnimationSettings>& d);

  PetAnimationProbabilityRange& TapAnimationTriggerProbabilities() {
    return tapAnimationTriggerProbabilities;
  }
  /// How likely each idle motion is on the island.
  PetAnimationProbabilityRange& AnimationTriggerProbabilities() { return animationTriggerProbabilities; }
  float WaveAnimationDuration() const { return waveAnimationDuration; }
  float FeedAnimationDuration() const { return feedAnimationDuration; }
  float FeedRotationDuration() const { return feedRotationDuration; }
  /// In degrees. When a pet is fed, it turns back to its original direction if it has turned by at least this
  /// much.
  float FeedRotationMinimumAngle() const { return feedRotationMinimumAngle; }

  /// How likely each idle motion is in a level.
  PetAnimationProbabilityRange& GameplayAnimationTriggerProbabilities() {
    return gameplayAnimationTriggerProbabilities;
  }
  PetAnimationProbabilityRange& GameplayAnimationGoodHitTriggerProbabilities() {
    return gameplayAnimationGoodHitTriggerProbabilities;
  }
  float GoodShotBubbles() const { return static_cast<float>(goodShotBubbles); }
  float GreatShotBubbles() const { return static_cast<float>(greatShotBubbles); }
  float JumpInAnimationDelay() const { return jumpInAnimationDelay; }

 protected:
  void ReadLine(const Engine::Tree::Line& line, const Engine::ReadContext& context) override;

 private:
  PetAnimationProbabilityRange tapAnimationTriggerProbabilities, animationTriggerProbabilities;
  float waveAnimationDuration = 3, feedAnimationDuration = 3;
  float feedRotationDuration = 0.5f, feedRotationMinimumAngle = 5;
  PetAnimationProbabilityRange gameplayAnimationTriggerProbabilities;
  PetAnimationProbabilityRange gameplayAnimationGoodHitTriggerProbabilities;
  int goodShotBubbles = 5, greatShotBubbles = 8;
  float jumpInAnimationDelay = 3;
};

namespace AnimationParameterExtension {

/// Throws KeyNotFound for a number that is no parameter.
std::string_view ToGCFreeString(AnimationParameter parameter);
constexpr int GetSignifier(AnimationParameter parameter) { return static_cast<int>(parameter) % 10; }
constexpr bool IsTrigger(AnimationParameter parameter) { return GetSignifier(parameter) == 0; }
constexpr bool IsBool(AnimationParameter parameter) { return GetSignifier(parameter) == 1; }

/// Returns the parameter that starts this animation, and updates `onBack`. A pet that lies on its back gets
/// up instead of turning or swaying. Throws for Walk and Jig, which have no parameter.
AnimationParameter GetAnimationParameter(GenericAnimationParameter animation, bool& onBack);

/// Starts the animation of this parameter. `none` lets the pet stand still.
void TriggerAnimation(AnimationParameter parameter, Engine::Animator& animator);
void TriggerAnimation(GenericAnimationParameter animation, Engine::Animator& animator, bool& onBack);
void TriggerRandomAnimation(PetAnimationSettings::PetAnimationProbabilityRange& table,
                            Engine::Animator& animator, bool& onBack);

}  // namespace AnimationParameterExtension

/// Tells when a pet's idle motion has ended, so that another one can start. The animator's time restarts at
/// the beginning and at the end of a motion, so Due() ignores every other restart.
class IdleAnimationTimer {
 public:
  /// Returns true when an idle motion has just ended, so that another one can start. Call once a frame.
  bool Due(const Engine::AnimatorState& state);
  /// Call this instead of Due if no new motion may start yet.
  void Watch(const Engine::AnimatorState& state);
  /// Call this for a new model. `isMotionTriggered` tells whether a motion will begin in the next frame.
  void Restart(const Engine::AnimatorState& state, bool isMotionTriggered);

 private:
  float lastFraction = 0;          // how much of the animation's current round has played
  bool skipNextExecution = false;  // whether the next restart is the beginning of a motion, not its end
};

}  // namespace QIV::Metagame
