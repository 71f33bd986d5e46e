// A pet on an island: it waves, idles, answers taps and eats. It holds a model from the pets' pools.
#pragma once
#include "engine/ui/volume.h"
#include "game/core/time/duration.h"
#include "game/metagame/islands/doober_emitter.h"
#include "game/metagame/pets/pet_base.h"

namespace QIV::Metagame {

/// Spawned from content/game/islands/Pet.tree.
class Pet : public PetBase {
 public:
  using Id = Backend::Data::PetData::PetId;
  static void Describe(Engine::Description<Pet>& d);

  /// Called each time the pet is placed. The pet waves immediately or, with `randomizeWelcomeAnimation`,
  /// after a random time of up to a second.
  void Initialize(IGameService& game, float colliderRadius, Id id, DooberEmitter* emitter,
                  Engine::Animator* stateMachine, bool randomizeWelcomeAnimation);
  Id PetId() const { return petId; }
  void SetPetId(Id id) { petId = id; }
  /// Carries the model and takes the taps. A threat moves it away from the pet's place.
  Engine::SceneObject& Container() const { return *container; }
  void ResetContainer();

  void TapPet();
  /// Gives the player what is in the gift of a fed pet.
  void FeedPet();
  void TriggerFeedAnimation();
  void TriggerWaveAnimation();
  void RotateToBaseYAngle();

  /// Whether the next tap brings a reward.
  bool Dooberable() const { return dooberable; }
  void SetDooberable(bool value);
  /// Shows or hides the coin above the pet (`kind` DooberPet), or the gift of a fed pet (FeedPet).
  void SetDooberableVisuals(bool value, ItemType kind);
  /// Shows or hides the gift that a pet has for the player after a feeding.
  void ShowGift(bool show) { SetDooberableVisuals(show, ItemType::FeedPet); }
  /// Shows or hides the coin above a pet that has a reward. A tap brings the reward even without the coin.
  void ShowCoin(bool show);
  void TriggerDooberVFX(ItemType item, int amount);

  /// Lets the pet react to a daily challenge's threat, such as gulls, until StopThreatAnimation. `animation`
  /// is a bool parameter of the animator. The challenge's theme chooses it.
  void TriggerThreatAnimation(AnimationParameter animation);
  void TemporaryToggleThreatAnimation(bool on);
  void StopThreatAnimation();

  void Update() override;
  void Clear() override;

 private:
  void CollectReward();
  void ContinueRotation();
  void SetBool(AnimationParameter parameter, bool value);
  void FireTrigger(AnimationParameter parameter);

  Engine::Ref<Engine::SceneObject> container;
  Engine::Ref<Engine::Volume> tapCollider, additionalDooberingCollider;

  Id petId = Id::None;
  Engine::Ref<DooberEmitter> dooberEmitter;
  Vexo::DurationGamePlay pauseAfterTap, waveTimer, feedTimer, delayBeforeWave;
  bool dooberable = false, threatend = false, currentlyRotating = false;
  AnimationParameter threatAnimation = AnimationParameter::none;
  Engine::Quat startRotation{1, 0, 0, 0}, targetRotation{1, 0, 0, 0};
  float secondsRotating = 0;
};

class PetHolderPool : public Vexo::PoolSystem::ScenePool<Pet> {
 public:
  static void Describe(Engine::Description<PetHolderPool>& d);
};

}  // namespace QIV::Metagame
