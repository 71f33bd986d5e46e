/*
 * Shows the pet that the challenge affects inside a themed popup, and animates it. Started chooses
 * the player's record and LoadPet passes its pet to the display. The model can arrive later, so
 * Update watches for it and triggers the animation then.
 */
#include "game/metagame/events/challenge/daily_challenge_ui_pet_controller.h"

#include "game/events/challenge/daily_challenge_service.h"
#include "game/metagame/events/challenge/themed_popup.h"

namespace QIV::DailyChallenge {

using PetController = DailyChallengeUIPetController;
ENGINE_REGISTER(DailyChallengeUIPetController);

void PetController::Describe(Engine::Description<PetController>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&PetController::fallbackImage, &PetController::petAnimation, &PetController::threatened>()
      .FieldsFromSameObject<&PetController::display>();
}

void PetController::LoadPet(const Progress& progress) {
  auto* popup = Object().FindInSelfOrAncestors<ThemedPopup>();
  if (!popup || !popup->InitializedOrOpen()) return;
  // A threatened pet uses the animation of the popup's theme, which replaces the one set by
  // content.
  if (threatened) petAnimation = popup->Theme().PetAnimation();
  // Forgets the last model, so that Update compares the display's model with none.
  petGraphicsTemplate = nullptr;
  display->Initialize(progress.AffectedPetId, *popup, {.fallbackImage = fallbackImage.Get()});
}

/// If the pet is no longer threatened, the popup is about an ended challenge.
void PetController::Started() {
  const bool hasEnded = !threatened && !IsStandaloneScene();
  const auto progress = hasEnded ? DailyChallengeService::Instance().EndedPlayerData() : CurrentProgress();
  // Without a record, an empty one is used, and its pet id goes to the display together with the
  // fallback image.
  LoadPet(progress.value_or(Progress()));
}

/// Starts the animation when the model appears, a moment after the popup.
void PetController::Update() {
  // Acts only when the model changes, so the animation is triggered once for a model and not in
  // each frame.
  if (display->Model() == petGraphicsTemplate.Get()) return;
  petGraphicsTemplate = display->Model();
  if (petGraphicsTemplate && petAnimation != Metagame::AnimationParameter::none)
    Metagame::AnimationParameterExtension::TriggerAnimation(petAnimation,
                                                            *petGraphicsTemplate->AnimationStateMachine());
}

}  // namespace QIV::DailyChallenge
