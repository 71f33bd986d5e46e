// A bomb that throws splinters after its blast.
#pragma once
#include "game/gameplay/bubbles/components/explosion.h"
#include "game/ui/animation/swarm_lerper.h"

namespace QIV::Gameplay::BubbleComponents {

/// How many splinters there are, which rings around the bomb they hit, and how far their blasts reach.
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

/// A bomb that explodes, and then sends splinters to other bubbles. The turn waits for the last splinter. The
/// first blast comes from a fireball component, which must be on the same object.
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
  void StartSequence(RackHexField& field);
  bool EffectFinished();
  void SendSplinters();
  void SpawnSwarm();
  void SendSplinterTo(RackHexField& target);
  void SplinterLanded(Engine::SceneObject*, Engine::Tracked* effect, Engine::Tracked* field);
  void EndIfAllHaveLanded();
  void BubbleCleared();
  void ReturnSwarmToPool();

  Engine::Ref<BubbleComponentFireBall> fireBallComponent;
  Vexo::SwarmLerperAnimationSettings swarmLerperForSplinterParticlesSettings;
  SpecialPFX splinterPFX = SpecialPFX::ClusterBombSplinter;
  SpecialPFX splinterExplosionPFX = SpecialPFX::ClusterBombSplinterExplosionRadius0;
  SpecialPFX splinterExplosionIdlePFX = SpecialPFX::None;
  Vexo::DurationAnimation delayInbetweenExplosionsAndSplintersFlying{0.4f};

  States currentState = States::Uninitialized;
  RackHexField* parentHexField = nullptr;
  BubbleComponentFireBallExplosion explosion;     // the blast of each splinter
  Engine::Ref<Vexo::SwarmLerperAnimation> swarm;  // moves the splinters
  int lerpingSplinters = 0;                       // how many haven't landed yet
};

}  // namespace QIV::Gameplay::BubbleComponents
