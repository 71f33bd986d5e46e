// A place on an island where one pet can stand.
#pragma once
#include "game/metagame/islands/camera_target.h"
#include "game/metagame/islands/pet.h"
#include "game/metagame/islands/speech_bubble.h"
#include "game/metagame/pets/pet_graphics_template.h"

namespace QIV::Metagame {

class PetSpawnPoint : public Vexo::SceneBehaviour {
 public:
  static constexpr std::string_view PetSpawnAnimationTrigger = "spawn_pet";
  static void Describe(Engine::Description<PetSpawnPoint>& d);

  /// Called at the point of the unlock animation where the pet must appear.
  EventList<> OnSpawnPet{2};

  Metagame::CameraTarget& CameraTarget() const { return *cameraTarget; }
  Engine::SceneObject& SpawnContainer() const { return spawnContainer ? *spawnContainer : Object(); }
  /// Null while the place is free.
  Metagame::Pet* Pet() const { return petHolder.Get(); }

  /// Also turns the pet towards the place where the camera stops when it flies to this pet.
  void PlacePet(PetGraphicsTemplate& graphics, Metagame::Pet& holder, DooberEmitter& emitter,
                SpeechBubble& bubble);
  /// Frees this place: the pet and everything that belongs to it go back to their pools.
  void Clear();

  void PlayPetUnlockAnimation() { animator->SetTrigger(PetSpawnAnimationTrigger); }
  void SpawnPet() { OnSpawnPet.CallListeners(); }

 private:
  Engine::Ref<Metagame::CameraTarget> cameraTarget;
  Engine::Ref<Engine::Animator> animator;
  Engine::Ref<Engine::SceneObject> spawnContainer;

  Engine::Ref<PetGraphicsTemplate> spawnedPet;
  Engine::Ref<Metagame::Pet> petHolder;
  Engine::Ref<DooberEmitter> dooberEmitter;
  Engine::Ref<SpeechBubble> speechBubble;
};

}  // namespace QIV::Metagame
