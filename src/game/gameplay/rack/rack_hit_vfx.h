// A flash in the colour of the shot, where it comes to the rack.
#pragma once
#include "engine/render/particle_system.h"
#include "game/core/scene_behaviour.h"
#include "game/gameplay/contracts/bubble_information.h"

namespace QIV::Gameplay {

class IRackEvents;

class RackHitVFX : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<RackHitVFX>& d);
  void Started() override;

  /// For the end of the animation.
  void RackHitAnimationOver() { rackHitAnimationRoot->SetActive(false); }

 private:
  void RackHit(BubbleInformation shot);

  Engine::Ref<IRackEvents> rack;
  Engine::Ref<Engine::ParticleSystem> rackHit;
  Engine::Ref<Engine::SceneObject> rackHitAnimationRoot;  // begins anew when it is switched on
};

}  // namespace QIV::Gameplay
