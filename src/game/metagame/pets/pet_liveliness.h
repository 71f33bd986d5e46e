// Adds details to all animations of a pet: it blinks, and its ears, tail and hat swing. Things that a pet
// holds stay upright. Mythic pets hover. All of this stops with the state machine.
#pragma once
#include <array>

#include "engine/animate/animator.h"
#include "engine/render/skinned_renderer.h"

namespace QIV {

class PetLiveliness : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<PetLiveliness>& d);

  /// Lifts the head: on an island the camera looks from above.
  void SetChinUp(bool value) { chinUp = value; }

  void Created() override;
  void Enabled() override;
  /// Undoes the changes of LateUpdate before the animator moves the bones again.
  void Update() override;
  void LateUpdate() override;

 private:
  /// The bones that this class moves, in the order of `livelyBones`. "R" is the other one of a pair.
  enum Bone {
    Root,
    Body,
    Head,
    Arm,
    ArmR,
    Ear,
    EarR,
    Tail,
    TailTip,
    OpenEyes,
    ShutEyes,
    HappyEyes,
    Mouth,
    SmilingMouth,
    GaspingMouth,
    Hat,
    HeldLight,
    HeldTrinket,
    Aura,
    boneCount
  };
  struct PosedBone {
    Engine::Transform* transform = nullptr;
    Engine::Vec3 position{0}, angles{0}, scale{1};  // as set by the animation clip
  };
  /// A value that follows a target as if a spring pulled it.
  struct Spring {
    float value = 0, speed = 0;
    /// Moves `value` towards `target`. Returns value - target, between -maxLag and maxLag.
    float Lag(float target, float seconds, float maxLag);
    void RestAt(float target) {
      value = target;
      speed = 0;
    }
  };

  void RememberPose();
  void PlaceShadowAndLight();
  void SwingLooseParts(float seconds);
  void LiftHead();
  void AnimateFace(float seconds);
  /// Of the bone `first` and the two after it, shows and returns the one that the animation has made largest.
  /// Hides the other two.
  Bone ShowLargestOfThree(Bone first);
  /// Keeps the light in one hand and the trinket in the other upright when the arms turn. Both things swing
  /// by `swingDegrees`, in opposite directions.
  void KeepHeldThingsUpright(float swingDegrees);
  /// Keeps the bone `held` upright and at the same size when the bone `arm` turns or grows.
  void KeepUpright(Bone held, Bone arm, float swingDegrees);
  void Blink(float seconds);
  void Turn(Bone bone, Engine::Vec3 degrees) {
    bonePoses[bone].transform->SetLocalAngles(bonePoses[bone].angles + degrees);
  }
  void Raise(Bone bone, float by) {
    bonePoses[bone].transform->SetLocalPosition(bonePoses[bone].position + Engine::Vec3(0, by, 0));
  }

  Engine::Ref<Engine::Animator> animator;
  Engine::Ref<Engine::SkinnedRenderer> renderer;
  Engine::Ref<Engine::SceneObject> bones;  // the bones' parent
  Engine::Ref<Engine::SceneObject> shadow, light;
  Engine::Vec3 lightAt{0};  // the light's position in the rest pose
  float hover = 0;          // above the ground

  std::array<PosedBone, boneCount> bonePoses;
  bool areBonesChanged = false, chinUp = false;
  Spring heightSpring, rollSpring, yawSpring, tailSpring;
  float time = 0, secondsUntilEndOfBlink = 0;
};

}  // namespace QIV
