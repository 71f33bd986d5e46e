#include "game/gameplay/bubbles/components/spikes.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen, Engine::Vec3;

ENGINE_REGISTER(BubbleComponentSpikesData, BubbleComponentSpikes);

/// A new bubble damages only one bad bubble. So this marks it, and the BubbleComponentFragileNeighbour of
/// other bad bubbles beside it then ignores it.
static void MarkAsHitByBadBubble(IBubble& newcomer) {
  std::vector<BubbleType>& hazards = newcomer.AffectedByHazards();
  if (std::ranges::count(hazards, BubbleType::BadBubble) == 0) hazards.push_back(BubbleType::BadBubble);
}

void BubbleComponentSpikes::Describe(Engine::Description<BubbleComponentSpikes>& d) {
  using Self = BubbleComponentSpikes;
  d.Base<BubbleComponent>()
      .Fields<&Self::pfxOnOtherBubble, &Self::pfxOnThisBubble, &Self::animator,
              &Self::animationTriggerOnPoppingAnotherBubble, &Self::destroyOtherBubbleRightOnContact,
              &Self::suckInOtherBubble, &Self::suckingInDistanceToCenterOverTime,
              &Self::suckingInRotationSpeedFactor, &Self::suckingInSizeOverTime, &Self::rotateClockwise,
              &Self::rotationSpeed, &Self::suckingInDuration>();
}

void BubbleComponentSpikes::Created() {
  BubbleComponent::Created();
  if (destroyOtherBubbleRightOnContact && suckInOtherBubble)
    Engine::Log::Error("destroyOtherBubbleRightOnContact and suckInOtherBubble can not both be true");
  bubble->OnNotificationAfterBubbleWasPlacedInNeighbourHood().RegisterListener(
      Listen<&BubbleComponentSpikes::NeighbourPlaced>(this));
  bubble->OnClear().RegisterListener(Listen<&BubbleComponentSpikes::Clear>(this));
}

void BubbleComponentSpikes::Initialize() {
  turnWaits = false;
  currentState = States::Initialized;
}

/// Also despawns a bubble that is being sucked in.
void BubbleComponentSpikes::Clear() {
  if (currentState == States::WaitingToSuckIn || currentState == States::SuckingIn)
    bubbleSuckingInValues.bubbleToSuckIn->Despawn();
  Initialize();
}

/// Called when a bubble has landed beside this one. Destroys the other bubble.
void BubbleComponentSpikes::NeighbourPlaced(RackHexField* ownField, RackHexField* newcomerField) {
  if (!IsComponentActive() || !newcomerField || newcomerField->CurrentBubbleJustSpawned()) return;
  IBubble* newcomer = newcomerField->CurrentBubble();
  if (newcomer && bubble->Type() == BubbleType::BadBubble) MarkAsHitByBadBubble(*newcomer);
  spikesField = ownField;
  victimField = newcomerField;
  if (destroyOtherBubbleRightOnContact)
    ExecuteEffect();
  else
    ExecuteEffectWhileTurnWaits();
}

/// Lets the rack call ReactiveAnimationFinished in each frame. The first of these calls executes the effect.
void BubbleComponentSpikes::ExecuteEffectWhileTurnWaits() {
  currentState = States::WaitingForDelayedExecution;
  if (turnWaits) return;  // several bubbles have landed together, and the effect is only for the last of them
  turnWaits = true;
  KeepTurnWaitingUntil(*spikesField, [this] { return ReactiveAnimationFinished(); });
}

/// Takes the new neighbour off the rack. Then lets it disappear, or starts to suck it in.
void BubbleComponentSpikes::ExecuteEffect() {
  IBubble* newcomer = victimField->CurrentBubble();
  const bool hasLeftRack = suckInOtherBubble
                               ? victimField->TakeCurrentBubbleOutAndTreatAsDestruction() != nullptr
                               : victimField->DestroyBubble(/*triggerMatchedParticles=*/false);
  if (hasLeftRack) {
    ShowHit();
    DespawnOrSuckIn(*newcomer);
  }
  onAttemptedToDestroyNewNeigbour.CallListeners(hasLeftRack);
}

/// Called when the new neighbour has left the rack, but is still visible.
void BubbleComponentSpikes::DespawnOrSuckIn(IBubble& newcomer) {
  // Special powers and power-ups would explode inside this bubble.
  const bool maySuckIn = suckInOtherBubble && !BubbleTypeExtension::IsSpecialOrPowerUp(newcomer.Type());
  if (maySuckIn) return PrepareSuckingIn(newcomer);
  newcomer.Despawn();
  Audio::PlaySound(Audio::AudioActionNames::PlaySpikesPrickSound);
}

void BubbleComponentSpikes::ShowHit() const {
  BubbleTemplatesPool& effects = gameplayService->BubblePool();
  // GetSpecialPFX also shows the effect.
  effects.GetSpecialPFX(pfxOnOtherBubble, *victimField);
  effects.GetSpecialPFX(pfxOnThisBubble, *spikesField);
  if (animator && animator->Ready()) animator->SetTrigger(animationTriggerOnPoppingAnotherBubble);
}

/// Makes the new neighbour ready for its way into this bubble.
void BubbleComponentSpikes::PrepareSuckingIn(IBubble& newcomer) {
  newcomer.BubbleObject().SetParent(&spikesField->Object());  // positions are now relative to this bubble
  newcomer.OnBubbleNeedsToAbortImpactAnimation().CallListeners();  // this animation would move it, too
  const Engine::Transform& transform = newcomer.BubbleObject().GetTransform();
  bubbleSuckingInValues = {&newcomer, transform.LocalScale(), glm::length(transform.LocalPosition())};
  currentState = States::WaitingToSuckIn;
  Audio::PlaySound(Audio::AudioActionNames::PlayBubbleIsSwallowedSound);
}

/// Called by the rack in each frame until it returns true. Meanwhile, the turn waits.
bool BubbleComponentSpikes::ReactiveAnimationFinished() {
  // Either destroys the new neighbour at once, or prepares to suck it in, which takes a few frames.
  if (currentState == States::WaitingForDelayedExecution) ExecuteEffect();
  if (currentState == States::WaitingToSuckIn) StartSuckingIn();
  if (currentState == States::SuckingIn) {
    if (!suckingInDuration.Ended()) {
      SuckIn();
      return false;
    }
    DespawnSuckedInBubble();
  }
  LetTurnContinue();
  return true;
}

void BubbleComponentSpikes::StartSuckingIn() {
  suckingInDuration.Restart();
  currentState = States::SuckingIn;
}

/// Called when the new neighbour is gone.
void BubbleComponentSpikes::LetTurnContinue() {
  currentState = States::Initialized;
  turnWaits = false;
  // The hit may also destroy this bubble. Its other components have delayed that until now.
  onSuicideDelayNoLongerNeeded.CallListeners(/*commitSuicide=*/true, spikesField, this);
}

/// Also restores the bubble's size, as its pool will reuse it.
void BubbleComponentSpikes::DespawnSuckedInBubble() {
  IBubble& suckedInBubble = *bubbleSuckingInValues.bubbleToSuckIn;
  suckedInBubble.BubbleObject().GetTransform().SetLocalScale(bubbleSuckingInValues.initialLocalBubbleScale);
  currentState = States::Initialized;
  suckedInBubble.Despawn();
}

/// Moves the sucked-in bubble one frame further along its spiral around this bubble.
void BubbleComponentSpikes::SuckIn() {
  const float progress = suckingInDuration.PercentagePassed();
  Engine::Transform& transform = bubbleSuckingInValues.bubbleToSuckIn->BubbleObject().GetTransform();
  transform.SetLocalScale(bubbleSuckingInValues.initialLocalBubbleScale * suckingInSizeOverTime.At(progress));
  // Moves the bubble along the tangent of a circle around this bubble. That also leads outward, so the new
  // distance from the centre is set afterwards.
  const Vec3 position = transform.LocalPosition();
  const Vec3 tangent = rotateClockwise ? Vec3(position.y, -position.x, 0) : Vec3(-position.y, position.x, 0);
  const Vec3 rotated = position + tangent * (rotationSpeed * suckingInRotationSpeedFactor.At(progress) *
                                             Vexo::Time::Animation::DeltaTime());
  const float distance = bubbleSuckingInValues.initialLocalBubbleDistanceToCenter *
                         std::clamp(suckingInDistanceToCenterOverTime.At(progress), 0.f, 1.f);
  if (const float length = glm::length(rotated); length > 0)
    transform.SetLocalPosition(rotated / length * distance);
}

}  // namespace QIV::Gameplay::BubbleComponents
