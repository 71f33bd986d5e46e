// Shows a 3D pet in a screen. The screen needs enough PhysicalThickness, so that the pet doesn't stick out
// through popups above: 2 for a pet's height of 350, and 3.5 for 600.
//
//   Feet pos=0,-200 +PetUIDisplay petHolder=. petBasePosition=. height=360 sizeFactor=1
//
// The gallery's page "Pets" shows examples. For smooth edges, give the camera samples=4 or a component
// SmoothEdges.
#pragma once
#include "engine/ui/image.h"
#include "game/core/i_gameplay_component.h"
#include "game/core/time/duration.h"
#include "game/metagame/pets/pet_animation.h"
#include "game/metagame/pets/pet_graphics_pools.h"
#include "game/ui/ui_container.h"

namespace QIV::UI {

class PetUIDisplay : public Engine::Behaviour, public Gameplay::IGameplayComponent {
 public:
  using PetId = Backend::Data::PetData::PetId;
  using PetShadowing = QIV::PetShadowing;
  enum class State {
    UnInitialized,
    Initialized,
    ScalingPetUpDelayed,
    ScalingPetUp,
    IdlyDisplaying,
    ScalingPetDown
  };
  struct Options {
    Engine::Image* fallbackImage = nullptr;  // shows the default picture when there is no model
    PetShadowingColors colors{};
    /// If either is set, the pet looks as in the pet list: cut off at these heights, and possibly shadowed.
    Engine::SceneObject *topViewPortPosition = nullptr, *bottomViewPortPosition = nullptr;
    bool forceNonePetImage = false;  // shows the default picture although there is a model
    bool sleepingPet = false;
  };
  static void Describe(Engine::Description<PetUIDisplay>& d);

  /// The pet grows into view after delayFor3DPets, and shrinks until it is gone while the container closes.
  void Initialize(PetId pet, Vexo::UIContainer& parentContainer, const Options& options);
  void Initialize(PetId pet, Vexo::UIContainer& parentContainer) {
    Initialize(pet, parentContainer, Options());
  }
  void Clear() override;
  void ToggleShadowing(PetShadowing shadowing);

  float SizeFactor() const { return sizeFactor; }
  void SetSizeFactor(float value) { sizeFactor = value; }
  PetId CurrentPetId() const { return petID; }
  void SetSleeping(bool value) { isExhausted = value; }
  State CurrentState() const { return currentState; }
  /// Null until the pet appears, and after it has gone.
  PetGraphicsTemplate* Model() const { return petTemplateInstance.Get(); }

  void LateUpdate() override;
  void Disabled() override;
  void Destroyed() override { Clear(); }

 private:
  bool HasModel() const;
  void ShowDefaultImage();
  void ShowModelAfterDelay();
  void SpawnModel();
  void PlayFirstAnimation();
  void StartIdling();
  void DespawnModel();
  void UpdateGrowth(Vexo::DurationUI& duration, const Engine::Curve& curve, float end);
  void ChangeIdleAnimation();
  void AdjustPetPositionAndRotation();
  float GapToCanvas() const;
  void SetModelScale(float perspectiveScale);
  float ModelSize() const;
  float CanvasScale() const;
  void RotateModel(const Engine::Camera& camera);
  float TiltDegrees(const Engine::Camera& camera) const;
  void SetupForEnvironmentForPetTemplate(const Engine::Camera& camera);
  void SetUpForPetList(const PetGraphicsTemplate::Cutoffs& cutoffs);
  PetGraphicsTemplate::Cutoffs CutoffsAtListEnds(const Engine::Camera& camera) const;
  void ParentContainerClosing(Vexo::UIContainer*);
  void ParentContainerClosed(Vexo::UIContainer*) { Clear(); }
  void ForgetParentContainer();

  Engine::Ref<Engine::SceneObject> petHolder, petBasePosition;
  float zDistanceToCanvas = 1, sizeFactor = 0.75f;
  /// The height of a pet with sizeFactor 1, in units of the canvas. If this is 0, sizeFactor is the pet's
  /// scale in the world.
  float height = 0;
  float rotationFixDegrees = -20;  // how far a pet at the top of the screen is tilted
  Vexo::DurationUI delayFor3DPets{0.5f}, upscaleDurationFor3DPets{0.1f}, downscaleDurationFor3DPets{0.5f};
  Engine::Curve upscaleAnimation{{{0, 0}, {1, 1}}}, downscaleAnimation{{{0, 1}, {1, 0}}};
  Metagame::PetAnimationSettings::PetAnimationProbabilityRange animationsToPlay;
  Metagame::GenericAnimationParameter initialAnimation = Metagame::GenericAnimationParameter::Idle;

  State currentState = State::UnInitialized;
  PetId petID = PetId::None;
  bool isExhausted = false, petIsOnItsBack = false;
  float growth = 0;  // 1 at its full size
  Engine::Ref<PetGraphicsTemplate> petTemplateInstance;
  Engine::Ref<Vexo::PoolSystem::ScenePoolItem> petTemplateHolder;
  PetShadowing currentShadowing = PetShadowing::None;
  PetShadowingColors colors;
  Engine::Ref<Engine::Image> fallbackImage;
  Engine::Ref<Engine::SceneObject> topViewPortPosition, bottomViewPortPosition;
  Engine::Ref<Vexo::UIContainer> parentContainer;
  Metagame::IdleAnimationTimer idleTimer;
  Vexo::DurationAnimation delayToFirstAnimationChange{1};
};

}  // namespace QIV::UI
