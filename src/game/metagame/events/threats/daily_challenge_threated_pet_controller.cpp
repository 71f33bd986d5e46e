/*
 * Stands one pet at this object's position and rotation and starts the theme's threat animation on
 * it. Setup chooses the pet, and OnPetSpawned applies the same treatment when a matching pet
 * spawns later. Only the pet's id is remembered, so each use looks the pet up again among the
 * island's current pets.
 */
#include "game/metagame/events/threats/daily_challenge_threated_pet_controller.h"

#include "engine/scene/world.h"
#include "game/events/challenge/daily_challenges_theme_config.h"
#include "game/metagame/events/threats/challenge_progress.h"

namespace QIV::DailyChallenge {

using Engine::Listen;
using Metagame::Pet;

ENGINE_REGISTER(DailyChallengeThreatedPetController);

void DailyChallengeThreatedPetController::Setup() {
  islandService = Engine::World::Current().Find<Metagame::IslandService>();
  if (!islandService) return;
  // Registered before the check for an empty island, so that pets that spawn later are still
  // noticed.
  islandService->OnPetSpawned.RegisterListener(
      Listen<&DailyChallengeThreatedPetController::OnPetSpawned>(this));
  if (islandService->Pets().empty()) return;
  const auto progress = ChallengeProgress();
  Pet* challengePet = progress ? FindPet(progress->AffectedPetId) : nullptr;
  // If the challenge's pet isn't on this island, another pet takes its place.
  ThreatenPet(challengePet ? *challengePet : *islandService->Pets().front());
}

Pet* DailyChallengeThreatedPetController::FindPet(Pet::Id id) const {
  if (islandService)
    for (const auto& pet : islandService->Pets())
      if (pet && pet->PetId() == id) return pet.Get();
  return nullptr;
}

// Called for every pet after each level, when all are placed anew.
void DailyChallengeThreatedPetController::OnPetSpawned(Pet& pet) {
  const auto progress = ChallengeProgress();
  // The second test keeps a substitute threatened. If pet B was chosen because pet A is missing,
  // petId is B, and B is moved here again when it respawns.
  if (progress && (pet.PetId() == progress->AffectedPetId || pet.PetId() == petId)) ThreatenPet(pet);
}

void DailyChallengeThreatedPetController::ThreatenPet(Pet& pet) {
  // Must run before petId changes, since ResetPet finds the previous pet through it.
  if (pet.PetId() != petId) ResetPet();
  petId = pet.PetId();
  Engine::Transform& container = pet.Container().GetTransform();
  container.SetPosition(GetTransform().Position());
  container.SetRotation(GetTransform().Rotation());
  const DailyChallengeThemeId themeId = ThreatThemeId();
  // Without a theme, the pet has been moved but gets no animation.
  if (themeId == DailyChallengeThemeId::None) return;
  if (const auto theme = DailyChallengesThemeConfig::GetConfigById(themeId))
    pet.TriggerThreatAnimation(theme->PetAnimation());
}

void DailyChallengeThreatedPetController::ResetPet() {
  if (Pet* pet = ThreatenedPet()) {
    pet->StopThreatAnimation();
    pet->ResetContainer();
  }
  petId = Pet::Id::None;
}

void DailyChallengeThreatedPetController::RemoveListeners() {
  if (islandService)
    islandService->OnPetSpawned.DeregisterListener(
        Listen<&DailyChallengeThreatedPetController::OnPetSpawned>(this));
}

void DailyChallengeThreatedPetController::Destroyed() {
  // Deregisters first, so that no later spawn can threaten a pet again after the reset.
  RemoveListeners();
  ResetPet();
}

}  // namespace QIV::DailyChallenge
