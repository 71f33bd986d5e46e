// The settings for how bubbles fly and fall.
#pragma once
#include "engine/assets/asset.h"
#include "engine/scene/layers.h"

namespace QIV::Gameplay {

// Holds values and no logic. BubblePhysicsController refers to it as an asset.
class BubblePhysicsData : public Engine::Resource {
 public:
  using D = BubblePhysicsData;
  // Lists all settings of the class. A new field must be added here too, or the engine won't know
  // of it.
  static void Describe(Engine::Description<D>& d) {
    d.Base<Resource>()
        .Fields<&D::layerOfBubblesInRack, &D::layerToSwitchToWhenOnRack, &D::layerOfBubblesDropping,
                &D::layerOfBubblesWhenLaunched, &D::layerOfTopRow, &D::layerOfBubbleBarriers,
                &D::layerToCollideWith, &D::deadlyBarrierTag, &D::colliderRadiusWhileFlying,
                &D::basicColliderRadius, &D::droppingRandomForceMin, &D::droppingRandomForceMax,
                &D::droppingGravityScale, &D::baseRotation>();
  }

  // Unlike layerToCollideWith, these six get no value here.
  Engine::Layer layerOfBubblesInRack, layerToSwitchToWhenOnRack, layerOfBubblesDropping,
      layerOfBubblesWhenLaunched, layerOfTopRow, layerOfBubbleBarriers;
  Engine::Layer layerToCollideWith{11};           // the walls
  std::string deadlyBarrierTag{"DeadlyBarrier"};  // a collider with this tag destroys shots
  // With these defaults, the collider in flight has about 42% of the basic radius (0.25 / 0.6), so
  // it fits through narrower gaps.
  float colliderRadiusWhileFlying = 0.25f, basicColliderRadius = 0.6f;
  // The two ends of one range, so Min must not exceed Max.
  float droppingRandomForceMin = 0.5f, droppingRandomForceMax = 6;
  float droppingGravityScale = 3, baseRotation = 3;
};

}  // namespace QIV::Gameplay
