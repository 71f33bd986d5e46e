// A bomb that throws splinters after its blast.
#pragma once
#include "game/gameplay/bubbles/components/explosion.h"
#include "game/ui/animation/swarm_lerper.h"

namespace QIV::Gameplay::BubbleComponents {

/// So many splinters hit bubbles in these rings around the bomb, and each blast reaches that far.
class BubbleComponentClusterBombData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentClusterBombData>& d) {
    using D = BubbleComponentClusterBombData;
    d.Base<BubbleComponentData>().Fields<&D::r, &D::a, &D::minr, &D::maxr>();
  }
  int ExplosionRadius() const { return r; }
  int SplinterAmount() const { return a; }
  int SplinterHitRadiusMin() const { return minr; }
  int SplinterHitRadiusMax() const { return maxr; }

 private:
  int r = 1, a = 7, minr = 2, maxr = 5;
};

/// Stands beside a fireball component, which makes the first blast. That one destroys the bomb itself, and
/// the splinters still fly; the turn waits for the last of them.
class BubbleComponentClusterBomb : public BubbleComponent<BubbleComponentClusterBombData> {
 public:
  enum class States {
    Uninitialized,
    Idle,
    BubbleLerpingIntoPosition,
    ExplosionIsCooking,
    SplintersDelayed,
    SplintersAreFlying
  };
  static void Describe(Engine::Description<BubbleComponentClusterBomb>& d);

  void Created() override;

 protected:
  void Initialize() override;

 private:
  void BubbleWasPlacedInRackAfterCollision();
  void LerpedToParentHexField(IBubble*);
  void NeighbourPlaced(RackHexField* parent, RackHexField* neighbour);
  void FireBallExploded(RackHexField* field);
  void Begin(RackHexField& field);
  bool EffectFinished();
  void SendSplinters();
  void SplinterLanded(Engine::SceneObject*, Engine::Tracked* effect, Engine::Tracked* field);
  void EndIfAllHaveLanded();
  void BubbleCleared();
  void GiveSwarmBack();

  Engine::Ref<BubbleComponentFireBall> fireBallComponent;
  Vexo::SwarmLerperAnimationSettings swarmLerperForSplinterParticlesSettings;
  SpecialPFX splinterPFX = SpecialPFX::ClusterBombSplinter;
  SpecialPFX splinterExplosionPFX = SpecialPFX::ClusterBombSplinterExplosionRadius0;
  SpecialPFX splinterExplosionIdlePFX = SpecialPFX::None;
  Vexo::DurationAnimation delayInbetweenExplosionsAndSplintersFlying{0.4f};

  States currentState = States::Uninitialized;
  RackHexField* parentHexField = nullptr;
  BubbleComponentFireBallExplosion explosion;  // of a splinter
  Engine::Ref<Vexo::SwarmLerperAnimation> swarm;
  int lerpingSplinters = 0;
};

}  // namespace QIV::Gameplay::BubbleComponents
