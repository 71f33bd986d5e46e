#include "game/metagame/islands/pet.h"

#include <glm/gtc/quaternion.hpp>

#include "engine/base/random.h"
#include "engine/scene/frame.h"
#include "game/core/audio/audio_action_names.h"
#include "game/metagame/islands/i_island_service.h"
#include "game/metagame/islands/i_metagame_service.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/player/economy/doobering_service.h"
#include "game/player/records/backend_settings.h"

namespace QIV::Metagame {

void PetHolderPool::Describe(Engine::Description<PetHolderPool>& d) { d.Base<ScenePool>(); }

ENGINE_REGISTER(Pet, PetHolderPool);

void Pet::Describe(Engine::Description<Pet>& d) {
  d.Base<PetBase>()
      .Fields<&Pet::container, &Pet::tapCollider, &Pet::additionalDooberingCollider>()
      .Operations<&Pet::TapPet>();
}

void Pet::Initialize(IGameService& game, float colliderRadius, Id id, DooberEmitter* emitter,
                     Engine::Animator* stateMachine, bool randomizeWelcomeAnimation) {
  if (emitter) dooberEmitter = emitter;
  if (stateMachine) animator = stateMachine;
  petId = id;
  gameService = &game;
  threatend = currentlyRotating = false;
  pauseAfterTap.SetDurationLength(Backend::BackendSettings::Instance().dooberingSettings.tappingDelay);
  waveTimer.SetDurationLength(settings->WaveAnimationDuration());
  feedTimer.SetDurationLength(settings->FeedAnimationDuration());
  randomAnimationProbabilities = &settings->AnimationTriggerProbabilities();
  tapCollider->radius = colliderRadius;
  if (!stateMachine) return;
  delayBeforeWave.SetDurationLength(randomizeWelcomeAnimation ? Engine::Random::Visuals().Float() : 0);
  delayBeforeWave.Start();
}

// Resets the state, as the pool reuses this object for another pet. A "doober" is the coin or gift above a
// pet, which the player gets with a tap.
void Pet::Clear() {
  petIsPlayingOnBackAnimations = false;
  dooberable = false;
  additionalDooberingCollider->SetEnabled(false);  // the doober's own tap area
  for (auto* timer : {&pauseAfterTap, &waveTimer, &feedTimer, &delayBeforeWave})
    timer->Reset(/*restartDirectly=*/false);
  animator = {};
  dooberEmitter = {};
  ResetContainer();  // moves the model back to its place
}

void Pet::ResetContainer() {
  container->GetTransform().SetLocalPosition({0, 0, 0});
  container->GetTransform().SetLocalRotation({1, 0, 0, 0});
}

void Pet::Update() {
  if (!animator || threatend) return;  // a threatened pet only plays the threat's animation
  if (currentlyRotating) ContinueRotation();
  if (waveTimer.JustEnded()) SetBool(AnimationParameter::welcomeBack_loop, false);
  if (feedTimer.JustEnded()) FireTrigger(AnimationParameter::feeding_exit);
  if (delayBeforeWave.JustEnded()) TriggerWaveAnimation();
  const bool isWavingOrEating = waveTimer.Running() || feedTimer.Running() || delayBeforeWave.Running();
  if (!isWavingOrEating) PetBase::Update();  // plays random idle motions
}

void Pet::SetBool(AnimationParameter parameter, bool value) {
  animator->Set(AnimationParameterExtension::ToGCFreeString(parameter), value);
}
void Pet::FireTrigger(AnimationParameter parameter) {
  animator->SetTrigger(AnimationParameterExtension::ToGCFreeString(parameter));
}

void Pet::TriggerWaveAnimation() {
  if (!animator) return;
  waveTimer.Start();
  SetBool(AnimationParameter::welcomeBack_loop, true);
  FireTrigger(AnimationParameter::welcomeBack_wave);
}

// ---- Taps and feeding

/// The pet reacts to the tap. If it has a reward ready (a "doober"), the player gets that.
void Pet::TapPet() {
  const IIslandService* island = gameService->Island();
  const bool isFeeding = island && island->PetFeedingSpawnPoint();
  if (pauseAfterTap.Running() || isFeeding || gameService->Metagame()->UI()->IsCinematicModeActive()) return;
  pauseAfterTap.Start();
  if (dooberable) CollectReward();
  if (!animator || IgnoresTappedAnimation()) return;
  Audio::PlaySound(Audio::AudioActionNames::PlayTapPetReactionSound);
  PlayRandomAnimation(settings->TapAnimationTriggerProbabilities());
}

/// Gives the player the reward that the pet has ready, and shows it as particles above the pet.
void Pet::CollectReward() {
  const auto showParticles = [this](ItemType item, int amount) { TriggerDooberVFX(item, amount); };
  Backend::DooberingService::Instance().TapPet(showParticles);
  SetDooberable(false);  // the reward is gone
}

void Pet::FeedPet() {
  const auto showParticles = [this](ItemType item, int amount) { TriggerDooberVFX(item, amount); };
  Backend::DooberingService::Instance().FeedPet(showParticles);
}

void Pet::TriggerFeedAnimation() {
  if (!animator || threatend) return;
  petIsPlayingOnBackAnimations = false;  // a fed pet no longer lies on its back
  feedTimer.Start();
  FireTrigger(AnimationParameter::feeding_enter);
  RotateToBaseYAngle();
}

/// Begins to turn the pet back to its original direction, unless it nearly looks there already.
void Pet::RotateToBaseYAngle() {
  if (!animator || currentlyRotating) return;
  const Engine::Transform& model = animator->GetTransform();
  const Engine::Vec3 angles = Engine::ToEuler(model.LocalRotation());
  if (std::fabs(angles.y) < settings->FeedRotationMinimumAngle()) return;
  currentlyRotating = true;
  startRotation = model.LocalRotation();
  targetRotation = Engine::FromEuler({angles.x, 0, angles.z});
  secondsRotating = 0;
}

/// Called in each frame until the rotation that RotateToBaseYAngle has begun is complete.
void Pet::ContinueRotation() {
  const float duration = settings->FeedRotationDuration();
  secondsRotating += Engine::Frame::Delta();
  currentlyRotating = secondsRotating < duration;
  animator->GetTransform().SetLocalRotation(
      currentlyRotating ? glm::slerp(startRotation, targetRotation, secondsRotating / duration)
                        : targetRotation);
}

// ---- Doobers

void Pet::SetDooberable(bool value) {
  dooberable = value;
  SetDooberableVisuals(value, ItemType::DooberPet);
}

void Pet::SetDooberableVisuals(bool value, ItemType kind) {
  if (!dooberEmitter) return;
  // The gift of a fed pet takes the place of the coin.
  if (kind == ItemType::FeedPet && dooberable) dooberEmitter->ActivateEmitter(ItemType::DooberPet, !value);
  additionalDooberingCollider->SetEnabled(value || dooberable);
  dooberEmitter->ActivateEmitter(kind, value);
}

void Pet::ShowCoin(bool show) {
  if (dooberable && dooberEmitter) dooberEmitter->ActivateEmitter(ItemType::DooberPet, show);
}

void Pet::TriggerDooberVFX(ItemType item, int amount) {
  if (dooberEmitter) dooberEmitter->Emit(item, amount);
}

// ---- The threat of a daily challenge

void Pet::TriggerThreatAnimation(AnimationParameter animation) {
  if (!animator) return;
  Object().SetActive(false);  // resets the model's state machine
  Object().SetActive(true);
  threatend = true;  // "threatened"
  threatAnimation = animation;
  petIsPlayingOnBackAnimations = false;  // after the reset, the pet no longer lies on its back
  for (auto* timer : {&waveTimer, &feedTimer, &delayBeforeWave}) timer->Reset(/*restartDirectly=*/false);
  if (dooberable) SetDooberable(false);  // a threatened pet has no gift for the player
  SetBool(animation, true);
}

void Pet::TemporaryToggleThreatAnimation(bool on) {
  if (animator && threatend) SetBool(threatAnimation, on);
}

void Pet::StopThreatAnimation() {
  if (!animator) return;
  threatend = false;
  using enum AnimationParameter;
  for (const AnimationParameter animation : {ufo_abduct, scared_med, scared_sky}) SetBool(animation, false);
}

}  // namespace QIV::Metagame
