// A pet's model, the same on the island, in screens, in the pet shop and in a level. It stands on its origin,
// is about 1.6 units high (2.2 with a hat) and faces -z, towards a camera that isn't rotated.
#pragma once
#include "engine/animate/animator.h"
#include "game/core/pools/pool_item.h"
#include "game/metagame/pets/pet_configuration.h"
#include "game/metagame/pets/pet_particle_setups.h"
#include "game/metagame/pets/pet_shadowing.h"
#include "game/ui/animation/anim_parameter_setter.h"

namespace QIV {

/// All models of one pet share their materials, so cutoffs and shadowing always affect all of them.
class PetGraphicsTemplate : public Vexo::PoolSystem::ScenePoolItem, public Vexo::PoolSystem::IPoolable {
 public:
  using DisplayEnvironment = PetDisplayEnvironment;
  using MaterialList = std::vector<Engine::Asset<Engine::Material>>;
  /// Heights in the viewport, 0 at its bottom and 1 at its top; the model is drawn between them.
  struct Cutoffs {
    float upper = 1, lower = 0;
  };
  static void Describe(Engine::Description<PetGraphicsTemplate>& d);

  Engine::Animator* AnimationStateMachine() const { return animator.Get(); }
  float UIScalingFactor() const { return uiScalingFactor; }
  /// All materials, ordered by renderer and slot.
  const MaterialList& Materials() const { return materialsToSet; }
  DisplayEnvironment CurrentDisplayEnvironment() const { return currentDisplayEnvironment; }

  /// Returns the scale that the model needs in its current environment.
  float ScaleIn(const PetConfiguration::PetScaling& scaling) const;
  void Initialize(const PetConfiguration::PetScaling& scaling) {
    GetTransform().SetLocalScale(ScaleIn(scaling));
  }
  /// Prepares the model for Island or InGame. Like the other overloads, does nothing if the model is already
  /// in this environment.
  void SetupForEnvironment(DisplayEnvironment environment);
  /// Prepares the model for a screen (GenericUI).
  void SetupForEnvironment(DisplayEnvironment environment, int sortingLayerId, int sortingOrder);
  /// Prepares the model for the pet shop (PetList), the only environment with cutoffs and shadowing.
  void SetupForEnvironment(DisplayEnvironment environment, int sortingLayerId, int sortingOrder,
                           Cutoffs cutoffs, PetShadowing shadowing);

  /// Darkens the pet and lets it stand still. `None` undoes both.
  void ToggleShadowing(PetShadowing shadowing);
  void Inject(const PetShadowingColors& shadowingColors) { colors = shadowingColors; }

  void SetMaterialInstances(const MaterialList& materials);
  void SetMaterialsForPetList(Cutoffs cutoffs) { SetCutoffs(cutoffs); }
  void SetMaterialsForNotOnPetList() { SetCutoffs({}); }
  void InitializeParticleSystemVariablesIfNecessary() { particles.Initialize(); }
  void PlayInitialAnimationWithRandomizedStartTime();

  void InitializeOnAddedToPool() override;
  void Spawned() override;
  void Despawned() override;
  void Enabled() override;

 private:
  template <class T>
  void SetOnMaterials(int id, T value);
  void SetCutoffs(Cutoffs cutoffs);
  void SetShadowColors(PetShadowing shadowing);
  void StopAnimatorWhenPosed();

  std::vector<Engine::Ref<Engine::Renderer>> renderers;
  Engine::Ref<Engine::SceneObject> feedingBowlBone;
  Engine::Ref<Engine::SceneObject> groundShadow;  // only shown on the island
  Engine::Template<Engine::SceneObject> feedingBowlTemplate;
  float uiScalingFactor = 1;
  Engine::Ref<Vexo::Animation::RandomizeInitialAnimationTime> animationTimeRandomizer;
  PetParticleSetups particles;
  Engine::Ref<Engine::Animator> animator;
  PetAnimalType animalType = PetAnimalType::Cat;  // selects the state machine's special motion

  DisplayEnvironment currentDisplayEnvironment = DisplayEnvironment::Uninitialized;
  Cutoffs currentCutoffs;
  MaterialList materialsToSet;
  PetShadowingColors colors;
  bool shadowed = false;
};

}  // namespace QIV
