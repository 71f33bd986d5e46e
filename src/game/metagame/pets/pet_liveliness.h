// What a pet does on top of every clip: it blinks, ears, tail and hat follow late, what it holds stays
// upright, and a mythic one hovers. All of it stops with the state machine.
#pragma once
#include <array>

#include "engine/animate/animator.h"
#include "engine/render/skinned_renderer.h"

namespace QIV {

class PetLiveliness : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<PetLiveliness>& d);

  void Created() override;
  void Enabled() override;
  /// Gives the bones back as the clip left them: the machine mixes from there.
  void Update() override;
  void LateUpdate() override;

 private:
  enum Bone { Root, Body, Head, ArmR, Ear, EarR, Tail, Tip, Eyes, Shut, Hat, Held, Aura, boneCount };
  struct Posed {
    Engine::Transform* transform = nullptr;
    Engine::Vec3 position{0}, angles{0}, scale{1};  // as the clip has them
  };
  /// Goes after a value on a spring.
  struct Follower {
    float value = 0, speed = 0;
    /// How far it is behind, `most` at most.
    float Lag(float target, float seconds, float most);
  };

  void FollowThrough(float seconds);
  void Blink(float seconds);
  void Turn(Bone bone, Engine::Vec3 degrees) {
    posed[bone].transform->SetLocalAngles(posed[bone].angles + degrees);
  }
  void Raise(Bone bone, float by) {
    posed[bone].transform->SetLocalPosition(posed[bone].position + Engine::Vec3(0, by, 0));
  }

  Engine::Ref<Engine::Animator> animator;
  Engine::Ref<Engine::SkinnedRenderer> renderer;
  Engine::Ref<Engine::SceneObject> bones;  // their parent
  Engine::Ref<Engine::SceneObject> shadow, light;
  Engine::Vec3 lightAt{0};  // where the light shines while the pet rests
  float hover = 0;          // above the ground

  std::array<Posed, boneCount> posed;
  bool changed = false;
  Follower height, roll, yaw, wag;
  float time = 0, untilBlink = 0;
};

}  // namespace QIV
