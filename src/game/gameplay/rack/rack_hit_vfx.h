// Shows a flash where a shot joins the rack. The flash has the colour of the shot.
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

  /// Called by the animation at its end.
  void RackHitAnimationOver() { rackHitAnimationRoot->SetActive(false); }

 private:
  void ShowHit(BubbleInformation shot);

  Engine::Ref<IRackEvents> rack;
  Engine::Ref<Engine::ParticleSystem> rackHit;
  Engine::Ref<Engine::SceneObject> rackHitAnimationRoot;
};

}  // namespace QIV::Gameplay
