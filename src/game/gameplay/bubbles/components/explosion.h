// Bubbles that blow up others: fireballs and line blasts.
#pragma once
#include "game/core/pools/pool_item.h"
#include "game/core/time/duration.h"
#include "game/gameplay/bubbles/components/bubble_component.h"
#include "game/gameplay/contracts/special_pfx.h"

namespace QIV::Gameplay::BubbleComponents {

/// `r` is the radius of the blast: 1 for only the bubble's own field, 2 for its neighbours, too. `i` is the
/// ImpactType: set 1 (radial) for bubbles that players shoot.
class BubbleComponentExplosionBaseData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentExplosionBaseData>& d) {
    d.Base<BubbleComponentData>()
        .Fields<&BubbleComponentExplosionBaseData::r, &BubbleComponentExplosionBaseData::i>();
  }
  int ExplosionRadius() const { return r; }
  Gameplay::ImpactType ImpactType() const { return static_cast<Gameplay::ImpactType>(i); }

 private:
  int r = 1, i = static_cast<int>(Gameplay::ImpactType::LinearImpact);
};
class BubbleComponentFireBallData : public BubbleComponentExplosionBaseData {
 public:
  static void Describe(Engine::Description<BubbleComponentFireBallData>& d) {
    d.Base<BubbleComponentExplosionBaseData>();
  }
};
class BubbleComponentLineBlastData : public BubbleComponentExplosionBaseData {
 public:
  static void Describe(Engine::Description<BubbleComponentLineBlastData>& d) {
    d.Base<BubbleComponentExplosionBaseData>();
  }
};

/// Makes blasts. Initialize sets their radius and their effects.
class BubbleComponentFireBallExplosion {
 public:
  EventList<RackHexField*> OnExploded{1};  // with the centre of the blast

  struct Effects {
    SpecialPFX idle = SpecialPFX::None;  // on the bubble, until the first blast
    SpecialPFX blast = SpecialPFX::None;
  };
  void Initialize(const IBubble& bubble, int radius, BubbleTemplatesPool& pool, Effects effects);
  void DespawnIdleEffect();
  struct Options {
    /// Blasts of radius 3 or more show an effect in each field. If false, empty fields show none.
    bool explodeEmptyFields = true;
    BubbleType soundOf = BubbleType::None;  // whose sound is played; if None, that of the exploding bubble
  };
  void Explode(RackHexField& center) { Explode(center, {}); }
  void Explode(RackHexField& center, Options options);

 private:
  BubbleType kind = BubbleType::None;  // the bubble's type, which selects the sound
  Engine::Ref<Vexo::PoolSystem::ScenePoolItem> idlePfx;
  Engine::Ref<Engine::SceneObject> idlePfxParent;
  int explosionRadius = 2;
  BubbleTemplatesPool* pool = nullptr;
  SpecialPFX specialFXToBePlayedOnExplosion = SpecialPFX::None;
};

/// Explodes a moment after the bubble settles or is destroyed, or after a shot settles beside it. The turn
/// waits for the explosion.
class BubbleComponentExplosionBase : public BubbleComponent<BubbleComponentExplosionBaseData>,
                                     public IImpactInfoProvider {
 public:
  enum class States { Uninitialized, Idle, Cooking, Exploding };
  static void Describe(Engine::Description<BubbleComponentExplosionBase>& d) {
    d.Base<BubbleComponent>()
        .Fields<&BubbleComponentExplosionBase::cookingTimeOnRack,
                &BubbleComponentExplosionBase::specialFXIdle,
                &BubbleComponentExplosionBase::specialFXWhileCooking,
                &BubbleComponentExplosionBase::specialFXToBePlayed>();
  }

  EventList<RackHexField*>& OnExploded() { return explosion.OnExploded; }
  void StartCooking(RackHexField* field);
  int GetImpactExtent() const override { return Data().ExplosionRadius(); }
  Gameplay::ImpactType GetImpactType() const override { return Data().ImpactType(); }

  void Created() override;

 protected:
  void Initialize() override;
  virtual BubbleComponentFireBallExplosion::Effects Effects() const {
    return {specialFXIdle, specialFXToBePlayed};
  }
  virtual void Explode() = 0;

  BubbleComponentFireBallExplosion explosion;
  RackHexField* parentHexField = nullptr;

 private:
  void NeighbourPlaced(RackHexField* parent, RackHexField* neighbour);
  void AboutToBeDestroyed(RackHexField* parent) { NeighbourPlaced(parent, nullptr); }
  bool IsDoneCooking();
  void Clear() { explosion.DespawnIdleEffect(); }

  Vexo::DurationGamePlay cookingTimeOnRack{0.3f};
  SpecialPFX specialFXIdle = SpecialPFX::None;
  SpecialPFX specialFXWhileCooking = SpecialPFX::ClusterBombCharge;
  SpecialPFX specialFXToBePlayed = SpecialPFX::ClusterBombExplosionRadius1;
  States currentState = States::Uninitialized;
};

/// Explodes once, around its field.
class BubbleComponentFireBall : public BubbleComponentExplosionBase {
 public:
  static void Describe(Engine::Description<BubbleComponentFireBall>& d) {
    using F = BubbleComponentFireBall;
    d.Base<BubbleComponentExplosionBase>().Fields<&F::idlePFX, &F::fxToBePlacedIfFireBallGotPlacedOnRack>();
  }

 protected:
  BubbleComponentFireBallExplosion::Effects Effects() const override;
  void Explode() override { explosion.Explode(*parentHexField); }

 private:
  // Used instead of specialFXIdle of the base class.
  SpecialPFX idlePFX = SpecialPFX::None;
  // Used instead of specialFXToBePlayed if the fireball is on the rack from the start.
  SpecialPFX fxToBePlacedIfFireBallGotPlacedOnRack = SpecialPFX::None;
};

/// Explodes field by field along its row, to both sides at once.
class BubbleComponentLineBlast : public BubbleComponentExplosionBase {
 public:
  static void Describe(Engine::Description<BubbleComponentLineBlast>& d) {
    d.Base<BubbleComponentExplosionBase>().Fields<&BubbleComponentLineBlast::explosionDelay>();
  }

 protected:
  void Explode() override;

 private:
  bool IsDoneExploding();
  Vexo::DurationGamePlay explosionDelay{0.17f};
  RackHexField *leftField = nullptr, *rightField = nullptr;  // the next to explode
};

}  // namespace QIV::Gameplay::BubbleComponents
