/*
 * Holds the pooled objects that make up one pet, from PlacePet until Clear despawns them. PlacePet
 * overwrites the references without despawning, so an occupied place needs Clear first.
 */
#include "game/metagame/islands/pet_spawn_point.h"

namespace QIV::Metagame {

ENGINE_REGISTER(PetSpawnPoint);

void PetSpawnPoint::Describe(Engine::Description<PetSpawnPoint>& d) {
  using Self = PetSpawnPoint;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Self::spawnContainer>()
      .FieldsFromSameObject<&Self::cameraTarget, &Self::animator>()
      .Operations<&Self::SpawnPet>();
}

void PetSpawnPoint::PlacePet(PetGraphicsTemplate& graphics, Metagame::Pet& holder, DooberEmitter& emitter,
                             SpeechBubble& bubble) {
  spawnedPet = &graphics;
  petHolder = &holder;
  dooberEmitter = &emitter;
  speechBubble = &bubble;
  bubble.Object().SetActive(false);
  // Turns the pet to the angle from which the camera looks at it.
  const Engine::Vec3 angles = GetTransform().Angles();
  // Only the y angle changes; x and z keep their values.
  GetTransform().SetAngles({angles.x, cameraTarget->YAngle(), angles.z});
}

void PetSpawnPoint::Clear() {
  // Skips references that are already empty, so Clear also works on a free place.
  const auto giveBack = [](auto& item) {
    if (item) item->Despawn();
    item = {};
  };
  giveBack(dooberEmitter);
  giveBack(speechBubble);
  giveBack(spawnedPet);
  giveBack(petHolder);
}

}  // namespace QIV::Metagame
